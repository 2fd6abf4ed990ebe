/*
 * Writes a library of version 10 into a folder, has a script run on it and killed at many moments,
 * then starts the database in this process on what was left. That start must bring back the whole
 * library, pass SQLite's integrity check and show 41 recorded migrations. The checks run one after
 * another and count the kills that fell between migrations.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test, vi } from 'vitest';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { killAtManyMoments } from '#tests/killed-process.ts';
import { libraryOfVersion, readLibrary, writeLibrary } from '../migrations/fixtures/library.ts';
import { createTablesOfVersion } from '../migrations/fixtures/tables-of-version.ts';
import { databasePathsIn } from '../paths.ts';
import { closeDatabase } from '../store/connection.ts';
import { initializeDatabase } from './start.ts';

/** After rich text came: converting old texts takes long and happens before the database is touched. */
const VERSION = 10;

test('whenever the core dies in a migration, the next start ends it with every note there', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  let cutShort = 0;
  let lastCheck: Promise<void> = Promise.resolve();

  async function startAgain(folder: string): Promise<void> {
    locateUserData(() => folder);
    let pending = 0;
    const database = await initializeDatabase({
      appVersion: '1.0.0',
      onMigrationStateChange: ({ pendingCount }) => {
        pending = pendingCount;
      },
    });
    try {
      // Of 31 migrations, 12 still pending means that 19 were kept before the kill. With 31 none
      // was, and 0 means that none was reported, so neither counts.
      if (pending > 0 && pending < 41 - VERSION) cutShort++;
      expect(readLibrary(database)).toEqual(libraryOfVersion(VERSION));
      expect(database.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
      expect(database.prepare('SELECT count(*) AS count FROM migrations').get()).toEqual({ count: 41 });
    } finally {
      closeDatabase();
    }
  }

  await killAtManyMoments(join(import.meta.dirname, 'fixtures', 'start-until-killed.ts'), {
    times: 50,
    withinMs: 150,
    prepare(folder) {
      const { dbDir, dbPath } = databasePathsIn(folder);
      mkdirSync(dbDir, { recursive: true });
      const database = new DatabaseSync(dbPath);
      database.exec('PRAGMA synchronous = OFF');
      createTablesOfVersion(database, VERSION);
      writeLibrary(database, VERSION, folder);
      database.close();
    },
    check({ folder }) {
      // There is one open database in a process.
      lastCheck = lastCheck.then(() => startAgain(folder));
      // A failed check leaves the chain rejected, so later ones are skipped and fail with the same
      // error.
      return lastCheck;
    },
  });
  // Without this the test could pass with every kill falling before or after the migrations.
  expect(cutShort).toBeGreaterThan(5);
}, 120_000);
