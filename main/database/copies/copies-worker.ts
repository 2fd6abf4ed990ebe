import { renameSync } from 'node:fs';
import { backup, DatabaseSync } from 'node:sqlite';
import { parentPort, workerData } from 'node:worker_threads';
import { flushFile } from '#main/foundation/files/replace-file.ts';
import { removeDatabaseFiles } from '../start/backups.ts';
import { isDamage } from './damage.ts';

/** Reads a whole database, beside the thread that works with it, and copies it when a place is named. */
export interface CopiesJob {
  readonly database: string;
  readonly copy?: string;
}

export interface CopiesResult {
  readonly damage: string | null;
}

/** All at once: the copy would begin anew with each write that comes between two steps. */
const ALL_PAGES = 2 ** 31 - 1;

async function work({ database, copy }: CopiesJob): Promise<CopiesResult> {
  if (!copy) return { damage: check(database) };
  // A copy under its own name is whole and checked.
  const unfinished = `${copy}.partial`;
  try {
    const source = new DatabaseSync(database, { readOnly: true });
    try {
      await backup(source, unfinished, { rate: ALL_PAGES });
    } finally {
      source.close();
    }
    const damage = check(unfinished);
    if (!damage) {
      flushFile(unfinished);
      renameSync(unfinished, copy);
    }
    return { damage };
  } finally {
    removeDatabaseFiles(unfinished);
  }
}

function check(path: string): string | null {
  try {
    const database = new DatabaseSync(path, { readOnly: true });
    try {
      const answer = String(database.prepare('PRAGMA quick_check(1)').get()?.quick_check);
      return answer === 'ok' ? null : answer;
    } finally {
      database.close();
    }
  } catch (error) {
    if (isDamage(error)) return (error as Error).message;
    throw error;
  }
}

parentPort?.postMessage(await work(workerData as CopiesJob));
