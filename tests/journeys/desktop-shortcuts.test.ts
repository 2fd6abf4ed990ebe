/*
 * Drives the global shortcuts on a live X11 desktop that is started anew for every test. Keys are
 * sent by simulated hands, while a second program stands by to take whatever is typed and hand it
 * back as text at the end. A test compares the counts of the three callbacks with that text, so it
 * sees both what a shortcut reported and what leaked through. The session has to be up before
 * anything connects to it, and it is stopped last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createShortcuts } from '#platform/desktop/linux/shortcuts.ts';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';
import { type Hands, type OtherProgram, startHands, startOtherProgram } from '#tests/hands.ts';

let session: DesktopSession;
let x: X11;
let hands: Hands;
let other: OtherProgram;
let shortcuts: ReturnType<typeof createShortcuts>;

beforeEach(async () => {
  session = await startDesktopSession();
  [x, hands, other] = await Promise.all([connectX11(), startHands(), startOtherProgram()]);
  shortcuts = createShortcuts(x);
});
afterEach(async () => {
  other.process.kill();
  shortcuts.close();
  hands.leave();
  x.close();
  await session.stop();
});

const listeners = () => ({ onPress: vi.fn(), onRelease: vi.fn(), onCancel: vi.fn() });
/**
 * Counts come in the key order of the object above: press, release, cancel. So [1, 0, 1] is one
 * press that was cancelled and not released.
 */
const calls = (all: ReturnType<typeof listeners>) => Object.values(all).map((one) => one.mock.calls.length);

test('a global key fires while another window has the focus, and the window does not get it', async () => {
  const chord = listeners();
  expect(await shortcuts.register({ keys: 'Ctrl+Shift+R' }, chord)).not.toBeNull();
  const plain = listeners();
  const stop = await shortcuts.register({ keys: 'F9' }, plain);

  // Caps Lock (66) and Num Lock (77) must not matter, other modifiers must.
  const user = await x.extension('xtest');
  for (const lock of [66, 77]) {
    user.FakeInput(user.KeyPress, lock, 0, 0, 0, 0);
    user.FakeInput(user.KeyRelease, lock, 0, 0, 0, 0);
  }
  // Just the first of these matches: the second lacks Shift and the third adds Alt, so a single
  // press and release may arrive.
  await hands.type('Control+Shift+R', 'Control+R', 'Control+Shift+Alt+R');
  await vi.waitFor(() => expect(calls(chord)).toEqual([1, 1, 0]));

  // Held long enough to repeat.
  await hands.press('F9');
  await new Promise((resolve) => setTimeout(resolve, 900));
  expect(calls(plain)).toEqual([1, 0, 0]);
  await shortcuts.pause();
  // Pausing with F9 still down ends that press as cancelled. Its real release comes afterwards and
  // must not count, which the later [2, 1, 1] confirms.
  expect(calls(plain)).toEqual([1, 0, 1]);
  await hands.release('F9');

  await hands.type('F9', 'Control+Shift+R', 'A');
  await shortcuts.resume();
  await hands.type('F9');
  await vi.waitFor(() => expect(calls(plain)).toEqual([2, 1, 1]));
  stop?.();
  await hands.type('B', 'F9');
  // A was typed during the pause and B after F9 was given up. Both are capitals because Caps Lock
  // is still on from the start of the test.
  expect(await other.finish(hands)).toBe('AB');
  expect([calls(plain), calls(chord)]).toEqual([
    [2, 1, 1],
    [1, 1, 0],
  ]);
});

test('keys that another program holds, and what is no shortcut, are refused', async () => {
  const rival = await connectX11();
  const rivals = createShortcuts(rival);
  expect(await rivals.register({ keys: 'Meta+N' }, {})).not.toBeNull();
  for (const keys of ['Win+N', 'Control', 'A+B', 'Ctrl+Nonsense', '']) {
    expect(await shortcuts.register({ keys }, {}), keys).toBeNull();
  }
  rivals.close();
  rival.close();
  // The X server may need a moment to free the rival's keys once its connection is closed, so
  // registering is tried until it succeeds.
  await vi.waitFor(async () => expect(await shortcuts.register({ keys: 'Win+N' }, {})).not.toBeNull());
  expect(await shortcuts.register({ keys: 'Meta+n' }, {})).toBeNull();
});

test('a modifier tapped twice fires, and nothing that merely looks like it', async () => {
  const tapped = listeners();
  const stop = await shortcuts.register({ doubleTap: 'Shift' }, tapped);
  const pause = () => new Promise((resolve) => setTimeout(resolve, 500));

  // Another key between two taps spoils the pair, and each pause of 500 ms keeps a tap from
  // pairing with the next group.
  await hands.type('Shift', 'A', 'Shift', 'Control', 'Shift');
  await pause();
  await hands.type('Shift');
  await pause();
  await hands.type('Shift', 'Shift+B');
  await pause();
  // Held, then tapped once.
  await hands.press('Shift');
  await pause();
  await hands.release('Shift');
  await hands.type('Shift');
  await pause();
  expect(calls(tapped)).toEqual([0, 0, 0]);

  await hands.type('Shift', 'Shift');
  await vi.waitFor(() => expect(calls(tapped)).toEqual([1, 0, 0]));
  await shortcuts.pause();
  await hands.type('Shift', 'Shift');
  await shortcuts.resume();
  await hands.type('Shift');
  stop?.();
  await hands.type('Shift', 'Shift');
  expect(await other.finish(hands)).toBe('aB');
  expect(calls(tapped)).toEqual([1, 0, 0]);
});
