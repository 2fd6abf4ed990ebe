import type { Modifier } from '#shared/shortcut.ts';

export type KeyPress = Pick<KeyboardEvent, 'code' | 'key' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>;

const MODIFIERS: readonly [
  held: 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey',
  modifier: Modifier,
  onMac: string,
  elsewhere: string,
][] = [
  ['ctrlKey', 'Control', 'Control', 'Ctrl'],
  ['altKey', 'Alt', 'Option', 'Alt'],
  ['shiftKey', 'Shift', 'Shift', 'Shift'],
  ['metaKey', 'Meta', 'Command', 'Win'],
];

const NAMED_KEYS = new Set(
  (
    'Backquote Minus Equal BracketLeft BracketRight Backslash Semicolon Quote Comma Period Slash Enter Tab Space ' +
    'Backspace Delete Insert Home End PageUp PageDown ArrowLeft ArrowRight ArrowUp ArrowDown Escape'
  ).split(' '),
);

/** Those that are held, as the user's keyboard names them. */
export const modifierNamesFromEvent = (event: KeyPress, isMac: boolean): string[] =>
  MODIFIERS.filter(([held]) => event[held]).map(([, , onMac, elsewhere]) => (isMac ? onMac : elsewhere));

/** The name of a modifier key that was pressed or let go itself. */
export const modifierNameOfKey = ({ key }: KeyPress, isMac: boolean): string | null => {
  const found = MODIFIERS.find(([, modifier]) => modifier === key);
  return found ? found[isMac ? 2 : 3] : null;
};

/** By its place on the keyboard, which stays the same in another layout; null for modifiers and unknown keys. */
export function keyNameFromKeyboardEvent({ code }: KeyPress): string | null {
  const [, typed] = /^(?:Key([A-Z])|Digit([0-9]))$/.exec(code)?.filter(Boolean) ?? [];
  if (typed) return typed;
  return NAMED_KEYS.has(code) || /^F([1-9]|1[0-9]|2[0-4])$/.test(code) ? code : null;
}

/**
 * Null until a key is pressed that may be taken from all programs: one that writes or moves the caret is theirs, with
 * Shift as well.
 */
export function shortcutFromKeyboardEvent(event: KeyPress, isMac: boolean): string | null {
  const key = keyNameFromKeyboardEvent(event);
  if (!key) return null;
  const types = !/^F\d/.test(key) && !(key === 'Escape' && event.shiftKey);
  if (types && !event.ctrlKey && !event.altKey && !event.metaKey) return null;
  return [...modifierNamesFromEvent(event, isMac), key].join('+');
}
