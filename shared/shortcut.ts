/**
 * Shortcuts as settings keep them: names of modifiers and one key, joined by "+" ("Ctrl+Shift+A"), "Fn", or one
 * modifier alone, which is then tapped twice.
 */

export type Modifier = 'Control' | 'Alt' | 'Shift' | 'Meta';

/** Every name that a recorded shortcut may have, whichever computer it was recorded on. */
const MODIFIER_NAMES: Readonly<Record<string, Modifier>> = {
  control: 'Control',
  ctrl: 'Control',
  alt: 'Alt',
  option: 'Alt',
  shift: 'Shift',
  meta: 'Meta',
  command: 'Meta',
  cmd: 'Meta',
  win: 'Meta',
  super: 'Meta',
};

const MAC_SYMBOLS: readonly (readonly [Modifier, string])[] = [
  ['Control', '⌃'],
  ['Alt', '⌥'],
  ['Shift', '⇧'],
  ['Meta', '⌘'],
];
const OTHER_NAMES: readonly (readonly [Modifier, string])[] = [
  ['Meta', 'Win'],
  ['Control', 'Ctrl'],
  ['Alt', 'Alt'],
  ['Shift', 'Shift'],
];

const KEY_LABELS: Readonly<Record<string, string>> = {
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
  Escape: 'Esc',
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Backquote: '`',
  Comma: ',',
  Period: '.',
  Slash: '/',
};

const partsOf = (shortcut: string) =>
  shortcut
    .split('+')
    .map((part) => part.trim())
    .filter(Boolean);

const modifierOf = (part: string): Modifier | undefined => {
  const name = part.toLowerCase();
  return Object.hasOwn(MODIFIER_NAMES, name) ? MODIFIER_NAMES[name] : undefined;
};

/** The modifier that is tapped twice; null for any other shortcut. */
export function tappedModifier(shortcut: string): Modifier | null {
  const [only, ...others] = partsOf(shortcut);
  return (others.length === 0 && only && modifierOf(only)) || null;
}

/** As the user reads it: "Ctrl + Shift + A", "⌥ + ⌥". */
export function formatShortcut(shortcut: string, isMac: boolean, { doubleTap = true } = {}): string {
  const parts = partsOf(shortcut);
  const held = new Set(parts.map(modifierOf));
  const modifiers = (isMac ? MAC_SYMBOLS : OTHER_NAMES)
    .filter(([modifier]) => held.has(modifier))
    .map(([, shown]) => shown);
  const keys = parts
    .filter((part) => !modifierOf(part))
    .map((key) => (Object.hasOwn(KEY_LABELS, key) ? KEY_LABELS[key] : key));
  const isTap = doubleTap && modifiers.length === 1 && keys.length === 0;
  return [...modifiers, ...(isTap ? modifiers : []), ...keys].join(' + ');
}
