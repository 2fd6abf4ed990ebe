/*
 * Wraps one element in a tooltip and can also bind the displayed keys to a callback, so hint and
 * shortcut come from one list.
 */
import type { ReactElement } from 'react';
import { KeyboardShortcut } from '#renderer/kit/keyboard-shortcut.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { useKeyboardShortcut } from './use-keyboard-shortcut.ts';

const MODIFIERS = new Set(['cmd', 'ctrl', 'meta', 'shift', 'alt']);

/** Names an action and shows its keys; with `onShortcut` the keys work too. */
export function TooltipWithShortcut({
  text,
  keys,
  children,
  registerShortcut = false,
  onShortcut,
  ignoreInputFields = true,
  showTooltip = true,
}: {
  text: string;
  keys: readonly string[];
  children: ReactElement;
  registerShortcut?: boolean;
  onShortcut?: () => void;
  ignoreInputFields?: boolean;
  showTooltip?: boolean;
}) {
  const names = keys.map((key) => key.toLowerCase());
  // The first key that is no modifier is the one to match: ['Cmd', 'Shift', 'K'] gives 'K' with
  // shiftKey true. Cmd needs no flag, as the hook asks for the system's command key by default.
  const key = keys.find((_key, index) => !MODIFIERS.has(names[index] ?? ''));
  // Hooks can't be called conditionally, so an empty list stands for no shortcut. Called before
  // the return below, it also works with the tooltip hidden.
  useKeyboardShortcut(
    registerShortcut && onShortcut && key
      ? [{ key, shiftKey: names.includes('shift'), ctrlKey: names.includes('ctrl'), handler: onShortcut }]
      : [],
    ignoreInputFields,
  );
  if (!showTooltip) return children;
  return (
    <Tooltip>
      <TooltipTrigger asChild>{children}</TooltipTrigger>
      <TooltipContent side="bottom" className="flex items-center gap-2">
        {text}
        {keys.length > 0 && <KeyboardShortcut keys={keys} variant="outline" />}
      </TooltipContent>
    </Tooltip>
  );
}
