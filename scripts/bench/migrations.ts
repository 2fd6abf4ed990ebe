/*
 * Measures how long initializeDatabase takes to bring an old, full database up to date, and how
 * much memory it needs. The file plays two roles: measure fills a database and starts this same
 * file as a child process, which runs migrate on the folder it is given, checks that nothing was
 * lost and writes the seconds to its output. Meanwhile the parent samples the child's memory. In a
 * process of its own, the migration's memory isn't mixed with what filling the database took.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { promisify } from 'node:util';
import { createTablesOfVersion } from '#main/database/migrations/fixtures/tables-of-version.ts';
import { databasePathsIn } from '#main/database/paths.ts';
import { initializeDatabase } from '#main/database/start/start.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import type { Benchmark } from './benchmark.ts';

const NOTES = 10_000;
/**
 * Five for each note, as fill writes them: three texts and two files. It has to change together
 * with NOTES and fill, or migrate reports a loss.
 */
const COMPONENTS = 50_000;

/** Years of notes, last opened with the very first version: one start brings them up to date. */
export const measure: Benchmark = async ({ print }) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvo-bench-'));
  try {
    const { dbDir, dbPath } = databasePathsIn(folder);
    mkdirSync(dbDir, { recursive: true });
    fill(dbPath);
    // The promise rejects when the child exits with an error, so a failed count in migrate also
    // ends the benchmark.
    const running = promisify(execFile)(process.execPath, [import.meta.filename, folder]);
    let peak = 0;
    const sampling = setInterval(() => {
      peak = Math.max(peak, memoryOf(running.child.pid));
    }, 20);
    // The timer is cleared even if the child fails; left running, it would keep this process
    // alive.
    const { stdout } = await running.finally(() => clearInterval(sampling));
    print({
      name: 'Notes of the first version',
      means: `${NOTES} notes from years ago are brought up to date, once, at the first start`,
      value: Number(stdout),
      unit: 's',
    });
    print({ name: '  memory', means: 'What that needs at most', value: peak, unit: 'MB' });
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
};

/** Without the parts of the database that are mapped, which the system takes back whenever it needs them. */
function memoryOf(pid: number | undefined): number {
  try {
    // The system gives this figure in kB: 204800 becomes 200 MB. A status without that line counts
    // as 0, and so does a system without /proc, where reading throws.
    const kilobytes = /RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1];
    return Number(kilobytes ?? 0) / 1024;
  } catch {
    return 0; // It has just ended.
  }
}

async function migrate(folder: string): Promise<void> {
  // The parent reads the whole output as one number, so a single logged line would turn the result
  // into NaN.
  console.log = () => {};
  // initializeDatabase is given no path, so the folder has to be set before it runs.
  locateUserData(() => folder);
  const startedAt = performance.now();
  const database = await initializeDatabase({ appVersion: 'bench' });
  const seconds = (performance.now() - startedAt) / 1000;

  // A component counts only if it still has a text or a reference to a file. Slides and recordings
  // were stored with an inode and no text, so they count only once the migration has given them a
  // file_ref_id.
  const kept = database
    .prepare(
      `SELECT (SELECT count(*) FROM lecture_notes) AS notes, count(*) AS components
       FROM note_components WHERE file_ref_id IS NOT NULL OR length(content_text) > 0`,
    )
    .get();
  if (kept?.notes !== NOTES || kept.components !== COMPONENTS)
    throw new Error(`Lost: ${JSON.stringify(kept)}`);
  process.stdout.write(`${seconds}`);
}

/** Each note has a memo, a summary, a transcript, slides and a recording: 200 MB in all. */
function fill(dbPath: string): void {
  const database = new DatabaseSync(dbPath);
  createTablesOfVersion(database, 0);
  // One transaction for about 80,000 rows; without it SQLite would commit each insert on its own,
  // which takes far longer.
  database.exec('BEGIN');
  database.exec("INSERT INTO folders (id, name, path) VALUES (1, 'Lectures', '/Lectures')");
  const addNote = database.prepare(
    "INSERT INTO lecture_notes (id, folder_id, title, lecture_date) VALUES (?, 1, ?, '2020-01-01')",
  );
  const addFile = database.prepare(
    'INSERT INTO file_metadata (inode, file_path, file_name, file_size) VALUES (?, ?, ?, 1)',
  );
  const addComponent = database.prepare(
    'INSERT INTO note_components (note_id, component_type, title, content_text, file_inode) VALUES (?, ?, ?, ?, ?)',
  );
  for (let note = 1; note <= NOTES; note++) {
    addNote.run(note, `Lecture ${note}`);
    const texts = { memo: memoOf(note), summary: summaryOf(note), transcript: transcriptOf(note) };
    for (const [type, text] of Object.entries(texts)) addComponent.run(note, type, type, text, null);
    for (const [index, type] of ['slides', 'recording'].entries()) {
      // Gives each file a number of its own: note 1 has 2 and 3, note 2 has 4 and 5.
      const inode = note * 2 + index;
      addFile.run(inode, `/${inode}`, `${inode}`);
      addComponent.run(note, type, type, null, inode);
    }
  }
  database.exec('COMMIT');
  database.close();
}

const WORDS =
  'heat flows from warm to cold bodies while the engine does work and entropy grows in the end'.split(' ');

/**
 * Picks words by arithmetic instead of chance, so each run fills the same database. The seed sets
 * the first word and the step: seed 1 starts at 7 and goes on by 2, so three words are those at 7,
 * 9 and 11, "while engine work". The remainder wraps around the 18 words.
 */
function sentence(seed: number, length: number): string {
  return Array.from(
    { length },
    (_, index) => WORDS[(seed * 7 + index * (1 + (seed % 5))) % WORDS.length],
  ).join(' ');
}

function memoOf(note: number): string {
  const points = [1, 2, 3].map((point) => `- ${sentence(note + point, 9)}`).join('\n');
  return `# ${sentence(note, 4)}\n\n${sentence(note, 30)} **${sentence(note, 3)}**.\n\n${points}\n\n${sentence(note, 25)}`;
}

function summaryOf(note: number): string {
  const points = Array.from(
    { length: 8 },
    (_, point) => `- **${sentence(point, 2)}**: ${sentence(note, 15)}`,
  );
  return `## Overview\n\n${sentence(note, 40)}\n\n## Details\n\n${points.join('\n')}\n\n1. ${sentence(note, 9)}\n2. ${sentence(note, 8)}`;
}

/** Ten minutes of speech. */
function transcriptOf(note: number): string {
  // Starts lie 4 seconds apart and each segment ends 100 ms before the next begins; 150 of them
  // make 600 seconds.
  const segments = Array.from({ length: 150 }, (_, index) => ({
    start: index * 4000,
    end: index * 4000 + 3900,
    text: sentence(note + index, 12),
    speaker: 'SPEAKER_00',
  }));
  return JSON.stringify([{ id: '1', segments }]);
}

// Runs only when this file is started directly, as measure does; importing it for the benchmark
// migrates nothing.
if (import.meta.main) await migrate(process.argv[2] ?? '');
