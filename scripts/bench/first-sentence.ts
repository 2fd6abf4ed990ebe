/*
 * Times the whole way from launching the program to seeing a known phrase of the played lecture on
 * the screen. Each run does this twice, first as a new user who clicks through the first steps and
 * then as one who goes straight to recording. The sound server and its microphone are shared by
 * all runs, while each start has a profile of its own.
 */
import path from 'node:path';
import { cutLecture } from '../../tests/lecture.ts';
import { startProgram } from '../../tests/program.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { joinCore } from '../core.ts';
import { type Benchmark, median } from './benchmark.ts';

const RUNS = 5;
/**
 * Clicked in this order, one button for each step. A click waits until its button is there, so no
 * pauses are needed between them.
 */
const FIRST_STEPS = ['Get started', 'Later', 'Continue', 'Later', 'Start using Orvo'];

/** From the start of a new profile to the first spoken sentence on the screen: with the first steps, and without them. */
export const measure: Benchmark = async ({ session, print }) => {
  await joinCore();
  const sound = await startSoundServer();
  const microphone = await sound.addMicrophone('desk-mic', 'Desk microphone');
  const speech = cutLecture(path.join(session.folder, 'speech.wav'), 18.2, 28.2);

  async function timeToSentence(isFirstUse: boolean, run: number): Promise<number> {
    const start = performance.now();
    // The name of the profile holds the kind of user and the run, such as new-0 or known-3, so no
    // start finds what another one left behind.
    const program = await startProgram(session, {
      entry: 'scripts/start.ts',
      env: { ...sound.env, ORVO_DEV_PROFILE: `${isFirstUse ? 'new' : 'known'}-${run}` },
      isFirstUse,
    });
    const button = (name: string) => program.page.getByRole('button', { name, exact: true });
    for (const name of isFirstUse ? FIRST_STEPS : []) await button(name).click();
    await button('Start recording').click();
    // This button shows that the recording runs. Speech played before that could be missed, and
    // the phrase might not appear.
    await button('Stop recording').waitFor();
    const saying = new AbortController();
    // Playing goes on while the screen is watched. Aborting it may reject the promise, which is
    // expected here; if playing fails by itself, the wait for the phrase runs out instead.
    const said = microphone.play(speech, saying.signal).catch(() => {});
    await program.page
      .getByText(/the leaf/)
      .first()
      .waitFor();
    // Taken before the clean-up, so stopping the sound and the program doesn't count.
    const time = performance.now() - start;
    saying.abort();
    // Waits for the playing to end, so that it can't reach into the next recording.
    await said;
    await program.kill();
    return time;
  }

  try {
    const [news, known]: [number[], number[]] = [[], []];
    // In turns, since the machine may be busier at one time than at another. The first run fills the caches.
    for (let run = 0; run <= RUNS; run++) {
      const times = [await timeToSentence(true, run), await timeToSentence(false, run)] as const;
      if (run === 0) continue;
      news.push(times[0]);
      known.push(times[1]);
    }
    print({
      name: 'First sentence of a new user',
      means: 'From npm start through the first steps until the first spoken sentence stands in a note',
      value: median(news) / 1000,
      unit: 's',
      beside: { what: 'with the first steps behind', value: median(known) / 1000 },
      atMostTimes: 1.25,
    });
  } finally {
    await sound.stop();
  }
};
