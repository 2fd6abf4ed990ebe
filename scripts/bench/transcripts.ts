/*
 * Times how long it takes to store one more segment at the end of a transcript of 10,000, once
 * among 1000 notes and once among 10,000. It works on the database in this process, without a
 * window, in a temporary folder that is made anew for each size. The same number of plain updates
 * of an equally long text serves as the comparison. Before a result is printed, the transcript is
 * read back to make sure that the appended lines are really there.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { initializeDatabase } from '#main/database/start/start.ts';
import { closeDatabase } from '#main/database/store/connection.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { chunkSegmentsIntoEntries } from '#main/notes/transcripts/transcript-entries.ts';
import { appendEntries, getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { type Benchmark, median } from './benchmark.ts';

const SEGMENTS = 10_000;
/**
 * 10,000 segments of 1080 ms are 10,800,000 ms, which is three hours.
 */
const SEGMENT_MS = 1080;
const COMPONENTS_OF_A_NOTE = 5;
/**
 * An odd number, so the median is a time that was really measured.
 */
const ROUNDS = 41;

const segment = (index: number) => ({
  start: index * SEGMENT_MS,
  end: (index + 1) * SEGMENT_MS,
  text: `Sentence ${index} of a long lecture, 오늘도 계속됩니다.`,
});

/** A live recording adds a line to a three-hour transcript, in a small library and in a large one. */
export const measure: Benchmark = async ({ print }) => {
  for (const notes of [1000, 10_000]) {
    const folder = mkdtempSync(join(tmpdir(), 'orvo-bench-'));
    // Kept so that the finally block can bring the output back, also after a failure.
    const { log } = console;
    console.log = () => {};
    try {
      // Has to come before the database is opened, so that it lies in the temporary folder.
      locateUserData(() => folder);
      const database = await initializeDatabase({ appVersion: 'bench' });
      fill(database, notes);
      // Round 0 adds segment 10,000, which starts where the stored transcript ends, and each
      // further round adds the one after it.
      const ours = await medianTime((round) =>
        appendEntries('note-0', chunkSegmentsIntoEntries([segment(SEGMENTS + round)])),
      );
      // Writes to the second long transcript, so the lines appended to note-0 are left alone for
      // the check below.
      const write = database.prepare("UPDATE note_components SET content_text = ? WHERE id = 'transcript-1'");
      // Each text is ready to be written, and a little longer than the one before.
      const bare = await medianTime((round) => write.run(longText + ' '.repeat(100 * round)));
      const stored = await getExistingEntries('note-0');
      // After 41 rounds the last segment is number 10,040, which starts at 10,843,200 ms.
      if (stored.at(-1)?.segments?.[0]?.start !== segment(SEGMENTS + ROUNDS - 1).start) {
        throw new Error('The transcript lost its last line');
      }
      print({
        name: 'A new line after three hours',
        means: `Until a line is safely stored at the end of a long transcript, among ${notes} notes`,
        value: ours,
        unit: 'ms',
        beside: { what: 'the bare database writes the same text', value: bare },
      });
    } finally {
      console.log = log;
      // The database is closed before its folder is removed.
      closeDatabase();
      rmSync(folder, { recursive: true, force: true });
    }
  }
};

async function medianTime(work: (round: number) => unknown): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const startedAt = performance.now();
    // Rounds run one after another. The await also takes a plain value, so the synchronous update
    // and the asynchronous append are timed in the same way.
    await work(round);
    times.push(performance.now() - startedAt);
  }
  return median(times);
}

/**
 * Built once when the module loads, so making the long text is not part of any measured time.
 */
const longText = JSON.stringify(
  chunkSegmentsIntoEntries(Array.from({ length: SEGMENTS }, (_, index) => segment(index))),
);
const shortText = JSON.stringify(chunkSegmentsIntoEntries([0, 1, 2].map(segment)));

function fill(database: DatabaseSync, notes: number): void {
  database.exec('BEGIN');
  const addFolder = database.prepare("INSERT INTO folders (id, name, path) VALUES (?, ?, '/')");
  // Twenty notes share a folder: 50 folders for 1000 notes and 500 for 10,000. The number of notes
  // has to be a multiple of 20, or the remainder below would not name an existing folder.
  const folders = notes / 20;
  for (let folder = 0; folder < folders; folder++) addFolder.run(`folder-${folder}`, `Course ${folder}`);
  const addNote = database.prepare(
    "INSERT INTO lecture_notes (id, folder_id, title, lecture_date) VALUES (?, ?, ?, '2026-01-01')",
  );
  const addComponent = database.prepare(
    'INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, ?, ?, ?)',
  );
  for (let note = 0; note < notes; note++) {
    addNote.run(`note-${note}`, `folder-${note % folders}`, `Lecture ${note}`);
    // Only the first two notes are long, one for the append and one for the plain update. The
    // others give the library its size.
    const spoken = note < 2 ? longText : shortText;
    addComponent.run(`transcript-${note}`, `note-${note}`, 'transcript', 'Transcript', spoken);
    // Starts at 1 because the transcript is the first of the five components, which leaves four
    // summaries.
    for (let part = 1; part < COMPONENTS_OF_A_NOTE; part++) {
      addComponent.run(
        `part-${note}-${part}`,
        `note-${note}`,
        'summary',
        'Summary',
        'What was said. '.repeat(30),
      );
    }
  }
  database.exec('COMMIT');
}
