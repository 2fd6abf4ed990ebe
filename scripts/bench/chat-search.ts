/*
 * Calls the two searches of the core directly on a temporary SQLite file, without a window or a
 * model. Both work in one account context on the same data store, and a search gives two numbers:
 * how long it takes, and how long it keeps the event loop from anything else. One run of each
 * comes first, then rounds in which they take turns and whose medians are printed. The notes come
 * from a fixed seed, so the words are the same each time the benchmark runs.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { createNoteAccessTools } from '#main/chat/reading/note-tools.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import { SqliteDataStore } from '#main/database/store/sqlite-data-store.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { searchNotes } from '#main/notes/library/note-search.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES = 10_000;
const ROUNDS = 9;
/** One that stands in many notes, one in some, and one in a few. */
const WORDS = ['kestrel', 'word4242', 'quartz'];

/** The search of a model for three words, beside the one of the window for one; in turns. */
export const measure: Benchmark = async ({ print }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-chat-search-'));
  mkdirSync(path.join(folder, 'files'));
  const database = new DatabaseSync(path.join(folder, 'notes.db'));
  // Saves waits for the disk while the notes are written. What a crash could lose doesn't matter
  // in a folder that is deleted at the end.
  database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = OFF');
  createLatestSchema(database);
  fill(database);
  const dataStore = new SqliteDataStore(() => database);
  const context = { accountId: null, dataStore, storageRoot: folder, auth: null };
  const inNotes = <T>(work: () => Promise<T>) => runWithAccountOperation(context, work);
  // The window's search gets the middle word alone; the model's gets all three as one query.
  const ofWindow = () => inNotes(() => searchNotes(dataStore, WORDS[1] ?? ''));
  const ofModel = () =>
    inNotes(() => createNoteAccessTools({}).searchNotes.execute({ query: WORDS.join(' ') }));

  const first = { window: await time(ofWindow), model: await time(ofModel) };
  print({
    name: 'First search by a chat',
    means: `A chat looks for three words in ${NOTES} notes that nobody has searched since the start`,
    value: first.model.ms,
    unit: 'ms',
    beside: { what: 'the user looks for one word', value: first.window.ms },
  });
  print({
    name: '  Orvo stands still',
    means: 'The longest time in which it does nothing else meanwhile',
    value: first.model.stretch,
    unit: 'ms',
    beside: { what: 'the user’s search', value: first.window.stretch },
  });
  const times = { window: [] as Timed[], model: [] as Timed[] };
  for (let round = 0; round < ROUNDS; round++) {
    times.window.push(await time(ofWindow));
    times.model.push(await time(ofModel));
  }
  const middle = (of: Timed[], what: keyof Timed) => median(of.map((one) => one[what]));
  print({
    name: 'Later searches by a chat',
    means: 'The same once the notes have been searched before',
    value: middle(times.model, 'ms'),
    unit: 'ms',
    beside: { what: 'the user looks for one word', value: middle(times.window, 'ms') },
    atMostTimes: 4,
  });
  print({
    name: '  Orvo stands still',
    means: 'The longest time in which it does nothing else meanwhile',
    value: middle(times.model, 'stretch'),
    unit: 'ms',
    beside: { what: 'the user’s search', value: middle(times.window, 'stretch') },
    atMostMore: 50,
  });
  // Closed before the folder is removed, since the database holds its files open until then.
  database.close();
  rmSync(folder, { recursive: true, force: true });
};

interface Timed {
  ms: number;
  /** The longest time for which nobody else got a turn. */
  stretch: number;
}

async function time(work: () => Promise<unknown>): Promise<Timed> {
  let last = performance.now();
  let stretch = 0;
  const look = () => {
    const now = performance.now();
    stretch = Math.max(stretch, now - last);
    last = now;
  };
  // Fires about every millisecond as long as the event loop is free. Ticks at 1, 2 and 42 ms make
  // a stretch of 40. Work that awaits nothing but settled promises lets no timer in, and so counts
  // as one stretch.
  const timer = setInterval(look, 1);
  const start = performance.now();
  await work();
  // Closes the last stretch: without it, work that blocks until its end would show no gap.
  look();
  clearInterval(timer);
  return { ms: performance.now() - start, stretch };
}

/** A transcript and a memo in each note, 25 KB together, of words that differ from note to note. */
function fill(database: DatabaseSync): void {
  const addNote = database.prepare('INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, ?, ?)');
  const addPart = database.prepare(
    'INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, ?, ?, ?)',
  );
  let seed = 1;
  const word = () => {
    // The product stays below 2 to the power of 53, so it is exact, and starting from 1 gives the
    // same sequence each time.
    seed = (seed * 48_271) % 2_147_483_647;
    // About one word in five becomes 'about'. Squaring favours low numbers: a seed at half the
    // range gives 0.25 times 20,000, which is word5000, so about half of the numbered words lie
    // below that one.
    return seed % 5 === 0 ? 'about' : `word${Math.floor((seed / 2_147_483_647) ** 2 * 20_000)}`;
  };
  const sentence = () => `${Array.from({ length: 12 }, word).join(' ')}.`;
  // One transaction for 30,000 rows; otherwise each insert would be committed by itself.
  database.exec('BEGIN');
  for (let note = 0; note < NOTES; note++) {
    const id = createUuidV7();
    addNote.run(id, `Lecture ${note}`, '2026-03-02');
    const entries = Array.from({ length: 130 }, (_, index) => ({
      relativeStart: index * 8000,
      segments: [{ text: sentence(), start: index * 8000, end: index * 8000 + 7000 }],
    }));
    const blocks = Array.from({ length: 20 }, () => ({ type: 'p', children: [{ text: sentence() }] }));
    addPart.run(createUuidV7(), id, 'transcript', 'Transcript', JSON.stringify(entries));
    addPart.run(createUuidV7(), id, 'meeting_notes', 'Note', JSON.stringify(blocks));
  }
  database.exec('COMMIT');
}
