import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { pipeline } from 'node:stream/promises';
import { copyDatabase } from '#main/database/copies/copies.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';

/** Survives a power cut: the old text or the new one. */
export function writeJsonFileAtomically(path: string, value: unknown): void {
  replaceFile(path, `${JSON.stringify(value, null, 2)}\n`);
}

export async function sha256File(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

export function verifySqliteBackup(path: string): void {
  using database = new DatabaseSync(path, { readOnly: true });
  const result = database.prepare('PRAGMA integrity_check').get()?.integrity_check;
  if (result !== 'ok') throw new Error(`Desktop sync recovery backup failed integrity check: ${result}`);
}

/** A database of its own, without the log beside it. The source stays as it is. */
export async function backupAndVerifySqlite(source: string, target: string): Promise<void> {
  await copyDatabase(source, target);
  verifySqliteBackup(target);
}
