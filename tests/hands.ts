import { type ChildProcess, spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseChord } from '#platform/desktop/linux/keyboard.ts';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';

/** What a user's hands do at the keyboard: the server takes it for the real keyboard's doing. */
export interface Hands {
  press(key: string): Promise<void>;
  release(key: string): Promise<void>;
  /** Presses and releases keys one after the other; a chord such as `Control+A` together. */
  type(...keys: string[]): Promise<void>;
  /** Moves the pointer to a place on the screen and clicks there; 1 is the left button, 3 the right one. */
  click(x: number, y: number, button?: number): Promise<void>;
  /** Presses the left button at the first place and lets go at the second. */
  drag(from: [number, number], to: [number, number]): Promise<void>;
  leave(): void;
}

const MODIFIER_KEYS: Record<string, number> = { Control: 37, Shift: 50, Alt: 64, Meta: 133 };

export async function startHands(): Promise<Hands> {
  const x = await connectX11();
  const test = await x.extension('xtest');
  const codeOf = (key: string) => {
    const code = MODIFIER_KEYS[key] ?? parseChord(key)?.key;
    if (!code) throw new Error(`No key "${key}"`);
    return code;
  };
  const send = async (kind: number, key: string) => {
    test.FakeInput(kind, codeOf(key), 0, 0, 0, 0);
    await x.client.sync();
  };
  const move = async (left: number, top: number) => {
    test.FakeInput(test.MotionNotify, 0, 0, x.root, left, top);
    await x.client.sync();
    await sleep(50);
  };
  const turn = async (kind: number, button: number) => {
    test.FakeInput(kind, button, 0, 0, 0, 0);
    await x.client.sync();
    await sleep(20);
  };
  const hands: Hands = {
    press: (key) => send(test.KeyPress, key),
    release: (key) => send(test.KeyRelease, key),
    async type(...chords) {
      for (const chord of chords) {
        const keys = chord.split('+');
        for (const key of keys) await hands.press(key);
        for (const key of keys.toReversed()) await hands.release(key);
        await sleep(20);
      }
    },
    async click(left, top, button = 1) {
      await move(left, top);
      await turn(test.ButtonPress, button);
      await turn(test.ButtonRelease, button);
    },
    async drag(from, to) {
      await move(...from);
      await turn(test.ButtonPress, 1);
      // A hand is slower than a program, and a busy machine slower than both.
      await sleep(300);
      await move(...to);
      await sleep(300);
      await turn(test.ButtonRelease, 1);
    },
    leave: () => x.close(),
  };
  return hands;
}

/** Another program with one line to type into, which has the keyboard's focus. */
export interface OtherProgram {
  /** Waits until it has the keyboard again. */
  hasFocus(): Promise<void>;
  /** Presses Enter and answers what stood in the line. */
  finish(hands: Hands): Promise<string>;
  process: ChildProcess;
}

/** It may have to share a slow processor with all others. */
const ANSWER_TIMEOUT_MS = 30_000;

export async function startOtherProgram(): Promise<OtherProgram> {
  const title = `Other program ${process.pid}`;
  const program = spawn('zenity', ['--entry', `--title=${title}`], {
    stdio: ['ignore', 'pipe', 'ignore'],
    // Without a language of its own it takes no letters but those of English.
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
  });
  let text = '';
  program.stdout.on('data', (part) => {
    text += part;
  });
  const ended = new Promise<void>((resolve) => program.once('close', () => resolve()));
  await focusedWindow(title);
  return {
    process: program,
    hasFocus: () => focusedWindow(title),
    async finish(hands) {
      // It may still be reading what was typed or pasted, and a window that has just come or gone may have the keyboard.
      await focusedWindow(title);
      await hands.type('Enter');
      const answer = await Promise.race([
        ended.then(() => true),
        sleep(ANSWER_TIMEOUT_MS, false, { ref: false }),
      ]);
      if (!answer) throw new Error('The other program did not take Enter');
      return text.trimEnd();
    },
  };
}

const FOCUS_TIMEOUT_MS = 30_000;

/** Waits until the window of this title has the keyboard. */
export async function focusedWindow(title: string): Promise<void> {
  const x = await connectX11();
  try {
    const deadline = Date.now() + FOCUS_TIMEOUT_MS;
    while (Date.now() < deadline) {
      const [active] = await x.numbers(x.root, '_NET_ACTIVE_WINDOW');
      const name = active ? (await x.property(active, '_NET_WM_NAME'))?.data.toString() : '';
      if (active && name === title && (await hasKeyboard(x, active))) return await sleep(100);
      await sleep(25);
    }
    throw new Error(`"${title}" did not get the focus`);
  } finally {
    x.close();
  }
}

/** The window manager names the active window before keys go there, or to a window inside it. */
async function hasKeyboard(x: X11, window: number): Promise<boolean> {
  let place = (await x.ask<{ focus: number }>((answer) => x.client.GetInputFocus(answer)))?.focus;
  while (place && place !== window) {
    const inside = place;
    place = (await x.ask<{ parent: number }>((answer) => x.client.QueryTree(inside, answer)))?.parent;
  }
  return place === window;
}
