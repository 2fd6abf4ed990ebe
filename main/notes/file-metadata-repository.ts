import type { Stats } from 'node:fs';
import type { DataStore } from '#main/database/data-store.ts';
import { getDataStore } from '#main/database/swappable-data-store.ts';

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

export class FileMetadataRepository {
  readonly store: DataStore;

  constructor(store: DataStore = getDataStore()) {
    this.store = store;
  }

  /** Null when the file can't be registered; the reason is logged. */
  async registerFile(_filePath: string, _mimeType?: string): Promise<FileMetadata | null> {
    throw new Error('not written yet');
  }

  async getFileByInode(_inode: string): Promise<FileMetadata | null> {
    throw new Error('not written yet');
  }

  async getFileByPath(_path: string): Promise<FileMetadata | null> {
    throw new Error('not written yet');
  }

  async verifyAndUpdateFile(_inode: string): Promise<boolean> {
    throw new Error('not written yet');
  }

  async findFileByInode(_inode: string): Promise<{ path: string; stats: Stats } | null> {
    throw new Error('not written yet');
  }

  /** Removes rows only; files stay on disk. */
  async cleanupOrphanedFiles(): Promise<number> {
    throw new Error('not written yet');
  }

  async findDuplicateFiles(): Promise<{ hash_sha256: string; files: FileMetadata[] }[]> {
    throw new Error('not written yet');
  }

  async getAllFiles(): Promise<FileMetadata[]> {
    throw new Error('not written yet');
  }

  async deleteFile(_inode: string): Promise<boolean> {
    throw new Error('not written yet');
  }

  async updateFilePath(_inode: string, _newPath: string): Promise<boolean> {
    throw new Error('not written yet');
  }
}
