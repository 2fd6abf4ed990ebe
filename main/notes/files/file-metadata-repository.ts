import { type BigIntStats, existsSync, statSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { activeRowSql } from '#main/database/access-filters.ts';
import { getStoragePath } from '#main/database/paths.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readAll, readFirst, sql, valuesSql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { hashFile } from '#main/foundation/files/hash-file.ts';

/** A file on this device, found again by its inode after it was renamed or moved. */
export interface FileMetadata {
  /** Text: inode numbers may pass 2^53. */
  readonly inode: string;
  readonly file_path: string;
  readonly file_name: string;
  readonly file_size: number;
  readonly mime_type: string | null;
  /** Null for files of 100 MiB and more. */
  readonly hash_sha256: string | null;
  readonly created_at: string | null;
  readonly last_verified: string | null;
}

/** What a file is on disk; read before any transaction, since hashing takes a while. */
export type FileFacts = Omit<FileMetadata, 'created_at' | 'last_verified'>;

/** Larger files are known by their size alone. */
export const HASHABLE_BYTES = 100 * 1024 * 1024;
/** Where a file that left its place is looked for. */
const SEARCHED_KINDS = ['files', 'slides', 'recordings'];

/** Neither a living component nor a living reference uses the file. */
const isUnusedSql = () => sql`inode NOT IN (
    SELECT file_inode FROM note_components WHERE file_inode IS NOT NULL AND ${activeRowSql()}
  ) AND inode NOT IN (
    SELECT link.file_inode FROM file_ref_local_files AS link JOIN file_refs AS ref ON ref.id = link.file_ref_id
    WHERE link.file_inode IS NOT NULL AND ${activeRowSql('ref')}
  )`;

const COLUMNS = rawSql(
  'CAST(inode AS TEXT) AS inode, file_path, file_name, file_size, mime_type, hash_sha256, created_at, last_verified',
);

/** SQLite's integers are signed, inodes aren't: the highest ones become negative, and stay distinct. */
export function inodeOf(stats: BigIntStats): string {
  return BigInt.asIntN(64, stats.ino).toString();
}

export async function hashSmallFile(filePath: string, size: bigint): Promise<string | null> {
  return size < HASHABLE_BYTES ? hashFile(filePath) : null;
}

export async function readFileFacts(filePath: string, mimeType?: string | null): Promise<FileFacts> {
  const stats = await stat(filePath, { bigint: true });
  if (!stats.isFile()) throw new Error(`Not a file: ${filePath}`);
  return {
    inode: inodeOf(stats),
    file_path: filePath,
    file_name: basename(filePath),
    file_size: Number(stats.size),
    mime_type: mimeType ?? null,
    hash_sha256: await hashSmallFile(filePath, stats.size),
  };
}

export class FileMetadataRepository {
  readonly store: DataStore;

  constructor(store: DataStore = getDataStore()) {
    this.store = store;
  }

  /** Null when the file can't be registered; the reason is logged. */
  async registerFile(filePath: string, mimeType?: string | null): Promise<FileMetadata | null> {
    try {
      const facts = await readFileFacts(filePath, mimeType);
      await this.releasePath(facts);
      return await this.saveFile(facts);
    } catch (error) {
      console.error('Failed to register file:', error);
      return null;
    }
  }

  /** Another file may have been recorded at this path and moved since: its record follows it. */
  async releasePath({ file_path, inode }: FileFacts): Promise<void> {
    const holder = await this.getFileByPath(file_path);
    if (holder && holder.inode !== inode) await this.verifyAndUpdateFile(holder.inode);
  }

  /**
   * File systems give the number of a deleted file to a new one: who still names that one has lost it. In a copied library
   * every file has another number, and whose file is where it was keeps it, under a number that no file has.
   */
  async #releaseInode(facts: FileFacts): Promise<void> {
    const holder = await this.getFileByInode(facts.inode);
    if (!holder || isRecordOf(holder, facts)) return;
    if (!existsSync(holder.file_path)) {
      await this.deleteFile(holder.inode);
      return;
    }
    const free = await readFirst<{ inode: string }>(
      this.store,
      sql`SELECT CAST(min(0, min(inode)) - 1 AS TEXT) AS inode FROM file_metadata`,
    );
    if (free) await this.replaceFile(holder.inode, { ...holder, inode: free.inode });
  }

  /** Fails when the path still belongs to another file that notes use. */
  saveFile(facts: FileFacts): Promise<FileMetadata> {
    return this.store.writeTransaction(async (transaction) => {
      await new FileMetadataRepository(transaction).#releaseInode(facts);
      await write(
        transaction,
        sql`DELETE FROM file_metadata WHERE file_path = ${facts.file_path} AND inode <> ${facts.inode}
          AND NOT EXISTS (SELECT 1 FROM note_components WHERE file_inode = file_metadata.inode AND ${activeRowSql()})`,
      );
      await write(
        transaction,
        sql`INSERT INTO file_metadata
            (inode, file_path, file_name, file_size, mime_type, hash_sha256, last_verified)
          VALUES (${facts.inode}, ${facts.file_path}, ${facts.file_name}, ${facts.file_size}, ${facts.mime_type},
            ${facts.hash_sha256}, CURRENT_TIMESTAMP)
          ON CONFLICT (inode) DO UPDATE SET file_path = excluded.file_path, file_name = excluded.file_name,
            file_size = excluded.file_size, mime_type = excluded.mime_type, hash_sha256 = excluded.hash_sha256,
            last_verified = excluded.last_verified`,
      );
      const saved = await readFile(transaction, facts.inode);
      if (!saved) throw new Error(`File metadata ${facts.inode} was not stored`);
      return saved;
    });
  }

  /**
   * The file that replaces another one: whatever used the old file uses this one from now on. The old file itself
   * stays for the caller to remove.
   */
  replaceFile(oldInode: string, facts: FileFacts): Promise<FileMetadata> {
    return this.store.writeTransaction(async (transaction) => {
      await clearPath(transaction, facts.file_path, facts.inode);
      const saved = await this.saveFile(facts);
      for (const table of ['note_components', 'file_ref_local_files']) {
        await write(
          transaction,
          sql`UPDATE ${rawSql(table)} SET file_inode = ${facts.inode} WHERE file_inode = ${oldInode}`,
        );
      }
      await write(transaction, sql`DELETE FROM file_metadata WHERE inode = ${oldInode}`);
      return saved;
    });
  }

  getFileByInode(inode: string): Promise<FileMetadata | null> {
    return readFile(this.store, inode);
  }

  getFileByPath(path: string): Promise<FileMetadata | null> {
    return readFirst(this.store, sql`SELECT ${COLUMNS} FROM file_metadata WHERE file_path = ${path}`);
  }

  /** Looks for the file and records where it is now; false when it is gone. */
  async verifyAndUpdateFile(inode: string): Promise<boolean> {
    try {
      const known = await this.getFileByInode(inode);
      if (!known) return false;
      const found = await this.findFileByInode(inode);
      if (!found && (await this.#takeCopyInPlace(known))) return true;
      if (!found) {
        console.warn(`File with inode ${inode} not found in storage`);
        return false;
      }
      const size = Number(found.stats.size);
      if (found.path !== known.file_path) {
        console.log(`File path changed: ${known.file_path} → ${found.path}`);
      }
      if (size !== known.file_size) console.log(`File size changed: ${known.file_size} → ${size}`);
      await this.store.writeTransaction(async (transaction) => {
        await clearPath(transaction, found.path, inode);
        await write(
          transaction,
          sql`UPDATE file_metadata SET file_path = ${found.path}, file_name = ${basename(found.path)},
            file_size = ${size}, last_verified = CURRENT_TIMESTAMP WHERE inode = ${inode}`,
        );
      });
      return true;
    } catch (error) {
      console.error('File verification failed:', error);
      return false;
    }
  }

  /** A library that came back from a backup, or to another disk, has the same files under new inodes. */
  async #takeCopyInPlace({
    inode,
    file_path,
    file_size,
    hash_sha256,
    mime_type,
  }: FileMetadata): Promise<boolean> {
    const stats = await stat(file_path).catch(() => null);
    if (stats?.size !== file_size) return false;
    const facts = await readFileFacts(file_path, mime_type);
    if (facts.hash_sha256 !== hash_sha256) return false;
    await this.replaceFile(inode, facts);
    return true;
  }

  async findFileByInode(inode: string): Promise<{ path: string; stats: BigIntStats } | null> {
    const known = await this.getFileByInode(inode);
    if (!known) return null;
    const inPlace = await statWithInode(known.file_path, inode);
    if (inPlace) return { path: known.file_path, stats: inPlace };

    for (const folder of SEARCHED_KINDS.map(getStoragePath)) {
      for (const name of await readdir(folder).catch(() => [])) {
        const path = join(folder, name);
        const stats = await statWithInode(path, inode);
        // A new file may have got the number of one that was deleted.
        if (stats && (await hasSameBytes(path, stats, known))) return { path, stats };
      }
    }
    return null;
  }

  /** Removes rows only, all of them or some; files stay on disk. */
  async cleanupOrphanedFiles(inodes?: readonly string[]): Promise<number> {
    const among = inodes ? sql`inode IN ${valuesSql(inodes)} AND` : sql``;
    const { rowsAffected } = await write(
      this.store,
      sql`DELETE FROM file_metadata WHERE ${among} ${isUnusedSql()}`,
    );
    return rowsAffected;
  }

  getUnusedFiles(): Promise<FileMetadata[]> {
    return readAll(this.store, sql`SELECT ${COLUMNS} FROM file_metadata WHERE ${isUnusedSql()}`);
  }

  /** Files of the same content, one entry for each content. */
  async findDuplicateFiles(): Promise<{ hash_sha256: string; files: FileMetadata[] }[]> {
    const files = await readAll<FileMetadata>(
      this.store,
      sql`SELECT ${COLUMNS} FROM file_metadata
        WHERE hash_sha256 IN (SELECT hash_sha256 FROM file_metadata GROUP BY hash_sha256 HAVING count(*) > 1)
        ORDER BY hash_sha256, file_name`,
    );
    const byHash = Map.groupBy(files, (file) => file.hash_sha256 as string);
    return [...byHash].map(([hash_sha256, same]) => ({ hash_sha256, files: same }));
  }

  getAllFiles(): Promise<FileMetadata[]> {
    return readAll(this.store, sql`SELECT ${COLUMNS} FROM file_metadata ORDER BY file_name`);
  }

  async deleteFile(inode: string): Promise<boolean> {
    const { rowsAffected } = await write(this.store, sql`DELETE FROM file_metadata WHERE inode = ${inode}`);
    return rowsAffected > 0;
  }

  async updateFilePath(inode: string, newPath: string): Promise<boolean> {
    try {
      if (inodeOf(await stat(newPath, { bigint: true })) !== inode) {
        console.error('Inode mismatch when updating file path');
        return false;
      }
      const { rowsAffected } = await write(
        this.store,
        sql`UPDATE file_metadata SET file_path = ${newPath}, file_name = ${basename(newPath)},
          last_verified = CURRENT_TIMESTAMP WHERE inode = ${inode}`,
      );
      return rowsAffected > 0;
    } catch (error) {
      console.error('Failed to update file path:', error);
      return false;
    }
  }
}

