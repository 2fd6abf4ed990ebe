import type { XEvent } from 'x11';
import type { Stop } from '#shared/emitter.ts';
import type { Shortcuts } from '../desktop.ts';
import { type Keyboard, type Modifier, parseChord, readKeyboard, readPressedKeys } from './keyboard.ts';
import { watchModifierTaps } from './modifier-taps.ts';
import { isOnWayland } from './wayland.ts';
import type { X11 } from './x11.ts';

type Handlers = Parameters<Shortcuts['register']>[1];

interface Chord extends Handlers {
  key: number;
  modifiers: Modifier[];
  held: boolean;
  /** Shortcuts were paused meanwhile; its release is nobody's business any more. */
  cancelled: boolean;
  /** When a release came of which it isn't known yet whether it only belongs to a repetition. */
  releasedAt: number | null;
}

const NOT_HELD = { held: false, cancelled: false, releasedAt: null };

const MODIFIERS: Modifier[] = ['Control', 'Shift', 'Alt', 'Meta'];

const KEYS_CHANGED = 1;
/** Several notices come at a time when another keyboard is used or the layout is changed. */
const KEYBOARD_SETTLES_MS = 200;

const ASYNCHRONOUS = 1;

/** Keys are grabbed: the server hands them to Orvo, whichever window has the focus, and to nobody else. */
export function createShortcuts(x: X11): Shortcuts & { close(): void } {
  const chords = new Set<Chord>();
  let keyboard: Promise<Keyboard> | null = null;
  /** Those of the keyboard that the keys were grabbed for; key events can't wait for an answer. */
  let masks: Keyboard['masks'] | null = null;
  let paused = false;
  let rereading: NodeJS.Timeout | undefined;
  const taps = watchModifierTaps(x);

  function getKeyboard(): Promise<Keyboard> {
    keyboard ??= readKeyboard(x);
    return keyboard;
  }

  async function grab(chord: Chord, keys: Keyboard): Promise<boolean> {
    masks = keys.masks;
    const answers = maskVariants(chord, keys).map((mask) =>
      x.ask<void>((answer) =>
        x.client.GrabKey(x.root, 0, mask, chord.key, ASYNCHRONOUS, ASYNCHRONOUS, answer),
      ),
    );
    const granted = (await Promise.all(answers)).every((answer) => answer !== null);
    if (!granted) ungrab(chord, keys);
    return granted;
  }

  function ungrab(chord: Chord, keys: Keyboard): void {
    for (const mask of maskVariants(chord, keys)) x.client.UngrabKey(x.root, chord.key, mask);
  }

  function onPress(event: XEvent): void {
    if (!masks) return;
    const held = (event.buttons ?? 0) & maskOf({ modifiers: MODIFIERS }, masks);
    for (const chord of [...chords]) {
      if (chord.key !== event.keycode) continue;
      // A held key repeats as a release and a press of the same moment.
      if (chord.held && chord.releasedAt === event.time) {
        chord.releasedAt = null;
        continue;
      }
      if (chord.held) release(chord);
      if (paused || held !== maskOf(chord, masks)) continue;
      chord.held = true;
      chord.onPress?.();
    }
  }

  async function onRelease(event: XEvent): Promise<void> {
    const released = [...chords].filter((chord) => chord.held && chord.key === event.keycode);
    if (released.length === 0) return;
    const time = event.time ?? 0;
    for (const chord of released) chord.releasedAt = time;
    // The press of a repetition is already on its way, so it comes before the answer to any question.
    await readPressedKeys(x);
    for (const chord of released) if (chord.releasedAt === time) release(chord);
  }

  function release(chord: Chord): void {
    const { cancelled } = chord;
    Object.assign(chord, NOT_HELD);
    if (!cancelled) chord.onRelease?.();
  }

  /** Another layout may have moved the modifiers' bits. */
  async function reread(): Promise<void> {
    const before = await getKeyboard();
    const now = await readKeyboard(x);
    keyboard = Promise.resolve(now);
    taps.keyboardChanged(now);
    if (JSON.stringify([before.masks, before.lockMasks]) === JSON.stringify([now.masks, now.lockMasks]))
      return;
    if (paused) return;
    for (const chord of chords) ungrab(chord, before);
    await grabAll(now);
  }

  async function grabAll(keys: Keyboard): Promise<void> {
    for (const chord of chords) {
      if (!(await grab(chord, keys)))
        console.warn('[Shortcuts] Another program took the keys of a shortcut.');
    }
  }

  const stopListening = x.onEvent((event) => {
    if (event.name === 'KeyPress' && event.wid === x.root) onPress(event);
    if (event.name === 'KeyRelease' && event.wid === x.root) void onRelease(event);
    if (event.name === 'MappingNotify' && (event.request ?? 0) <= KEYS_CHANGED) {
      clearTimeout(rereading);
      rereading = setTimeout(reread, KEYBOARD_SETTLES_MS);
    }
  });

  async function registerChord(text: string, handlers: Handlers) {
    const parsed = parseChord(text);
    if (!parsed) return null;
    const keys = await getKeyboard();
    if (parsed.modifiers.some((modifier) => keys.masks[modifier] === 0)) return null;
    const name = nameOf(parsed);
    // The server would let one program take the same keys twice.
    if ([...chords].some((chord) => nameOf(chord) === name)) return null;
    const chord: Chord = { ...parsed, ...handlers, ...NOT_HELD };
    chords.add(chord);
    if (!paused && !(await grab(chord, keys))) {
      chords.delete(chord);
      return null;
    }
    return () => {
      if (!chords.delete(chord) || paused) return;
      void getKeyboard().then((now) => {
        // The same keys may have been registered anew meanwhile.
        if (![...chords].some((other) => nameOf(other) === name)) ungrab(chord, now);
      });
    };
  }

  // Under Wayland the X server sees only the keys of its own windows, so nothing would ever fire.
  const isAvailable = () => !isOnWayland();

  return {
    isAvailable,

    async register(shortcut, handlers): Promise<Stop | null> {
      if (!isAvailable()) return null;
      if ('keys' in shortcut) return registerChord(shortcut.keys, handlers);
      return taps.listen(await getKeyboard(), shortcut.doubleTap, () => handlers.onPress?.());
    },

    async pause() {
      if (paused) return;
      paused = true;
      taps.pause(true);
      const keys = await getKeyboard();
      for (const chord of chords) {
        ungrab(chord, keys);
        if (!chord.held || chord.cancelled) continue;
        chord.cancelled = true;
        chord.onCancel?.();
      }
    },

    async resume() {
      if (!paused) return;
      paused = false;
      taps.pause(false);
      await grabAll(await getKeyboard());
    },

    close() {
      clearTimeout(rereading);
      stopListening();
      taps.close();
    },
  };
}

const nameOf = ({ key, modifiers }: Pick<Chord, 'key' | 'modifiers'>) => `${key} ${modifiers.toSorted()}`;

function maskOf({ modifiers }: Pick<Chord, 'modifiers'>, masks: Keyboard['masks']): number {
  return modifiers.reduce((all, modifier) => all | masks[modifier], 0);
}

/** A grab holds for one exact state, so there is one for each setting of Caps Lock, Num Lock and Scroll Lock. */
function maskVariants(chord: Chord, keys: Keyboard): number[] {
  let variants = [maskOf(chord, keys.masks)];
  for (const lock of keys.lockMasks) variants = variants.flatMap((mask) => [mask, mask | lock]);
  return variants;
}
