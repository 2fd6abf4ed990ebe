/*
 * Plays one sentence of the lecture into a virtual microphone while the shortcut is held, and
 * measures how long after its release the text arrives in a field of the program's page. The page
 * notes the time of arrival itself, and this process notes the time of release; both use the clock
 * of the same machine. After each dictation a separate process recognises the same sound file for
 * comparison.
 */
import { execFile, execFileSync } from 'node:child_process';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { startHands } from '../../tests/hands.ts';
import { readLecture } from '../../tests/lecture.ts';
import { startProgram } from '../../tests/program.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { type Benchmark, median } from './benchmark.ts';

const root = path.resolve(import.meta.dirname, '../..');
const ROUNDS = 7;
const KEYS = ['Control', 'Alt', 'Space'];

/** From letting go of the keys until the text stands in a text field, beside the bare recogniser at the same moment. */
export const measure: Benchmark = async ({ session, print }) => {
  const sentence = path.join(session.folder, 'sentence.wav');
  // Five seconds and a half.
  const turn = readLecture().turns[2];
  const lecture = path.join(root, 'tests/fixtures/lecture/lecture.flac');
  const part = ['-ss', String(turn?.from), '-to', String(turn?.to)];
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', lecture, ...part, sentence]);

  const sound = await startSoundServer();
  const microphone = await sound.addMicrophone('desk-mic');
  const program = await startProgram(session, { env: sound.env });
  const hands = await startHands();
  try {
    // The field covers the whole window and has the focus, so the text lands there. Its listener
    // leaves the time of the latest input on the window, where each round looks for it.
    await program.page.evaluate(async (shortcut) => {
      const field = document.body.appendChild(document.createElement('textarea'));
      field.style.cssText = 'position: fixed; inset: 0; z-index: 9999';
      field.focus();
      field.addEventListener('input', () => Object.assign(window, { pastedAt: Date.now() }));
      await window.api.storage.set('settings', 'quickTranscribe', {
        enabled: true,
        shortcut,
        onDevice: true,
      });
    }, KEYS.join('+'));
    // Rounds start only after this message, so the wait for it isn't part of the first delay.
    while (!program.log().includes('Pipeline loaded successfully')) await sleep(50);

    const delays: number[] = [];
    const bare: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      for (const key of KEYS) await hands.press(key);
      await sleep(500);
      await microphone.play(sentence);
      // Taken before the keys go up, so the time that the releases themselves take counts too.
      const releasedAt = Date.now();
      for (const key of KEYS.toReversed()) await hands.release(key);
      // A time left by an earlier round is smaller than this release and doesn't end the wait. The
      // function returns the time instead of true, so polling every 20 ms adds nothing to the
      // result: a release at 10000 and an input at 10650 give 0.65 s, whenever the poll sees it.
      const pasted = await program.page.waitForFunction(
        (since) => {
          const { pastedAt = 0 } = window as { pastedAt?: number };
          return pastedAt > since && pastedAt;
        },
        releasedAt,
        { polling: 20 },
      );
      delays.push((Number(await pasted.jsonValue()) - releasedAt) / 1000);
      // Runs after the text has arrived, so the two don't compete for the processor.
      bare.push(await writeBarely(sentence));
    }
    print({
      name: 'Dictation',
      means: 'From letting go of the keys until the spoken sentence stands in the text field',
      value: median(delays),
      unit: 's',
      beside: { what: 'the bare speech recogniser for the whole sentence', value: median(bare) },
      atMost: 1,
    });
    print({
      name: '  its slowest sentence',
      means: `Of ${ROUNDS} sentences`,
      value: Math.max(...delays),
      unit: 's',
    });
  } finally {
    hands.leave();
    await program.kill();
    await sound.stop();
  }
};

/**
 * The script prints JSON with the seconds it measured itself. If it exits with an error, the
 * promise rejects and the benchmark ends.
 */
async function writeBarely(file: string): Promise<number> {
  const script = path.join(root, 'scripts', 'bare-recognizer.ts');
  const { stdout } = await promisify(execFile)(process.execPath, [script, file]);
  return JSON.parse(stdout).seconds;
}
