/*
 * Plays one recorded sentence into the program's microphone and compares the text that comes out
 * with the words known to be in it. The first test dictates with a shortcut held down while
 * another program takes the text, the second through the speech input that a page calls itself.
 * Both use the same piece of sound and the same running program, which are set up before the first
 * test.
 */
import path from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { createClipboard } from '#platform/desktop/linux/clipboard.ts';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import type { SpeechInputUpdate } from '#shared/speech-input.ts';
import { type Hands, startHands, startOtherProgram } from '#tests/hands.ts';
import { cutLecture, readLecture, wordErrorRate } from '#tests/lecture.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ microphone: true, isShared: true });
let hands: Hands;
let sentence: string;
let said: string;

beforeAll(async () => {
  // Text and sound come from the same turn, so what is cut between its from and to is what the
  // result is measured against.
  const turn = readLecture().turns[2];
  if (!turn) throw new Error('Nobody speaks');
  said = turn.text;
  sentence = cutLecture(path.join(program.session.folder, 'sentence.wav'), turn.from, turn.to);
  hands = await startHands();
});
// If the set-up fails before the hands are there, this still runs, hence the optional call.
afterAll(() => hands?.leave());

const shownStage = async () => {
  // The overlay is known by its data: address. Until it exists the result is undefined, and the
  // polls below simply go on.
  const overlay = program.pages().find((page) => page.url().startsWith('data:'));
  return overlay?.evaluate(() => document.getElementById('pill')?.className);
};

test('what is said while the keys are held stands in another program, and the clipboard is as it was', async () => {
  const x = await connectX11();
  const clipboard = createClipboard(x);
  await clipboard.writeText('copied before');
  await program.page.evaluate(() =>
    window.api.storage.set('settings', 'quickTranscribe', {
      enabled: true,
      shortcut: 'Control+Alt+Space',
      onDevice: true,
    }),
  );
  // No key is pressed before the log reports this, so the time for loading doesn't count against
  // the polls for the overlay.
  await expect.poll(() => program.log()).toContain('Pipeline loaded successfully');

  const other = await startOtherProgram();
  onTestFinished(() => void other.process.kill());
  // The keys stay down until play has resolved and are then let go in the opposite order.
  for (const key of ['Control', 'Alt', 'Space']) await hands.press(key);
  await expect.poll(shownStage).toBe('shown recording');
  await program.microphone.play(sentence);
  for (const key of ['Space', 'Alt', 'Control']) await hands.release(key);
  await expect.poll(shownStage).toBe('shown copied');

  expect(await clipboard.readText()).toBe('copied before');
  // A few misheard words are allowed: of 20 words, two wrong ones give 0.1 and pass, three give
  // 0.15 and fail.
  expect(wordErrorRate(said, await other.finish(hands))).toBeLessThan(0.15);
  x.close();
});

test('a text field of Orvo is filled by voice', async () => {
  expect(await program.page.evaluate(() => window.api.speechInput.isAvailable())).toBe(true);
  const listeners = () => program.sound.pactl('list', 'short', 'source-outputs');
  // The whole list of recording streams is kept as text. A change in it shows that the microphone
  // was opened, and the same text at the end that it was let go again.
  const before = await listeners();
  await program.page.evaluate(async () => {
    const updates: SpeechInputUpdate[] = [];
    // The list hangs on the window because later calls of evaluate share nothing else with this
    // one. The listener is added before the start, so no early update is missed.
    Object.assign(window, { updates });
    window.api.speechInput.onUpdate((update) => updates.push(update));
    await window.api.speechInput.start();
  });
  const updates = () =>
    program.page.evaluate(() => (window as unknown as { updates: SpeechInputUpdate[] }).updates);
  // The microphone opens meanwhile.
  await expect.poll(listeners).not.toBe(before);
  await program.microphone.play(sentence);
  // The first sentence is there before the end.
  await expect.poll(updates).toContainEqual(expect.objectContaining({ kind: 'text' }));
  await program.page.evaluate(() => window.api.speechInput.finish());
  await expect.poll(async () => (await updates()).at(-1)?.kind).toBe('done');
  const last = (await updates()).at(-1);
  expect(wordErrorRate(said, last?.kind === 'done' ? last.text : '')).toBeLessThan(0.15);
  expect(await listeners()).toBe(before);
});
