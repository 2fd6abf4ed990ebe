import type { Page } from 'playwright-core';
import { NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { startProgram } from '../../tests/program.ts';
import { addBareField, timeKeys } from '../key-times.ts';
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
  print('What the main window loads for its first frame', (await firstLoad(page)) / 1024, 'KB');

  await addNote(page, 'Long', LONG_NOTE_BLOCKS);
  await addNote(page, 'Short', SHORT_NOTE_BLOCKS);
  const openings = { Short: [] as number[], Long: [] as number[] };
  for (let round = 0; round <= OPENINGS; round++) {
    for (const name of ['Short', 'Long'] as const) {
      const time = await timeToOpenNote(page, name, 'article h2');
      // The first time also loads the editor.
      if (round > 0) openings[name].push(time);
    }
  }
  print(`Open a note of ${SHORT_NOTE_BLOCKS} blocks from the tree`, median(openings.Short), 'ms');
  print(`Open a note of ${LONG_NOTE_BLOCKS} blocks from the tree`, median(openings.Long), 'ms');

  // In turns with a bare text field, which shows what this machine can do now.
  const keys = { note: [] as number[], field: [] as number[] };
  await addBareField(page);
  for (let round = 0; round < 4; round++) {
    await page
      .locator('[data-slate-editor] p, [data-slate-editor] [data-slate-node="element"]')
      .nth(3)
      .click();
    keys.note.push(...(await timeKeys(page, someKeys(KEYS / 4))));
    await page.locator('#bare-field').click();
    keys.field.push(...(await timeKeys(page, someKeys(KEYS / 4))));
  }
  print(`Key press to drawn letter, ${LONG_NOTE_BLOCKS} blocks, median (under 16)`, median(keys.note), 'ms');
  print('  95th percentile (under 32)', percentile(keys.note, 0.95), 'ms');
  print('  in a bare text field, median', median(keys.field), 'ms');
  print('  in a bare text field, 95th percentile', percentile(keys.field, 0.95), 'ms');
  await program.quit();
};

const someKeys = (count: number) => Array.from({ length: count }, (_, key) => 'abcdefgh '[key % 9] as string);

/** Bytes of scripts and styles that were there before anything was drawn. */
function firstLoad(page: Page): Promise<number> {
  return page.evaluate(() => {
    const drawnAt = performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? 0;
    const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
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
      await noteComponents.create({ ...component, note_id: id });
    },
    { title, component, accountId },
  );
  await page.getByRole('treeitem', { name: title, exact: true }).waitFor();
}
