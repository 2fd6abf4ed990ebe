import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { askThread } from '#main/foundation/process/ask-thread.ts';
import type { NotesPlace } from '../paths.ts';
import { fileTime, pruneDatabaseBackups } from '../start/backups.ts';
import type { CopiesJob, CopiesResult } from './copies-worker.ts';

/** Copies of the notes that are made now and then, for the day on which the database is damaged or gone. */

const COPY_PREFIX = 'lecture_notes.copy.';
/** Days are enough: whatever is deleted by hand lies in the trash. */
const COPY_INTERVAL_MS = 24 * 60 * 60 * 1000;
/** Whoever has written nothing for so long is reading, or away. */
const IDLE_MS = 60 * 1000;
/** A copy must never be what fills the disk. */
const ROOM_LEFT_FACTOR = 5;

export interface NotesCopy {
  readonly path: string;
  readonly madeAt: Date;
}

/** Newest first, those made before a migration included. */
export function listNotesCopies(backupDir: string): NotesCopy[] {
  if (!existsSync(backupDir)) return [];
  return readdirSync(backupDir)
    .filter((name) => name.startsWith('lecture_notes.') && name.endsWith('.db'))
    .map((name) => join(backupDir, name))
    .map((path) => ({ path, madeAt: statSync(path).mtime }))
    .sort((a, b) => b.madeAt.getTime() - a.madeAt.getTime());
}

/** What is wrong with the database, or null. Looks at it from a thread of its own, while it is in use. */
export async function findDamage({ dbPath }: Pick<NotesPlace, 'dbPath'>): Promise<string | null> {
  return (await run({ database: dbPath })).damage;
}

/** 'later' while somebody writes, 'none' when no copy is due. */
export async function copyNotesWhenDue(paths: NotesPlace): Promise<'copied' | 'later' | 'none' | 'damaged'> {
  const newest = listNotesCopies(paths.backupDir).find(({ path }) => path.includes(COPY_PREFIX));
  const now = Date.now();
  const lastWrite = paths.lastWriteAt?.() ?? lastChangeOf(paths);
  if (newest) {
    const copied = newest.madeAt.getTime();
    // A copy from the future was made while the clock was wrong.
    if (Math.abs(now - copied) < COPY_INTERVAL_MS || (copied <= now && lastWrite < copied)) return 'none';
  }
  if (Math.abs(now - lastWrite) < IDLE_MS) return 'later';
  const { bavail, bsize } = await statfs(paths.backupDir);
  if (bavail * bsize < statSync(paths.dbPath).size * ROOM_LEFT_FACTOR) return 'none';

  const copy = join(paths.backupDir, `${COPY_PREFIX}${fileTime()}.db`);
  const started = performance.now();
  const { damage } = await run({ database: paths.dbPath, copy });
  if (damage) {
    console.error('[Database] The notes are damaged:', damage);
    return 'damaged';
  }
  console.log(`[Database] Notes copied in ${Math.round(performance.now() - started)}ms`);
  pruneDatabaseBackups(paths.backupDir, copy, COPY_PREFIX);
  return 'copied';
}

/** A checked copy to fall back to, unless there is one of this kind that holds all. Nobody may write meanwhile. */
export async function copyNotesFirst(paths: NotesPlace, kind: string): Promise<void> {
  const prefix = `lecture_notes.${kind}.`;
  const lastWrite = lastChangeOf(paths);
  const newest = listNotesCopies(paths.backupDir).find(({ path }) => path.includes(prefix));
  if (newest && newest.madeAt.getTime() > lastWrite) return;
  mkdirSync(paths.backupDir, { recursive: true });
  const { bavail, bsize } = await statfs(paths.backupDir);
  const needed = statSync(paths.dbPath).size * ROOM_LEFT_FACTOR;
  if (bavail * bsize < needed) throw new Error('There is no room for a copy of the notes');
  const copy = join(paths.backupDir, `${prefix}${fileTime()}.db`);
  await copyDatabase(paths.dbPath, copy);
  pruneDatabaseBackups(paths.backupDir, copy, prefix);
}

/** Copies a whole database, in use or not, from a thread of its own. The copy is checked before it gets its name. */
export async function copyDatabase(database: string, copy: string): Promise<void> {
  const { damage } = await run({ database, copy });
  if (damage) throw new Error(`The notes are damaged: ${damage}`);
}

/** Of the files. What syncs changes them several times a minute, though nobody writes. */
export function lastChangeOf({ dbPath }: Pick<NotesPlace, 'dbPath'>): number {
  return Math.max(...[dbPath, `${dbPath}-wal`].map(changedAt));
}

/** An empty log of writes tells only when the notes were opened. */
function changedAt(path: string): number {
  const file = statSync(path, { throwIfNoEntry: false });
  return file?.size ? file.mtimeMs : 0;
}

function run(job: CopiesJob): Promise<CopiesResult> {
  return askThread(new URL('./copies-worker.ts', import.meta.url), job);
}
