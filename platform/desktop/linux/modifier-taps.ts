/*
 * Recognises a double tap of a modifier key from raw XInput events on the root window, which
 * arrive whichever window has the focus. A press is remembered in `pressed`, its release turns it
 * into `lastTap`, and a second tap of the same modifier soon enough calls the listeners. Other
 * keys and mouse buttons break the sequence. `select` tells the server which events to send and
 * has to run whenever the listeners or the pause change.
 */
import type { XEvent, XInputExtension } from 'x11';
import type { Stop } from '#shared/emitter.ts';
import { type Keyboard, type Modifier, readPressedKeys } from './keyboard.ts';
import type { X11 } from './x11.ts';

/** The longest a tap may last, and the longest from one tap's end to the next one's. */
const TAP_MS = 400;

export interface ModifierTaps {
  /** Null when the server doesn't tell what happens on the keyboard. */
  listen(keyboard: Keyboard, modifier: Modifier, onDoubleTap: () => void): Promise<Stop | null>;
  /** The keyboard was set up anew. */
  keyboardChanged(keyboard: Keyboard): void;
  pause(on: boolean): void;
  close(): void;
}

/** Modifiers can't be grabbed without taking them from everybody; the keyboard is watched instead. */
export function watchModifierTaps(x: X11): ModifierTaps {
  const listeners = new Set<{ modifier: Modifier; onDoubleTap: () => void }>();
  let extension: XInputExtension | null = null;
  let keys: Keyboard | null = null;
  let paused = false;
  let pressed: { key: number; time: number } | null = null;
  let lastTap: { modifier: Modifier; time: number } | null = null;

  function forget(): void {
    pressed = null;
    lastTap = null;
  }

  // An empty mask stops the events while nobody listens or during a pause. The half-finished tap
  // is dropped too, since its release may go unseen.
  function select(): void {
    if (!extension) return;
    const { RawKeyPress, RawKeyRelease, RawButtonPress } = extension.EventMask;
    const wanted = listeners.size > 0 && !paused ? RawKeyPress | RawKeyRelease | RawButtonPress : 0;
    extension.XISelectEvents(x.root, { deviceId: extension.AllMasterDevices, mask: wanted });
    forget();
  }

  function onPress(event: XEvent): void {
    // A held key repeats; taking each repeat as a press would renew the time and make a long hold
    // look like a tap.
    if ((event.flags ?? 0) & (extension?.KeyEventFlags.KeyRepeat ?? 0)) return;
    const modifier = keys?.modifierKeys.get(event.detail ?? 0);
    // Left and right Shift map to the same modifier, so one tap of each still makes a pair.
    if (!modifier || (lastTap && lastTap.modifier !== modifier)) lastTap = null;
    pressed = modifier ? { key: event.detail ?? 0, time: event.time ?? 0 } : null;
  }

  async function onRelease(event: XEvent): Promise<void> {
    const time = event.time ?? 0;
    const modifier = keys?.modifierKeys.get(event.detail ?? 0);
    const press = pressed;
    pressed = null;
    if (!modifier || !press || press.key !== event.detail || time - press.time > TAP_MS) {
      lastTap = null;
      return;
    }
    // With a first release at 1000, a second at 1350 completes the pair; one at 1450 is too late
    // and counts as a new first tap. Clearing `lastTap` keeps a third tap from firing again.
    const isSecond = lastTap !== null && time - lastTap.time <= TAP_MS;
    lastTap = isSecond ? null : { modifier, time };
    // With another key held these taps belong to something else.
    if (!isSecond || (await readPressedKeys(x)).length > 0) return;
    for (const listener of [...listeners]) if (listener.modifier === modifier) listener.onDoubleTap();
  }

  const stopListening = x.onEvent((event) => {
    if (event.name === 'XIRawKeyPress') onPress(event);
    else if (event.name === 'XIRawKeyRelease') void onRelease(event);
    else if (event.name === 'XIRawButtonPress') forget();
  });

  return {
    async listen(keyboard, modifier, onDoubleTap) {
      try {
        extension ??= await x.extension('xinput');
      } catch {
        return null;
      }
      if (!extension.xi2) return null;
      keys = keyboard;
      const listener = { modifier, onDoubleTap };
      listeners.add(listener);
      select();
      return () => {
        listeners.delete(listener);
        select();
      };
    },
    keyboardChanged(keyboard) {
      keys = keyboard;
    },
    pause(on) {
      paused = on;
      select();
    },
    close() {
      stopListening();
    },
  };
}
