/*
 * Measures the window in three ways: the size of its scripts and styles at first paint, the time
 * to open a long and a short note, and the time from key press to drawn letter. The two notes are
 * created through the window's API and then opened in turns. Typing follows in the note that was
 * opened last, alternating with a bare field. `addNote` also serves other benchmarks that need a
 * note of a given length.
 */
import type { Page } from 'playwright-core';
import { NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { startProgram } from '../../tests/program.ts';
import { addBareField, someKeys, timeKeys } from '../key-times.ts';
import { timeToOpenNote } from '../opening-times.ts';
import { type Benchmark, median, percentile } from './benchmark.ts';

const LONG_NOTE_BLOCKS = 2000;
const SHORT_NOTE_BLOCKS = 40;
const KEYS = 200;
const OPENINGS = 8;

/** Writing in a long note, opening notes, and what the window loads for its first frame. */
export const measure: Benchmark = async ({ session, print }) => {
  const program = await startProgram(session);
  const { page } = program;
  await page
    .getByRole('treeitem')
    .or(page.getByRole('button', { name: 'New note' }))
    .first()
    .waitFor();
  print({
    name: 'Program of the window',
    means: 'What the browser has to read before anything is drawn',
    value: (await firstLoad(page)) / 1024,
    unit: 'KB',
  });

  await addNote(page, 'Long', LONG_NOTE_BLOCKS);
  await addNote(page, 'Short', SHORT_NOTE_BLOCKS);
  const openings = { Short: [] as number[], Long: [] as number[] };
  // Nine rounds run and eight count. Taking turns means that an opening always switches away from
  // the other note. The last one opened is Long, and the typing below relies on it still being
  // open.
  for (let round = 0; round <= OPENINGS; round++) {
    for (const name of ['Short', 'Long'] as const) {
      const time = await timeToOpenNote(page, name, 'article h2');
      // The first time also loads the editor.
      if (round > 0) openings[name].push(time);
    }
  }
  print({
    name: 'Opening a long note',
    means: `From the press on a note of ${LONG_NOTE_BLOCKS} paragraphs until it is drawn`,
    value: median(openings.Long),
    unit: 'ms',
    beside: { what: `one of ${SHORT_NOTE_BLOCKS} paragraphs`, value: median(openings.Short) },
  });

  // In turns with a bare text field, which shows what this machine can do now.
  const keys = { note: [] as number[], field: [] as number[] };
  await addBareField(page);
  // Four rounds of 50 keys give 200 times for the note and 200 for the field. The click returns
  // the cursor from the bare field to the note.
  for (let round = 0; round < 4; round++) {
    await page
      .locator('[data-slate-editor] p, [data-slate-editor] [data-slate-node="element"]')
      .nth(3)
      .click();
    keys.note.push(...(await timeKeys(page, someKeys(KEYS / 4))));
    await page.locator('#bare-field').click();
    keys.field.push(...(await timeKeys(page, someKeys(KEYS / 4))));
  }
  print({
    name: 'Typing in a long note',
    means: `From a key press until its letter is drawn, in ${LONG_NOTE_BLOCKS} paragraphs`,
    value: median(keys.note),
    unit: 'ms',
    beside: { what: 'a bare text field', value: median(keys.field) },
    atMost: 16,
  });
  print({
    name: '  its slowest letters',
    means: 'One letter in twenty takes this long or longer',
    value: percentile(keys.note, 0.95),
    unit: 'ms',
    beside: { what: 'a bare text field', value: percentile(keys.field, 0.95) },
    atMost: 32,
  });
  await program.quit();
};

/** Bytes of scripts and styles that were there before anything was drawn. */
function firstLoad(page: Page): Promise<number> {
  return page.evaluate(() => {
    // Without a recorded paint this is 0, and the sum then leaves out whatever finished later.
    // With a paint at 180 ms, a script that arrived by 120 counts and one that arrived at 300
    // doesn't.
    const drawnAt = performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? 0;
    const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    // `decodedBodySize` is the size after decompression, which is what the browser has to parse.
    // The page's own HTML isn't a resource entry and stays out.
    return files
      .filter(({ name, responseEnd }) => /\.(js|css)$/.test(name) && responseEnd <= drawnAt)
      .reduce((sum, { decodedBodySize }) => sum + decodedBodySize, 0);
  });
}

export async function addNote(
  page: Page,
  title: string,
  blocks: number,
  accountId: string | null = null,
): Promise<void> {
  // Every twentieth block is a heading, starting with the first: index 40 becomes "Chapter 2". So
  // 2000 blocks hold 100 headings and 1900 paragraphs, each paragraph split into three pieces by
  // its bold word.
  const text: RichTextValue = Array.from({ length: blocks }, (_, index) =>
    index % 20 === 0
      ? { type: 'h2', children: [{ text: `Chapter ${index / 20}` }] }
      : {
          type: 'p',
          children: [
            { text: `Line ${index} tells what was ` },
            { text: 'said', bold: true },
            { text: ' then.' },
          ],
        },
  );
  const component = {
    component_type: NOTE_MEMO_COMPONENT_TYPE,
    title: NOTE_MEMO_TITLE,
    content_text: serializeStoredRichText(text),
  } as const;
  await page.evaluate(
    async ({ title, component, accountId }) => {
      const { lectureNotes, noteComponents } = window.api.forAccount(accountId);
      const { id } = await lectureNotes.create({ title, lecture_date: '2026-01-01' });
      // The component needs the id of its note, so the note is created first.
      await noteComponents.create({ ...component, note_id: id });
    },
    { title, component, accountId },
  );
  // The title must be unique in the tree: Playwright refuses to wait on a locator that matches two
  // items.
  await page.getByRole('treeitem', { name: title, exact: true }).waitFor();
}
