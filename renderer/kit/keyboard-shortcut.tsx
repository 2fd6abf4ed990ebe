/*
 * Turns lists of key names into what the user sees, as a plain text label or as a row of keycaps.
 * Both go through the same lookup for each key, which asks the browser's platform first, so one
 * shortcut definition reads rightly on a Mac and elsewhere.
 */
import { cn } from './class-names.ts';

const MAC_MODIFIERS: Record<string, string> = { cmd: '⌘', meta: '⌘', ctrl: '⌃', alt: '⌥', shift: '⇧' };
/**
 * Three names end as the same word here, so a list holding both cmd and ctrl shows Ctrl twice.
 */
const PC_MODIFIERS: Record<string, string> = {
  cmd: 'Ctrl',
  meta: 'Ctrl',
  ctrl: 'Ctrl',
  alt: 'Alt',
  shift: 'Shift',
};
const KEY_SYMBOLS: Record<string, string> = {
  enter: '↵',
  escape: 'Esc',
  backspace: '⌫',
  delete: '⌦',
  tab: 'Tab',
  up: '↑',
  down: '↓',
  left: '←',
  right: '→',
};

export function isMac(): boolean {
  return navigator.platform.toUpperCase().includes('MAC');
}

export function getKeyDisplay(key: string): string {
  const name = key.toLowerCase();
  // Modifiers come first, then named keys, then the name in capitals: "Cmd" gives ⌘ on a Mac and
  // Ctrl elsewhere, "enter" gives ↵, "k" gives K.
  return (isMac() ? MAC_MODIFIERS : PC_MODIFIERS)[name] ?? KEY_SYMBOLS[name] ?? key.toUpperCase();
}

/** "Ctrl+K", for tooltips and menus. */
export function shortcutLabel(keys: readonly string[]): string {
  return keys.map(getKeyDisplay).join('+');
}

export const KEYCAP_STYLES = {
  default: 'border border-b-2 border-current/25 bg-current/15 font-semibold shadow-sm [&>span]:opacity-70',
  outline: 'border border-current/25 font-semibold [&>span]:opacity-60',
  ghost: 'font-normal text-muted-foreground',
};

export function KeyboardShortcut({
  keys,
  variant = 'default',
  className,
}: {
  keys: readonly string[];
  variant?: keyof typeof KEYCAP_STYLES;
  className?: string;
}) {
  // The key names also serve as React keys, so a name should stand once in a list.
  return (
    <span className={cn('pointer-events-none inline-flex select-none gap-1', className)}>
      {keys.map((key) => (
        <kbd
          key={key}
          className={cn(
            'inline-flex h-[18px] min-w-[18px] items-center justify-center rounded-sm px-1 font-sans text-[11px] leading-none',
            KEYCAP_STYLES[variant],
          )}
        >
          <span>{getKeyDisplay(key)}</span>
        </kbd>
      ))}
    </span>
  );
}
