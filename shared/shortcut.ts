/**
 * Shortcuts as settings keep them: names of modifiers and one key, joined by "+" ("Ctrl+Shift+A"), "Fn", or one
 * modifier alone, which is then tapped twice.
 */

export type Modifier = 'Control' | 'Alt' | 'Shift' | 'Meta';

/** The keys of dictation until the user chooses others. */
export const getDefaultQuickTranscribeShortcut = (platform: string): string =>
  platform === 'darwin' ? 'Fn' : 'Control+Alt+Space';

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

/** One text for all that mean the same keys, however the modifiers are named, ordered or written. */
export function normalizeShortcut(shortcut: string): string {
  const parts = partsOf(shortcut);
  const held = new Set(parts.map(modifierOf));
  const modifiers = MAC_SYMBOLS.map(([modifier]) => modifier).filter((modifier) => held.has(modifier));
  return [...modifiers, ...parts.filter((part) => !modifierOf(part))].join('+').toLowerCase();
}

export const isSameShortcut = (one: string, other: string): boolean =>
  normalizeShortcut(one) === normalizeShortcut(other);

/**
 * What every program needs to edit text and to save it, and the desktop to switch windows. The keys of a shortcut are
 * taken from all of them.
 */
const RESERVED = {
  // With Ctrl, and on a Mac with Command.
  editing: 'A C F N O P Q S T V W X Y Z Shift+V Shift+Z Backspace Delete Home End Insert Enter Tab Shift+Tab',
  arrows: 'ArrowUp ArrowDown ArrowLeft ArrowRight',
  mac: 'Meta+Tab Meta+Shift+Tab Meta+Space Meta+H Meta+M Meta+Alt+Escape Control+Meta+Q Control+Space',
  other:
    // The last two lead from one input method to the next.
    'Alt+Tab Alt+Shift+Tab Alt+Escape Alt+F4 Alt+Space Alt+Enter Meta+Tab Meta+D Meta+E Meta+L Meta+R Meta+Space Control+Alt+Delete Control+Alt+T Control+Space Shift+Space',
};

const reservedOf = (isMac: boolean): ReadonlySet<string> => {
  const { editing, arrows, mac, other } = RESERVED;
  const arrowModifiers = isMac
    ? ['Meta', 'Meta+Shift', 'Alt', 'Alt+Shift', 'Control']
    : ['Control', 'Control+Shift', 'Alt', 'Meta', 'Control+Alt'];
  const all = [
    ...editing.split(' ').map((keys) => `${isMac ? 'Meta' : 'Control'}+${keys}`),
    ...arrows.split(' ').flatMap((key) => arrowModifiers.map((modifiers) => `${modifiers}+${key}`)),
    ...(isMac ? mac : other).split(' '),
  ];
  return new Set(all.map(normalizeShortcut));
};

/** Whether other programs and the desktop would miss these keys. */
export const isSystemShortcut = (shortcut: string, isMac: boolean): boolean =>
  reservedOf(isMac).has(normalizeShortcut(shortcut));
