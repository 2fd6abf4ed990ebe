import type { XTestExtension } from 'x11';
import type { Input } from '../desktop.ts';
import { readKeyboard, readPressedKeys } from './keyboard.ts';
import type { X11 } from './x11.ts';

/** Where "v" is when no layout types it. */
const KEY_LABELLED_V = 55;
const LEFT_CONTROL = 37;
const LEFT_SHIFT = 50;

/** In a terminal Control+V types a control character; they paste with Shift added. Window classes, in lower case. */
const TERMINALS =
  /terminal|konsole|kitty|alacritty|wezterm|ghostty|terminator|tilix|tilda|guake|yakuake|ptyxis|^(foot|kgx|st)$/;

export function createInput(x: X11): Input {
  return {
    async paste() {
      // There only windows of the X server would get the keys, and the focused one may not be one.
      if (process.env.WAYLAND_DISPLAY) return false;
      const keyboard = await readKeyboard(x);
      let test: XTestExtension;
      try {
        test = await x.extension('xtest');
      } catch {
        return false;
      }
      const press = (key: number) => test.FakeInput(test.KeyPress, key, 0, 0, 0, 0);
      const release = (key: number) => test.FakeInput(test.KeyRelease, key, 0, 0, 0, 0);

      const [layout, inTerminal, pressed] = await Promise.all([
        currentLayout(x),
        isTerminalFocused(x),
        readPressedKeys(x),
      ]);
      const keys = [
        LEFT_CONTROL,
        ...(inTerminal ? [LEFT_SHIFT] : []),
        keyboard.keyThatTypes('v', layout) ?? KEY_LABELLED_V,
      ];
      // What the user still holds of a shortcut would turn the paste keys into others.
      const held = pressed.filter((key) => keyboard.modifierKeys.has(key));
      held.forEach(release);
      keys.forEach(press);
      keys.toReversed().forEach(release);
      held.forEach(press);
      // The answer to any later request proves that the server has taken the keys.
      return (await x.ask<{ focus: number }>((answer) => x.client.GetInputFocus(answer))) !== null;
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
