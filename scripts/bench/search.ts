/*
 * Times how soon the search dialog opens and how soon it answers each key, in a library of ten
 * thousand notes. For each query it opens the dialog, types, closes it and types the same letters
 * into a bare text field of the same page, so that both lists arise under like conditions. The
 * medians and the slowest twentieth of both are printed.
 */
import { startProgram } from '../../tests/program.ts';
import { addBareField, timeKeys } from '../key-times.ts';
import { makeLibrary } from '../library.ts';
import { type Benchmark, median, percentile } from './benchmark.ts';

const NOTES = 10_000;
/** Notes at the start of the list, one near its end, and none, for which all are looked through. */
const QUERIES = ['lecture 9', 'course 249 999', 'nowhere to be found'];

/** How soon the search of the window shows what a key has found. */
export const measure: Benchmark = async ({ session, print }) => {
  await makeLibrary(session, 'searching', NOTES);
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: 'searching' } });
  const { page } = program;
  await page.getByRole('treeitem').first().waitFor();
  await page.waitForTimeout(1000);

  const openings: number[] = [];
  const keys: number[] = [];
  const bareKeys: number[] = [];
  await addBareField(page);
  for (const query of QUERIES) {
    openings.push(...(await timeKeys(page, ['Control+k'])));
    // Options are listed before anything is typed; waiting for them keeps the work of opening out
    // of the first key's time.
    await page.getByRole('option').first().waitFor();
    // The string is spread into single keys: 'lecture 9' gives nine.
    keys.push(...(await timeKeys(page, [...query])));
    await page.keyboard.press('Escape');
    // While the dialog is there it could cover the bare field or take its keys.
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await page.locator('#bare-field').click();
    bareKeys.push(...(await timeKeys(page, [...query])));
  }
  print({
    name: 'Opening the search',
    means: `From the keys until it is drawn, with ${NOTES} notes`,
    value: median(openings),
    unit: 'ms',
  });
  print({
    name: 'Searching while typing',
    means: 'From a key press until what it finds is drawn',
    value: median(keys),
    unit: 'ms',
    beside: { what: 'a bare text field', value: median(bareKeys) },
    atMost: 50,
  });
  print({
    name: '  its slowest letters',
    means: 'One letter in twenty takes this long or longer',
    value: percentile(keys, 0.95),
    unit: 'ms',
    beside: { what: 'a bare text field', value: percentile(bareKeys, 0.95) },
  });
  await program.quit();
};
