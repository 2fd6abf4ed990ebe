import { once } from 'node:events';
import { readPages } from '#main/database/store/read-pages.ts';
import { sql } from '#main/database/store/sql.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { disposeCodexServer } from '#main/models/codex/app-server.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { startWikiBuild, wikiBuilds } from '#main/wiki/builds/builds.ts';
import { type IngestedNotes, writeIngestedNotes } from '#main/wiki/builds/job-store.ts';
import { NoteSources, readQueue } from '#main/wiki/builds/note-sources.ts';
import { WIKI_SETTINGS } from '#main/wiki/settings.ts';
import { getWikiStatus } from '#main/wiki/status.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { startCodex } from '../../tests/services/codex.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES = 10_000;
const LETTERS = 46_000;
const ROUNDS = 5;

/** A build of the wiki that finds nothing new, beside reading the notes; in turns. */
export const measure: Benchmark = async ({ print }) => {
  const codex = await startCodex();
  Object.assign(process.env, { SHELL: codex.shell, HOME: codex.folder });
  const library = createTestLibrary();
  const folder = library.path('../user');
  settingsStorage.open(folder, createSecrets(folder));
  settingsStorage.registerNamespace({ name: 'settings', defaults: { codex: { enabled: true } } } as never);
  settingsStorage.registerNamespace(WIKI_SETTINGS);
  fill(library);
  await takeIn();
  const read = async () => {
    for (const table of [sql`lecture_notes`, sql`note_components`]) {
      for await (const _ of readPages(library.store, sql`SELECT * FROM ${table} WHERE deleted_at IS NULL`));
    }
  };
  const times = { build: [] as Timed[], read: [] as Timed[] };
  for (let round = 0; round < ROUNDS; round++) {
    times.read.push(await time(read));
    // Runs outside both measurements, and its result isn't used.
    await getWikiStatus(true);
    times.build.push(await time(build));
  }
  const middle = (of: Timed[], what: keyof Timed) => median(of.map((one) => one[what]));
  print({
    name: 'Wiki with nothing new',
    means: 'Until it is clear that none of 10,000 notes has changed',
    value: middle(times.build, 'ms'),
    unit: 'ms',
    beside: { what: 'bare reading of the same notes', value: middle(times.read, 'ms') },
    atMostTimes: 1.5,
  });
  print({
    name: '  Orvo stands still',
    means: 'The longest time in which it does nothing else meanwhile',
    value: middle(times.build, 'stretch'),
    unit: 'ms',
    atMost: 50,
  });
  disposeCodexServer();
  library.remove();
  await codex.remove();
};

/**
 * Starts one build and resolves when it reports a state other than running. It accepts only a
 * build that skipped all 10,000 notes: with 9,999 skipped, some work was done and the time would
 * mean something else, so it throws.
 */
async function build(): Promise<void> {
  const ended = new EventTarget();
  const stop = wikiBuilds.on('progress', ({ progress }) => {
    if (progress.state === 'running') return;
    if (progress.skipped !== NOTES) throw new Error(`The build has ended as ${JSON.stringify(progress)}`);
    ended.dispatchEvent(new Event('end'));
  });
  // Listens before the build starts, since an end reported before `startWikiBuild` resolves would
  // otherwise be missed and the wait would never finish.
  const end = once(ended, 'end');
  await startWikiBuild({ modelId: 'gpt-large', effort: null, fastMode: false });
  await end;
  stop();
}

function fill({ database }: TestLibrary): void {
  const addNote = database.prepare(
    "INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, 'Lecture', '2026-01-01')",
  );
  const add = database.prepare(
    "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, 'transcript', 'T', ?)",
  );
  // 46,000 / 5 gives 9200 repeats of a five-character word. Over 10,000 notes that makes about 460
  // MB of text.
  const entry = { relativeStart: 0, segments: [{ text: 'word '.repeat(LETTERS / 5), start: 0, end: 1000 }] };
  const text = JSON.stringify([entry]);
  database.exec('BEGIN');
  for (let note = 0; note < NOTES; note++) {
    const id = createUuidV7();
    addNote.run(id);
    add.run(createUuidV7(), id, text);
  }
  database.exec('COMMIT');
}

/** As a first build leaves it: writing ten thousand notes into pages would take hours. */
async function takeIn(): Promise<void> {
  const sources = await NoteSources.open();
  const ingested: IngestedNotes = {};
  // The queue is read from the stored notes, so `fill` must have run. An id without a readable
  // note is left out of the record.
  for (const id of await readQueue()) {
    const note = await sources.read(id);
    if (note) ingested[id] = note.hashes;
  }
  writeIngestedNotes(null, ingested);
}

interface Timed {
  ms: number;
  /** The longest time for which nobody else got a turn. */
  stretch: number;
}

async function time(work: () => Promise<unknown>): Promise<Timed> {
  let last = performance.now();
  let stretch = 0;
  // Called about once a millisecond while the event loop is free. Looks at 1, 2 and 45 ms give a
  // stretch of 43, because the timer couldn't fire in between. Promises that resolve without
  // returning to the event loop count as one stretch too.
  const look = () => {
    const now = performance.now();
    stretch = Math.max(stretch, now - last);
    last = now;
  };
  const timer = setInterval(look, 1);
  const start = performance.now();
  await work();
  // A last look by hand, for a stretch that lasts right up to the end of the work and that the
  // timer hasn't seen.
  look();
  clearInterval(timer);
  return { ms: performance.now() - start, stretch };
}
