import { copyFileSync, existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { backup, DatabaseSync } from 'node:sqlite';
import { flushFile, flushFolder } from '#main/foundation/files/replace-file.ts';
import type { DatabasePaths } from '../paths.ts';

/** Copies made before a migration; older ones are deleted. */
export const MAX_DATABASE_BACKUPS = 3;

/** Nothing else uses the database meanwhile, so small steps would only cost time. */
const PAGES_AT_ONCE = 10_000;

const BACKUP_PREFIX = 'lecture_notes.pre-migration.';

/** The copy that a migration can be undone with. */
export async function createPreMigrationBackup(
  database: DatabaseSync,
  paths: DatabasePaths,
  versions: { from: number; to: number },
): Promise<string> {
  const path = join(paths.backupDir, `${BACKUP_PREFIX}v${versions.from}-to-v${versions.to}.${fileTime()}.db`);
  console.log(`[Database] Creating pre-migration backup at ${path}`);
  const startedAt = performance.now();

  // A copy cut short must not look like one that can be restored, nor push a whole one out.
  const unfinished = `${path}.partial`;
  try {
    await backup(database, unfinished, { rate: PAGES_AT_ONCE });
    flushFile(unfinished);
    renameSync(unfinished, path);
  } finally {
    removeDatabaseFiles(unfinished);
  }
  console.log(`[Database] Backup completed in ${Math.round(performance.now() - startedAt)}ms`);
  return path;
}

/**
 * Makes room once the migrations are over. Where they go on from an earlier try, which a full disk or a crash has ended, the
 * copy from before that try is the one to keep: a copy for each try would push out all older ones.
 */
export function settleBackups(
  { backupDir }: Pick<DatabasePaths, 'backupDir'>,
  path: string,
  { from, to }: { from: number; to: number },
): void {
  const isEarlierTry = (name: string) => {
    const versions = /\.v(\d+)-to-v(\d+)\..*\.db$/.exec(name)?.slice(1).map(Number);
    return from < to && versions !== undefined && versions[1] === to && (versions[0] as number) < from;
  };
  const earlier = readdirSync(backupDir).filter(isEarlierTry).sort().at(-1);
  if (earlier) removeDatabaseFiles(path);
  pruneDatabaseBackups(backupDir, earlier ? join(backupDir, earlier) : path);
}

/** Keeps the newest copies of a kind, `protectedBackup` always among them. */
export function pruneDatabaseBackups(
  backupDir: string,
  protectedBackup: string | null,
  prefix = BACKUP_PREFIX,
): void {
  try {
    const names = readdirSync(backupDir).filter((name) => name.startsWith(prefix));
    for (const name of names) if (name.endsWith('.partial')) removeDatabaseFiles(join(backupDir, name));

    const others = names
      .filter((name) => name.endsWith('.db'))
      .map((name) => join(backupDir, name))
      .filter((path) => path !== protectedBackup)
      .map((path) => ({ path, modifiedAt: statSync(path).mtimeMs }))
      .sort((a, b) => b.modifiedAt - a.modifiedAt);
    const kept = protectedBackup ? MAX_DATABASE_BACKUPS - 1 : MAX_DATABASE_BACKUPS;
    for (const { path } of others.slice(kept)) removeDatabaseFiles(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return;
    console.warn('[Database] Failed to prune old backups:', error);
  }
}

/**
 * Puts a copy in place of the database, which must be closed. The old database stays until a checked copy stands
 * beside it; from then on even a crash ends with the copy in place (`finishRestore`).
 */
export function restoreDatabase(dbPath: string, backupPath: string): void {
  prepareCopy(dbPath, backupPath, checkedCopy(dbPath));
  finishRestore(dbPath);
}

/** Has the next start put a copy in place of a damaged database, which is kept: what was written last is only there. */
export function prepareRescue(dbPath: string, backupPath: string): void {
  prepareCopy(dbPath, backupPath, rescueCopy(dbPath));
}

function prepareCopy(dbPath: string, backupPath: string, readyCopy: string): void {
  const copy = unfinishedCopy(dbPath);
  try {
    removeDatabaseFiles(copy);
    copyFileSync(backupPath, copy);
    checkIntegrity(copy);
    flushFile(copy);
    renameSync(copy, readyCopy);
    flushFolder(dirname(dbPath));
  } finally {
    removeDatabaseFiles(copy);
  }
}

/** Ends a restore that was prepared, or cut short after its copy had been checked; an unchecked copy goes. */
export function finishRestore(dbPath: string): void {
  if (existsSync(unfinishedCopy(dbPath))) removeDatabaseFiles(unfinishedCopy(dbPath));
  if (existsSync(rescueCopy(dbPath))) {
    putAside(dbPath);
    renameSync(rescueCopy(dbPath), checkedCopy(dbPath));
  }
  const copy = checkedCopy(dbPath);
  if (!existsSync(copy)) return;
  // Left beside the new file, the old write-ahead log would be played into it.
  removeCompanions(dbPath);
  renameSync(copy, dbPath);
  flushFolder(dirname(dbPath));
}

function putAside(dbPath: string): void {
  const kept = dbPath.replace(/\.db$/, `.damaged-${fileTime()}.db`);
  for (const suffix of ['', '-wal']) {
    if (existsSync(dbPath + suffix)) renameSync(dbPath + suffix, kept + suffix);
  }
  console.log(`[Database] The damaged notes are kept as ${kept}`);
}

export const unfinishedCopy = (dbPath: string) => `${dbPath}.restoring`;
export const checkedCopy = (dbPath: string) => `${dbPath}.restored`;
const rescueCopy = (dbPath: string) => `${dbPath}.rescue`;

/** The time as part of a file name. */
export function fileTime(): string {
  return new Date().toISOString().replace(/[:.]/g, '-');
}

function checkIntegrity(path: string): void {
  const database = new DatabaseSync(path);
  try {
    const answer = database.prepare('PRAGMA integrity_check').get()?.integrity_check;
    if (answer !== 'ok') throw new Error(`Restored database integrity check failed: ${answer}`);
  } finally {
    database.close();
  }
}

export function removeDatabaseFiles(path: string): void {
  removeCompanions(path);
  rmSync(path, { force: true });
}

/** The write-ahead log and what else lies beside a database while it is open. */
export function removeCompanions(path: string): void {
  for (const suffix of ['-wal', '-shm', '-journal']) rmSync(path + suffix, { force: true });
}