function readFile(store: DataStore, inode: string): Promise<FileMetadata | null> {
  return readFirst(store, sql`SELECT ${COLUMNS} FROM file_metadata WHERE inode = ${inode}`);
}

/** Whether the record is of this very file, which may have been moved, or have a second name. */
function isRecordOf(record: FileMetadata, facts: FileFacts): boolean {
  if (record.file_path === facts.file_path) return true;
  const there = statSync(record.file_path, { bigint: true, throwIfNoEntry: false });
  if (there) return inodeOf(there) === facts.inode;
  return record.file_size === facts.file_size && record.hash_sha256 === facts.hash_sha256;
}

async function hasSameBytes(path: string, { size }: BigIntStats, known: FileMetadata): Promise<boolean> {
  return Number(size) === known.file_size && (await hashSmallFile(path, size)) === known.hash_sha256;
}

/** A file that had this name has left it: its record must not stand in the way of the one that has it now. */
export async function clearPath(transaction: DataStore, path: string, inode: string): Promise<void> {
  await write(
    transaction,
    sql`UPDATE file_metadata SET file_path = file_path || ' (' || inode || ')'
      WHERE file_path = ${path} AND inode <> ${inode}`,
  );
}

async function statWithInode(path: string, inode: string): Promise<BigIntStats | null> {
  const stats = await stat(path, { bigint: true }).catch(() => null);
  return stats && inodeOf(stats) === inode ? stats : null;
}
