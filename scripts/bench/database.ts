/*
 * Fills a database in a temporary folder once, then times two ways of reaching its first note:
 * through SQLite alone and through the program's own start. The two alternate within each round on
 * the same file, so a slow spell of the machine touches both. Each side closes its connection
 * before the other opens one, outside the measured time.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { databasePathsIn } from '#main/database/paths.ts';
import { initializeDatabase } from '#main/database/start/start.ts';
import { closeDatabase } from '#main/database/store/connection.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES = 10_000;
const COMPONENTS_OF_A_NOTE = 5;
const ROUNDS = 101;

/** Opening the notes of a heavy user, beside what SQLite alone takes for the same file: at most twice as long. */
export const measure: Benchmark = async ({ print }) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvo-bench-'));
  const { log } = console;
  // The start of the database runs here over and over, and whatever it logs would mix with the
  // results. The old function comes back in the end, even after an error.
  console.log = () => {};
  try {
    locateUserData(() => folder);
    fill(await initializeDatabase({ appVersion: 'bench' }));
    // Without this the first round would meet a connection that is still open from the filling.
    closeDatabase();

    const { dbPath } = databasePathsIn(folder);
    const bare: number[] = [];
    const ours: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      let startedAt = performance.now();
      const database = new DatabaseSync(dbPath);
      readFirstNote(database);
      bare.push(performance.now() - startedAt);
      database.close();

      startedAt = performance.now();
      readFirstNote(await initializeDatabase({ appVersion: 'bench' }));
      ours.push(performance.now() - startedAt);
      closeDatabase();
    }
    print({
      name: 'Opening the notes',
      means: `Until the file of ${NOTES} notes can be read, a part of every start`,
      value: median(ours),
      unit: 'ms',
      beside: { what: 'the bare database', value: median(bare) },
      atMostTimes: 2,
    });
  } finally {
    console.log = log;
    closeDatabase();
    rmSync(folder, { recursive: true, force: true });
  }
};

function fill(database: DatabaseSync): void {
  // One transaction holds all 10,000 notes and 50,000 components. Otherwise each insert would be a
  // commit of its own, which takes far longer.
  database.exec('BEGIN');
  const addNote = database.prepare(
    "INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, ?, '2026-01-01')",
  );
  const addComponent = database.prepare(
    "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, 'memo', 'Memo', ?)",
  );
  for (let note = 0; note < NOTES; note++) {
    addNote.run(`note-${note}`, `Lecture ${note}`);
    for (let part = 0; part < COMPONENTS_OF_A_NOTE; part++) {
      addComponent.run(`component-${note}-${part}`, `note-${note}`, 'What was said. '.repeat(30));
    }
  }
  database.exec('COMMIT');
}

/**
 * SQLite reads a file only when a statement needs it, so opening alone would measure too little.
 * The error keeps an empty table from passing as a fast start.
 */
function readFirstNote(database: DatabaseSync): void {
  if (!database.prepare('SELECT id FROM lecture_notes LIMIT 1').get())
    throw new Error('The notes are missing');
}
