/*
 * Measures what share of one processor a recording takes with its small floating window on the
 * screen and with that window hidden. It plays speech into a virtual microphone, starts a
 * recording through the program's own buttons, brings in another program and then alternates both
 * states for five rounds. showChip switches the setting over a short-lived debugging connection
 * and returns once the screen agrees, so that no tool of the benchmark stays connected while the
 * time runs. The medians of both lists are then printed side by side.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import { RECORDING_CHIP_SIZE } from '#shared/recording/floating-windows.ts';
import { findFloating } from '../../tests/floating-windows.ts';
import { startOtherProgram } from '../../tests/hands.ts';
import { cutLecture } from '../../tests/lecture.ts';
import { type Program, startProgram } from '../../tests/program.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { processTree, watchProcessorTime } from '../process-tree.ts';
import { type Benchmark, median } from './benchmark.ts';

const ROUNDS = 5;
const ROUND_MS = 15_000;

/** What the chip on the screen costs while somebody speaks, in another program than Orvo. */
export const measure: Benchmark = async ({ session, print }) => {
  const speech = cutLecture(path.join(session.folder, 'speech.wav'), 0, 60);
  const sound = await startSoundServer();
  const microphone = await sound.addMicrophone('desk-mic');
  const program = await startProgram(session, { env: sound.env });
  const speaking = new AbortController();
  try {
    await program.page.getByRole('button', { name: 'Start recording' }).click();
    await program.page.getByRole('button', { name: 'Stop recording' }).waitFor();
    const other = await startOtherProgram();
    // From here on program.page is no longer used; showChip makes a connection of its own for each
    // switch.
    await program.page.context().browser()?.close();
    // Nothing awaits this loop: the speech repeats beside the rounds until the finally block
    // aborts it.
    void (async () => {
      while (!speaking.signal.aborted) await microphone.play(speech, speaking.signal);
    })();
    // The models are loaded, and the first words are written down.
    await sleep(15_000);
    const times: Record<'with' | 'without', number[]> = { with: [], without: [] };
    for (let round = 0; round < ROUNDS; round++) {
      // Both states take turns within a round, so a slow change in the machine's load falls on
      // both lists alike.
      for (const [name, isShown] of [['with', true] as const, ['without', false] as const]) {
        await showChip(program, isShown);
        // The tree is read anew after each switch, so that it holds the processes alive at that
        // moment.
        const timeSince = watchProcessorTime(processTree(program.pid));
        await sleep(ROUND_MS);
        times[name].push(timeSince());
      }
    }
    other.process.kill();
    const [on, off] = [median(times.with), median(times.without)];
    // For example, 1500 ms of processor time in a round of 15 000 ms are 10 %.
    print({
      name: 'The small recording window',
      means: 'How busy recording keeps a processor while that window floats above other programs',
      value: (on / ROUND_MS) * 100,
      unit: '%',
      beside: { what: 'without that window', value: (off / ROUND_MS) * 100 },
      atMostTimes: 1.5,
    });
  } finally {
    speaking.abort();
    await program.kill();
    await sound.stop();
  }
};

/** Pages that a tool is connected to take themselves for seen, and go on drawing: so it is gone while the time runs. */
async function showChip({ userData }: Program, isShown: boolean): Promise<void> {
  // The browser writes its port on the first line and the path of its socket on the second.
  const [port, address] = readFileSync(path.join(userData, 'browser/DevToolsActivePort'), 'utf8').split('\n');
  const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${address}`);
  const page = browser
    .contexts()[0]
    ?.pages()
    .find((one) => new URL(one.url()).pathname === '/');
  await page?.evaluate((on) => window.api.storage.set('settings', 'recordingChipEnabled', on), isShown);
  await browser.close();
  const x = await connectX11();
  // The stored setting doesn't tell when the screen has followed, so this looks for a window of
  // the chip's size until it is there or gone as asked.
  while (((await findFloating(x, RECORDING_CHIP_SIZE)) !== null) !== isShown) await sleep(100);
  x.close();
  await sleep(1000);
}
