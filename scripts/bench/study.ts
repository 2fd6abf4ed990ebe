/*
 * Takes two measurements. The first runs in this process against a test library and finds the
 * longest stretch for which reading the availability of the notes holds up the event loop. The
 * second drives the real program and compares the delay of a key press in the quiz's note picker
 * with the same keys in the search palette. The in-process part is over before the program is
 * started, so the two do not compete for the processor. The cloud has to run before the program,
 * because its settings are written into the session that the program starts from.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { createTestLibrary } from '#main/notes/test-library.ts';
import { readNoteAvailability } from '#main/study/availability.ts';
import { startProgram, writeServices } from '../../tests/program.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { timeKeys } from '../key-times.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES = 10_000;
const BLOCKS = 60;
/**
 * Chosen against the titles that addNotes writes. Apart from case, 'lecture 9' fits the 1111 notes
 * whose number begins with 9 (1 + 10 + 100 + 1000), 'and what' fits all 10,000, and 'nowhere' fits
 * none.
 */
const QUERIES = ['lecture 9', 'and what', 'nowhere'];

/** Choosing the notes of a quiz among very many. */
export const measure: Benchmark = async ({ session, print }) => {
  const { first, again } = await measureAvailability();
  print({
    name: 'Notes for a quiz',
    means: `The longest time in which Orvo does nothing else while it finds out which of ${NOTES} notes can be asked about`,
    value: first,
    unit: 'ms',
    atMost: 50,
  });
  print({
    name: '  after one more note',
    means: 'The same when only a new note has to be looked at',
    value: again,
    unit: 'ms',
    atMost: 50,
  });

  const cloud = await startCloud();
  const profile = 'choosing';
  writeServices(session, cloud.settings, profile);
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: profile } });
  try {
    const { page } = program;
    await signIn(page, cloud);
    await addNotes(page);
    await page.getByText('Test yourself on your notes').click();
    const field = page.getByRole('textbox', { name: 'Search notes and folders' });
    const inPicker: number[] = [];
    const inPalette: number[] = [];
    // In turns, so that a busy machine slows both alike.
    for (const query of [...QUERIES, ...QUERIES]) {
      // The picker still holds the query of the turn before, and without this the keys would be
      // added to it.
      await field.fill('');
      inPicker.push(...(await timeKeys(page, [...query])));
      await page.keyboard.press('Control+k');
      await page.getByRole('option').first().waitFor();
      inPalette.push(...(await timeKeys(page, [...query])));
      await page.keyboard.press('Escape');
      // The palette has to be gone before the next turn fills the field of the picker.
      await page.getByRole('dialog').waitFor({ state: 'detached' });
    }
    print({
      name: 'Choosing notes for a quiz',
      means: 'From a key press until the notes that it finds are drawn',
      value: median(inPicker),
      unit: 'ms',
      beside: { what: 'in the search', value: median(inPalette) },
      atMostTimes: 1.5,
    });
  } finally {
    await program.quit();
    await cloud.stop();
  }
};

/** The longest time for which nothing else had its turn, in milliseconds. */
async function measureAvailability(): Promise<{ first: number; again: number }> {
  const library = createTestLibrary();
  const written = JSON.stringify(
    Array.from({ length: BLOCKS }, (_, line) => ({
      type: 'p',
      children: [{ text: `Line ${line}: what was said about it.` }],
    })),
  );
  const addNote = library.database.prepare(
    "INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, 'Lecture', '2026-01-01')",
  );
  const add = library.database.prepare(
    'INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, ?, ?, ?)',
  );
  // One transaction holds all 40,000 inserts, a note and three components each time. Otherwise
  // every insert would be a commit of its own.
  library.database.exec('BEGIN');
  for (let note = 0; note < NOTES; note++) {
    const noteId = createUuidV7();
    addNote.run(noteId);
    for (const type of ['meeting_notes', 'transcript', 'summary']) {
      add.run(createUuidV7(), noteId, type, type, written);
    }
  }
  library.database.exec('COMMIT');
  const account = { accountId: 'user', dataStore: library.store, storageRoot: '', auth: null };
  const read = () => longestWait(() => runWithAccountOperation(account, readNoteAvailability));
  // The properties are evaluated in order, so the second read begins only once the first has
  // ended.
  const waits = { first: await read(), again: await read() };
  library.remove();
  return waits;
}

/**
 * A timer asks for a turn every millisecond, and a turn that comes late shows how long the loop
 * was held. With ticks at 10 and 40 ms the gap is 30. The timer's own interval is part of each
 * gap, so the result does not fall to zero when the work yields often.
 */
async function longestWait(work: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = performance.now();
  const watch = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  };
  const timer = setInterval(watch, 1);
  await work();
  // Counts the stretch since the last tick. Work that never yields lets no tick through, and only
  // this call sees it.
  watch();
  clearInterval(timer);
  return longest;
}

async function signIn(page: Page, cloud: Awaited<ReturnType<typeof startCloud>>): Promise<void> {
  const email = 'ann@example.com';
  await page.evaluate((address) => window.api.auth.sendCode(address), email);
  // The code exists only once sendCode has been answered, so it is read after that call and not
  // before.
  const code = cloud.accounts.codeFor(email) ?? '';
  await page.evaluate(([address, token]) => window.api.auth.verifyCode(address, token), [
    email,
    code,
  ] as const);
  await page.getByRole('button', { name: email }).waitFor();
}

async function addNotes(page: Page): Promise<void> {
  // The function runs in the page, where NOTES is not visible, so the number goes in as an
  // argument. Notes are created 100 at a time, the next batch waiting for the last. The count has
  // to be a multiple of 100, or the last batch would create too many.
  await page.evaluate(async (count) => {
    for (let first = 0; first < count; first += 100) {
      const notes = Array.from({ length: 100 }, (_, index) => ({
        title: `Lecture ${first + index} and what came of it`,
        lecture_date: '2026-01-01',
      }));
      await Promise.all(notes.map((note) => window.api.lectureNotes.create(note)));
    }
  }, NOTES);
  // The tree follows a moment later.
  await sleep(3000);
}
