import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { databasePathsIn, ensureApplicationDataDirectories } from '#main/database/paths.ts';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { SqliteDataStore } from '#main/database/store/sqlite-data-store.ts';
import { setDataStore } from '#main/database/store/swappable-data-store.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import type { NoteNeeds } from './operations.ts';

/** For operations on notes without a program around them: nothing else is there to ask. */
export const notesAlone: NoteNeeds = {
  desktop: {} as Desktop,
  windowOf: () => null,
  openDocuments: {
    hasSession: () => false,
    flushNote: async () => {},
    saveComponentText: async () => {
      throw new Error('No other text is written here');
    },
    writeNoteText: async () => {
      throw new Error('The note has no editor session');
    },
    appendUserContent: async () => {
      throw new Error('The note has no editor session');
    },
    moveTimestamps: async () => {},
  },
  generateTitle: async () => ({ success: false, error: 'Failed to generate title' }),
  streamSummary: async () => {
    throw new Error('No language model is available');
  },
  dismissSummaryNotification: () => {},
  recognizeSlideImagePages: async () => ({ languageUnavailable: true, skippedWhileRecording: false }),
  endShares: () => {},
};

/** For tests: an empty library of notes on a real database, with storage folders of its own. */
export interface TestLibrary {
  readonly store: DataStore;
  readonly database: DatabaseSync;
  /** The path of a file in a storage folder ("slides/a.pdf") or elsewhere in the temporary folder. */
  path(name: string): string;
  addNote(id: string, channelId?: string): Promise<void>;
  remove(): void;
}

export interface TestStore {
  readonly store: DataStore;
  readonly database: DatabaseSync;
  close(): void;
}

let openStore: (file: string) => TestStore = (file) => {
  const database = new DatabaseSync(file);
  // A test needn't outlive a power cut, and each of the schema's statements would wait for the disk.
  database.exec('PRAGMA journal_mode = MEMORY; PRAGMA synchronous = OFF');
  createLatestSchema(database);
  return { store: new SqliteDataStore(() => database), database, close: () => database.close() };
};

/** Has the same tests run on stores of another kind. */
export function runTestsOn(open: () => TestStore): void {
  openStore = open;
}

export function createTestLibrary(): TestLibrary {
  const folder = mkdtempSync(join(tmpdir(), 'orvo-notes-'));
  const userData = join(folder, 'user');
  mkdirSync(userData);
  locateUserData(() => userData);
  const paths = databasePathsIn(userData);
  ensureApplicationDataDirectories(paths);
  const { store, database, close } = openStore(paths.dbPath);
  setDataStore(store);

  return {
    store,
    database,
    path: (name) => (name.startsWith('../') ? join(folder, name.slice(3)) : join(paths.storageDir, name)),
    async addNote(id, channelId) {
      await store.execute(
        'INSERT INTO lecture_notes (id, title, lecture_date, channel_id) VALUES (?, ?, ?, ?)',
        [id, id, '2026-03-02', channelId ?? null],
      );
    },
    remove() {
      close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
