import { useEffect, useRef } from 'react';
import { isMac } from '#renderer/kit/keyboard-shortcut.tsx';
import { isEditableTarget } from './editable-target.ts';
import { latinKey } from './latin-key.ts';

export interface Shortcut {
  /** What the key writes, or would on a Latin keyboard. */
  key: string;
  shiftKey?: boolean;
  /** The Control key itself, where others mean the system's command key. */
  ctrlKey?: boolean;
  enabled?: boolean;
  handler: () => void;
}

function matches(event: KeyboardEvent, shortcut: Shortcut): boolean {
  const hasCommand = shortcut.ctrlKey
    ? event.ctrlKey && !event.metaKey
    : isMac()
      ? event.metaKey
      : event.ctrlKey;
  if (!hasCommand || event.shiftKey !== (shortcut.shiftKey ?? false)) return false;
  return latinKey(event) === shortcut.key.toLowerCase();
}

/** Keys that work in the whole window while the screen is there; the first that matches wins. */
export function useKeyboardShortcut(shortcuts: readonly Shortcut[], ignoreInputFields = true): void {
  const latest = useRef(shortcuts);
  latest.current = shortcuts;
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // The text of a note has keys of its own, some of them the same.
      if (event.defaultPrevented) return;
      if (ignoreInputFields && isEditableTarget(event.target)) return;
      const shortcut = latest.current.find((each) => each.enabled !== false && matches(event, each));
      if (!shortcut) return;
      event.preventDefault();
      shortcut.handler();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [ignoreInputFields]);
}
