import type { X11 } from './x11.ts';

/** Which key is which, and what the modifiers mean, on the keyboard as it is set up now. */

export type Modifier = 'Control' | 'Shift' | 'Alt' | 'Meta';

export interface Keyboard {
  /** The bit of each modifier in the state of key events; 0 when no key gives it. */
  readonly masks: Readonly<Record<Modifier, number>>;
  /** Caps Lock, Num Lock and the like: a shortcut works whatever they are. */
  readonly lockMasks: readonly number[];
  /** Keys that hold a modifier, by key code. */
  readonly modifierKeys: ReadonlyMap<number, Modifier>;
  /** The key that types a character in the given layout, else in any. */
  keyThatTypes(character: string, layout: number): number | null;
}

const SHIFT_MASK = 1;
const CAPS_LOCK_MASK = 2;

/** The symbols that X gives to modifier keys. */
const MODIFIER_SYMBOLS: Record<number, Modifier> = {
  65505: 'Shift',
  65506: 'Shift',
  65507: 'Control',
  65508: 'Control',
  65511: 'Meta',
  65512: 'Meta',
  65513: 'Alt',
  65514: 'Alt',
  65515: 'Meta',
  65516: 'Meta',
};
const LOCK_SYMBOLS = new Set([0xff7f /* Num Lock */, 0xff14 /* Scroll Lock */]);

export async function readKeyboard(x: X11): Promise<Keyboard> {
  const first = x.display.min_keycode;
  const count = x.display.max_keycode - first + 1;
  const [symbols, modifiers] = await Promise.all([
    x.ask<number[][]>((answer) => x.client.GetKeyboardMapping(first, count, answer)),
    x.ask<number[][]>((answer) => x.client.GetModifierMapping(answer)),
  ]);
  const symbolsOf = (key: number) => symbols?.[key - first] ?? [];

  const masks = { Control: 0, Shift: SHIFT_MASK, Alt: 0, Meta: 0 };
  const modifierKeys = new Map<number, Modifier>();
  const lockMasks = [CAPS_LOCK_MASK];
  for (const [bit, keys] of (modifiers ?? []).entries()) {
    for (const key of keys) {
      const [symbol = 0] = symbolsOf(key);
      const modifier = MODIFIER_SYMBOLS[symbol];
      if (modifier) {
        modifierKeys.set(key, modifier);
        masks[modifier] ||= 1 << bit;
      } else if (LOCK_SYMBOLS.has(symbol)) lockMasks.push(1 << bit);
    }
  }

  return {
    masks,
    lockMasks,
    modifierKeys,
    keyThatTypes(character, layout) {
      const wanted = character.charCodeAt(0);
      const keys = Array.from({ length: count }, (_, index) => first + index);
      // Two symbols a layout: plain and with Shift.
      const inLayout = keys.find((key) => symbolsOf(key)[layout * 2] === wanted);
      return inLayout ?? keys.find((key) => symbolsOf(key).includes(wanted)) ?? null;
    },
  };
}

/** The keys that are down, by key code. */
export async function readPressedKeys(x: X11): Promise<number[]> {
  const bits = await x.ask<Buffer>((answer) => x.client.QueryKeymap(answer));
  const keys: number[] = [];
  for (const [index, byte] of (bits ?? Buffer.alloc(0)).entries()) {
    for (let bit = 0; bit < 8; bit++) if (byte & (1 << bit)) keys.push(index * 8 + bit);
  }
  return keys;
}

const MODIFIER_NAMES: Record<string, Modifier> = {
  control: 'Control',
  ctrl: 'Control',
  commandorcontrol: 'Control',
  shift: 'Shift',
  alt: 'Alt',
  option: 'Alt',
  meta: 'Meta',
  win: 'Meta',
  super: 'Meta',
  command: 'Meta',
};

/** `Ctrl+Shift+R` as a key code and its modifiers; null for what isn't one key with modifiers. */
export function parseChord(text: string): { key: number; modifiers: Modifier[] } | null {
  const modifiers = new Set<Modifier>();
  let key: number | undefined;
  for (const part of text.split('+')) {
    const name = part.trim().toLowerCase();
    const modifier = MODIFIER_NAMES[name];
    if (modifier) modifiers.add(modifier);
    else if (key === undefined && KEYS.has(name)) key = KEYS.get(name);
    else return null;
  }
  return key === undefined ? null : { key, modifiers: [...modifiers] };
}

/**
 * Key codes of the X servers on Linux go by the place of a key, whatever the layout types there: neighbours in a row
 * have neighbouring numbers.
 */
const KEYS = new Map<string, number>();
for (const [first, names] of [
  [
    9,
    'escape 1 2 3 4 5 6 7 8 9 0 minus equal backspace tab q w e r t y u i o p bracketleft bracketright enter',
  ],
  [38, 'a s d f g h j k l semicolon quote backquote'],
  [51, 'backslash z x c v b n m comma period slash'],
  [65, 'space'],
  [67, 'f1 f2 f3 f4 f5 f6 f7 f8 f9 f10'],
  [95, 'f11 f12'],
  [110, 'home arrowup pageup arrowleft arrowright end arrowdown pagedown insert delete'],
  [191, 'f13 f14 f15 f16 f17 f18 f19 f20 f21 f22 f23 f24'],
] as const) {
  for (const [index, name] of names.split(' ').entries()) KEYS.set(name, first + index);
}
