/*
 * Stores one long note in a temporary database and opens it in two test editors, which exchange
 * their changes through the program's document service. Each round lets both type into the same
 * paragraph and takes the time until each shows the words of both. In the end the two texts must
 * be equal, and the note is flushed to the database before that is closed and its folder removed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as turn } from 'node:timers/promises';
import { initializeDatabase } from '#main/database/start/start.ts';
import { closeDatabase } from '#main/database/store/connection.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { serveTestWindows, shownIn, TestWindow } from '#main/documents/test-window.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { type Benchmark, median } from './benchmark.ts';

const BLOCKS = 2000;
const ROUNDS = 60;

/** Two editors of one long note, joined through the core, which also stores it meanwhile. */
export const measure: Benchmark = async ({ print }) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvo-bench-'));
  const { log } = console;
  console.log = () => {};
  try {
    locateUserData(() => folder);
    await initializeDatabase({ appVersion: 'bench' });
    // Has to stand before the first join, since the editors reach the documents through it.
    serveTestWindows();
    const noteId = await addNote();
    const startedAt = performance.now();
    const one = await TestWindow.join(noteId);
    const opened = performance.now() - startedAt;
    print({
      name: 'Opening a shared long note',
      means: `Until ${BLOCKS} paragraphs are ready for several people to write in`,
      value: opened,
      unit: 'ms',
    });
    // The second editor joins after the time of opening is taken, so only the first one's join
    // counts there.
    const two = await TestWindow.join(noteId);

    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const began = performance.now();
      // Both write into the same paragraph, so their changes have to be merged. As 37 and 2000
      // share no divisor, each of the 60 rounds gets a paragraph of its own: round 1 takes 37, and
      // round 59 takes 2183 % 2000 = 183.
      one.type(`a${round}`, (round * 37) % BLOCKS);
      two.type(`b${round}`, (round * 37) % BLOCKS);
      // A further change, mostly elsewhere in the note: in round 59 it goes to paragraph 1959. The
      // loop below doesn't wait for it; the comparison at the end covers it.
      two.type('!', (round * 101) % BLOCKS);
      const texts = () => [one, two].map(({ editor }) => editor.api.string([(round * 37) % BLOCKS]));
      const isThere = () => texts().every((text) => text.includes(`a${round}`) && text.includes(`b${round}`));
      // Gives the event loop a turn between two looks. A loop without this pause would keep the
      // changes from ever being delivered.
      while (!isThere()) await turn();
      times.push(performance.now() - began);
    }
    // The last exclamation mark may still be on its way when the rounds are over, and comparing at
    // once could find a difference that is about to vanish.
    await Promise.all([one.sent(), two.sent()]);
    await turn();
    if (shownIn(one) !== shownIn(two)) throw new Error('The editors show different texts');
    // Writes out what is still pending while the database is open.
    await getMeetingNotesService().flushNote(noteId);
    print({
      name: 'Two write in one note',
      means: 'Until both see what both have typed',
      value: median(times),
      unit: 'ms',
      atMost: 100,
    });
    print({
      name: '  the slowest time',
      means: `Of ${ROUNDS} times`,
      value: Math.max(...times),
      unit: 'ms',
    });
  } finally {
    console.log = log;
    // The database closes before its folder goes, and both happen after a failure too.
    closeDatabase();
    rmSync(folder, { recursive: true, force: true });
  }
};

async function addNote(): Promise<string> {
  const { lectureNotes, noteComponents } = DatabaseService.getInstance();
  const { id } = await lectureNotes.createLectureNote({ title: 'Long', lecture_date: '2026-01-01' });
  // Every twentieth block is a heading, which makes 100 headings and 1900 paragraphs. Each has
  // three pieces of text with the middle one in bold, so the editors load formatted text and not
  // just plain lines.
  const text = Array.from({ length: BLOCKS }, (_, index) => ({
    type: index % 20 === 0 ? 'h2' : 'p',
    children: [
      { text: `Line ${index} tells what was ` },
      { text: 'said', bold: true as const },
      { text: ' then.' },
    ],
  }));
  await noteComponents.createNoteComponent({
    note_id: id,
    component_type: NOTE_MEMO_COMPONENT_TYPE,
    title: NOTE_MEMO_TITLE,
    content_text: serializeStoredRichText(text),
  });
  return id;
}
