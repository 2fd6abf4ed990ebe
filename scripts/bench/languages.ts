import { startProgram } from '../../tests/program.ts';
import { joinCore } from '../core.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { makeLibrary } from '../library.ts';
import { type Benchmark, median, medianRatio } from './benchmark.ts';

const RUNS = 7;
const NOTES = 200;
const LANGUAGES = ['en', 'ko', 'de', 'ja'];

/** From `npm start` until the tree of notes is drawn, in languages whose texts come in a file of their own. */
export const measure: Benchmark = async ({ session, print }) => {
  const { timeToTree, startOrvo, stop } = await watchFirstWindow(session);
  await joinCore();
  for (const language of LANGUAGES) {
    await makeLibrary(session, language, NOTES);
    const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: language } });
    await program.page.evaluate((code) => window.api.storage.set('settings', 'language', code), language);
    await program.quit();
  }

  const times = new Map(LANGUAGES.map((language) => [language, [] as number[]]));
  // In turns, since the machine may be busier at one time than at another.
  for (let run = 0; run <= RUNS; run++) {
    for (const [language, all] of times) {
      const tree = await timeToTree(startOrvo(language));
      await end(tree.child);
      if (run > 0) all.push(tree.time);
    }
  }
  const english = times.get('en') as number[];
  const names = new Intl.DisplayNames('en', { type: 'language' });
  for (const [language, all] of times) {
    if (language === 'en') continue;
    print({
      name: `Start in ${names.of(language)}`,
      means: 'From npm start until the notes are listed',
      value: median(all),
      unit: 'ms',
      beside: { what: 'English', value: median(english) },
      times: medianRatio(all, english),
      atMostTimes: 1.1,
    });
  }
  stop();
};
