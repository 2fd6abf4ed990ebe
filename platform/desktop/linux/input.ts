import type { XTestExtension } from 'x11';
import type { Input } from '../desktop.ts';
import { readKeyboard, readPressedKeys } from './keyboard.ts';
import { isOnWayland } from './wayland.ts';
import type { X11 } from './x11.ts';

/** Where "v" is when no layout types it. */
const KEY_LABELLED_V = 55;
const LEFT_CONTROL = 37;
const LEFT_SHIFT = 50;

/** In a terminal Control+V types a control character; they paste with Shift added. Window classes, in lower case. */
const TERMINALS =
  /terminal|konsole|kitty|alacritty|wezterm|ghostty|terminator|tilix|tilda|guake|yakuake|ptyxis|^(foot|kgx|st)$/;

const MODIFIER_KEYS: Readonly<Record<string, number>> = {
  control: LEFT_CONTROL,
  ctrl: LEFT_CONTROL,
  commandorcontrol: LEFT_CONTROL,
  shift: LEFT_SHIFT,
};

export function createInput(x: X11): Input {
  async function press(modifiers: number[], character: string, usualKey?: number): Promise<boolean> {
    let test: XTestExtension;
    try {
      test = await x.extension('xtest');
    } catch {
      return false;
    }
    const down = (key: number) => test.FakeInput(test.KeyPress, key, 0, 0, 0, 0);
    const up = (key: number) => test.FakeInput(test.KeyRelease, key, 0, 0, 0, 0);

    const keyboard = await readKeyboard(x);
    const [layout, pressed] = await Promise.all([currentLayout(x), readPressedKeys(x)]);
    const key = keyboard.keyThatTypes(character, layout) ?? usualKey;
    if (key === undefined) return false;
    const keys = [...modifiers, key];
    // What the user still holds of a shortcut would turn these keys into others.
    const held = pressed.filter((one) => keyboard.modifierKeys.has(one));
    held.forEach(up);
    keys.forEach(down);
    keys.toReversed().forEach(up);
    held.forEach(down);
    // The answer to any later request proves that the server has taken the keys.
    return (await x.ask<{ focus: number }>((answer) => x.client.GetInputFocus(answer))) !== null;
  }

  return {
    async press(text) {
      const parts = text.toLowerCase().split('+');
      const character = parts.pop() ?? '';
      const modifiers = parts.map((name) => MODIFIER_KEYS[name]);
      if (character.length !== 1 || modifiers.includes(undefined)) return false;
      return press(modifiers as number[], character);
    },
    async paste() {
      // Under Wayland only windows of the X server get the keys, and the focused one may not be one.
      if (isOnWayland()) return false;
      const modifiers = (await isTerminalFocused(x)) ? [LEFT_CONTROL, LEFT_SHIFT] : [LEFT_CONTROL];
      return press(modifiers, 'v', KEY_LABELLED_V);
    },
  };
}

async function currentLayout(x: X11): Promise<number> {
  try {
    const xkb = await x.extension('xkb');
    const state = await x.ask<{ group: number }>((answer) => xkb.GetState(xkb.UseCoreKbd, answer));
    return state?.group ?? 0;
  } catch {
    return 0;
  }
}

async function isTerminalFocused(x: X11): Promise<boolean> {
  const [active] = await x.numbers(x.root, '_NET_ACTIVE_WINDOW');
  if (!active) return false;
  const names = (await x.property(active, 'WM_CLASS'))?.data.toString('latin1').toLowerCase() ?? '';
  return names.split('\0').some((name) => TERMINALS.test(name));
}
