/*
 * Runs whole starts of the device's database on real files in a temporary folder and checks what
 * each start leaves behind. A test first puts files in place, mostly through `outside`, which
 * works on the closed database, and then calls `start`, which goes through `initializeDatabase`
 * like the program does. The results are read from the returned connection, the backup folder, the
 * recovery state and two recorders: `phases` for announced migrations and `reportFatal` for
 * failures. All of these are set up anew before each test, because the open connection and the
 * data folder are module state that would otherwise leak from one test into the next.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isDiskFull } from '#main/foundation/files/disk-full.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { MIGRATIONS } from '../migrations/catalogue.ts';
import { libraryOfVersion, readLibrary, writeLibrary } from '../migrations/fixtures/library.ts';
import { createTablesOfVersion } from '../migrations/fixtures/tables-of-version.ts';
import { LATEST_MIGRATION_VERSION } from '../migrations/latest-version.ts';
import type { Migration } from '../migrations/migration.ts';
import { type DatabasePaths, databasePathsIn } from '../paths.ts';
import { closeDatabase } from '../store/connection.ts';
import { restoreDatabase } from './backups.ts';
import { initializeDatabase } from './start.ts';
import { getStartupFailureDialogCopy } from './start-dialog.ts';

let folder: string;
let paths: DatabasePaths;
/**
 * Gathers over all starts of one test. An empty list therefore shows that no migration was
 * announced, and a length that stays the same shows that a later start didn't get that far.
 */
let phases: string[];
const reportFatal = vi.fn();

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  reportFatal.mockClear();
  folder = mkdtempSync(join(tmpdir(), 'orvo-start-'));
  paths = databasePathsIn(folder);
  mkdirSync(paths.backupDir, { recursive: true });
  // `initializeDatabase` is given no path and asks for the data folder itself, so this has to be
  // set before the first start.
  locateUserData(() => folder);
  phases = [];
});

afterEach(() => {
  // Has to come before the folder is removed. A connection left open would also be handed to the
  // next test, since `initializeDatabase` returns an open one as it is.
  closeDatabase();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

async function start(appVersion = '1.0.0'): Promise<DatabaseSync> {
  // Without this a second start would get the open connection back and skip every step under test.
  // It also means that a connection from an earlier `start` in the same test can't be used any
  // more.
  closeDatabase();
  return initializeDatabase({
    appVersion,
    reportFatal,
    onMigrationStateChange: ({ phase, currentVersion, pendingCount, targetVersion }) => {
      phases.push(`${phase}: ${pendingCount} from ${currentVersion} to ${targetVersion}`);
    },
  });
}

/** Looks at the database, or changes it, while Orvo isn't running. */
function outside<T>(use: (database: DatabaseSync) => T): T {
  // Closing the last connection makes SQLite write its log back and delete it, so the main file is
  // complete by itself. Some tests call `outside` with an empty function just for that.
  closeDatabase();
  const database = new DatabaseSync(paths.dbPath);
  try {
    return use(database);
  } finally {
    database.close();
  }
}

function writeDatabaseOfVersion(version: number): void {
  outside((database) => {
    createTablesOfVersion(database, version);
    writeLibrary(database, version, folder);
  });
}

const backups = () => readdirSync(paths.backupDir).sort();
/**
 * Count and latest are compared together: a version that was skipped would leave the count below
 * the latest number.
 */
const versionsOf = (database: DatabaseSync) =>
  database.prepare('SELECT count(*) AS count, max(version) AS latest FROM migrations').get();

test('a new database has the latest schema, without a copy or a window, also after a start cut short', async () => {
  expect(MIGRATIONS.at(-1)?.version).toBe(LATEST_MIGRATION_VERSION);
  // SQLite takes an empty file for a database without tables, which is what `hasNoTables` looks
  // for. The start then builds the latest schema directly, so there is nothing to announce or
  // copy.
  writeFileSync(paths.dbPath, '');
  expect(versionsOf(await start())).toEqual({ count: 41, latest: 41 });
  // The setting belongs to the connection and not to the file, so it is asked of a second start,
  // which finds the schema complete.
  const foreignKeys = (await start()).prepare('PRAGMA foreign_keys').get();
  expect([foreignKeys, phases, backups()]).toEqual([{ foreign_keys: 1 }, [], []]);
});

test('an older database is brought up to date behind a copy', async () => {
  writeDatabaseOfVersion(21);
  const old = ['a', 'b', 'c', 'd'].map((name) => `lecture_notes.pre-migration.${name}.db`);
  // The ages run backwards: `a` gets the time 1000 and is the newest, `d` gets 997 and is the
  // oldest. Of these four the two newest, `a` and `b`, are expected to stay beside the new copy.
  for (const [age, name] of old.entries()) {
    writeFileSync(join(paths.backupDir, name), '');
    utimesSync(join(paths.backupDir, name), 1000 - age, 1000 - age);
  }
  // A leftover of a copy that was never finished. It is missing from the list expected below, so
  // the start has to clear it away.
  writeFileSync(join(paths.backupDir, 'lecture_notes.pre-migration.cut-short.db.partial'), '');

  const database = await start();
  expect(readLibrary(database)).toEqual(libraryOfVersion(21));
  expect(database.prepare('PRAGMA foreign_keys').get()).toEqual({ foreign_keys: 1 });
  expect(phases).toEqual(['starting: 20 from 21 to 41', 'finished: 20 from 21 to 41']);
  expect(backups()).toEqual([...old.slice(0, 2), expect.stringMatching(/\.v21-to-v41\.[\dTZ-]+\.db$/)]);
  // The new copy is third in the sorted list. That it still ends at version 21 shows it was taken
  // before the first migration ran.
  const copy = new DatabaseSync(join(paths.backupDir, backups()[2] ?? ''));
  expect(versionsOf(copy)).toEqual({ count: 21, latest: 21 });
  copy.close();
});

test('a failed migration leaves the database as it was, and the same build does not try again', async () => {
  writeDatabaseOfVersion(21);
  // Tables and indexes share one set of names in SQLite, so this index blocks the name
  // `speaker_profiles` and makes migration 30 fail.
  outside((database) => database.exec('CREATE TABLE other (x); CREATE INDEX speaker_profiles ON other (x)'));
  const contentOf = (database: DatabaseSync) => [
    versionsOf(database),
    ...database.prepare('SELECT * FROM lecture_notes').all(),
  ];
  const before = outside(contentOf);

  await expect(start()).rejects.toMatchObject({
    kind: 'recovery',
    message: expect.stringContaining('speaker_profiles'),
  });
  // Migrations 22 to 29 were already committed when 30 failed. Undoing the transaction of 30 alone
  // would leave version 29 here; only putting the copy back gives 21 again.
  expect(outside(contentOf)).toEqual(before);
  // One `starting` and one `finished`: the end is announced from a `finally`, so also after a
  // failure.
  expect(phases).toHaveLength(2);
  expect(reportFatal.mock.lastCall?.[1]).toMatchObject({
    severity: 'fatal',
    failed_migration_version: 30,
    from_version: 21,
    to_version: 41,
  });
  expect(JSON.parse(readFileSync(paths.recoveryStatePath, 'utf8'))).toMatchObject({
    failedMigrationVersion: 30,
  });

  // Now the migration could succeed, yet the same build is refused. The error comes from the
  // recovery state, which is read before the database is opened, so `phases` doesn't grow. Build
  // 1.0.1 gets through and removes that state.
  outside((database) => database.exec('DROP TABLE other'));
  await expect(start()).rejects.toMatchObject({
    kind: 'recovery',
    message: expect.stringContaining('speaker_profiles'),
  });
  expect(phases).toHaveLength(2);
  expect(versionsOf(await start('1.0.1'))).toEqual({ count: 41, latest: 41 });
  expect(existsSync(paths.recoveryStatePath)).toBe(false);
});

/** The file can't grow in this migration until the result is called. */
function fillDiskIn(version: number): () => void {
  const migration = MIGRATIONS.find((one) => one.version === version) as Migration;
  // Taken before the spy replaces it; otherwise the replacement would call itself.
  const { apply } = migration;
  const full = vi.spyOn(migration, 'apply').mockImplementation((database) => {
    // SQLite doesn't go below the present size, so the limit of 1 means that the file can't grow
    // at all. It holds for this connection only, and the next start is free of it.
    database.exec('PRAGMA max_page_count = 1');
    apply(database);
    // Needs about 25 pages of 4096 bytes, so the limit is hit even when the migration itself fits
    // into pages that were free.
    database.exec('CREATE TABLE larger AS SELECT randomblob(100000)');
  });
  return () => full.mockRestore();
}

test('on a full disk the update stops without a lock or another copy, and goes on once there is room', async () => {
  writeDatabaseOfVersion(21);
  const old = ['a', 'b'].map((name) => `lecture_notes.pre-migration.${name}.db`);
  for (const name of old) writeFileSync(join(paths.backupDir, name), '');
  const first = expect.stringMatching(/\.v21-to-v41\./);

  const expectFull = async () => {
    // Turns the rejection into a value. A start that succeeds would give the database instead and
    // fail the next line.
    const error = await start().catch((reason) => reason);
    expect(isDiskFull(error)).toBe(true);
    expect(existsSync(paths.recoveryStatePath)).toBe(false);
  };
  // Version 22 is the first one pending, so nothing has changed when it fails, and the copy just
  // made is removed again.
  let makeRoom = fillDiskIn(22);
  await expectFull();
  expect(backups()).toEqual(old);
  makeRoom();
  // Here the first try gets from 21 to 29 before it stops, so its copy stays. The three tries
  // after it start at 29 and change nothing, so each of them removes its own copy.
  makeRoom = fillDiskIn(30);
  for (let tries = 0; tries < 4; tries++) await expectFull();
  expect(backups()).toEqual([...old, first]);
  makeRoom();

  const database = await start();
  // Goes on after the 29 versions that are already in: 41 - 29 = 12.
  expect(phases.at(-1)).toBe('finished: 12 from 29 to 41');
  expect(readLibrary(database)).toEqual(libraryOfVersion(21));
  // The last start also began from version 29, but the copy that remains is the one from 21,
  // before the whole update.
  expect(backups()).toEqual([...old, first]);
  expect(reportFatal).not.toHaveBeenCalled();
});

test('a copy that is damaged never takes the place of the database', async () => {
  await start();
  closeDatabase();
  const before = readFileSync(paths.dbPath);
  const damaged = join(folder, 'damaged.db');
  // The first 4096 bytes with the header stay intact, so the file still looks like a database and
  // the damage lies deeper. `fill` changes `before` itself, which is why the database is read
  // again for the comparison.
  writeFileSync(damaged, before.fill(7, 4096, 40_000));
  const database = readFileSync(paths.dbPath);
  expect(() => restoreDatabase(paths.dbPath, damaged)).toThrow();
  expect(readFileSync(paths.dbPath).equals(database)).toBe(true);
  // Nothing half restored may be left beside the database either, as a later start could take it
  // for a restore to finish.
  expect(readdirSync(paths.dbDir).sort()).toEqual(['backups', 'lecture_notes.db']);
});

test('a restore that was cut short is ended at the next start', async () => {
  const database = await start();
  database.exec("INSERT INTO folders (id, name, path) VALUES ('copy', '', '/')");
  outside(() => {});
  copyFileSync(paths.dbPath, join(folder, 'copy'));

  // As after a crash: the failed database with a log that was never written back.
  (await start()).exec("UPDATE folders SET id = 'failed'");
  // The log is taken while the connection is open, because closing deletes it, and is put back
  // afterwards. The start has to keep it away from the restored file, or the id `failed` could
  // come back through it.
  copyFileSync(`${paths.dbPath}-wal`, join(folder, 'log'));
  closeDatabase();
  copyFileSync(join(folder, 'log'), `${paths.dbPath}-wal`);
  copyFileSync(join(folder, 'copy'), `${paths.dbPath}.restored`);
  expect((await start()).prepare('SELECT id FROM folders').all()).toEqual([{ id: 'copy' }]);
});

test('a database of a newer Orvo is left alone', async () => {
  // The schema is the latest one and only the recorded version gives the database away, so the
  // start must notice 99 > 41.
  (await start()).exec('INSERT INTO migrations (version) VALUES (99)');
  const error = await start().catch((reason) => reason);
  expect(error).toMatchObject({
    kind: 'newerDatabase',
    message: 'database_newer_than_app (database v99, app v41)',
  });
  expect(getStartupFailureDialogCopy(error, 'generic', 'en')).toMatchObject({ offerUpdate: true });
});

test('owners that an older build wrote again are carried over, and columns that it left out added', async () => {
  // Leaves one folder with its owner only in `space_id` and one with its owner only in
  // `channel_id`. Both must end up with `team` in `channel_id`.
  (await start()).exec(`
    INSERT INTO folders (id, name, path, channel_id) VALUES ('old', '', '/', NULL), ('new', '', '/', 'team');
    DROP TRIGGER folders_updated_at; ALTER TABLE folders DROP COLUMN schema_version;
    ALTER TABLE folders ADD COLUMN space_id TEXT;
    UPDATE folders SET space_id = 'team' WHERE id = 'old';
  `);
  const revisions = () =>
    outside((database) => database.prepare('SELECT id, updated_hlc FROM folders').all());
  const before = revisions();
  const database = await start();
  // Every version is recorded, so the one pending step is the extra one that `updateDatabase`
  // adds. Its number is applied already, so it runs without being recorded again and the count
  // stays 41.
  expect(phases).toEqual(['starting: 1 from 41 to 41', 'finished: 1 from 41 to 41']);
  expect(database.prepare('SELECT channel_id, schema_version FROM folders').all()).toEqual([
    { channel_id: 'team', schema_version: 1 },
    { channel_id: 'team', schema_version: 1 },
  ]);
  expect(versionsOf(database)).toEqual({ count: 41, latest: 41 });
  // Moving the owner isn't an edit by the user, so the revisions must not change.
  expect(revisions()).toEqual(before);

  // Now each folder has two owners, `team` and `other`, and neither can be preferred, so the start
  // stops instead of choosing.
  (await start()).exec("ALTER TABLE folders ADD COLUMN space_id TEXT; UPDATE folders SET space_id = 'other'");
  const error = await start().catch((reason) => reason);
  expect(error).toMatchObject({ kind: 'olderVersionConflict', message: 'channel_schema_ambiguous_columns' });
  const copy = getStartupFailureDialogCopy(error, 'generic', 'en');
  expect(copy.detail).toMatch(/\n\n\(channel_schema_ambiguous_columns\)$/);
});

test('what another build left out is added, and nothing is lost', async () => {
  (await start()).exec(`
    INSERT INTO folders (id, name, path, keywords, channel_id) VALUES ('f', 'Folder', '/', 'heat', 'team');
    INSERT INTO chat_sessions (id, title) VALUES ('s', 'Chat');
    INSERT INTO chat_messages (id, session_id, role, content) VALUES ('m', 's', 'user', 'Hello');
  `);
  const message = 'SELECT message_status, message_json FROM chat_messages';
  expect((await start()).prepare(message).get()).toMatchObject({ message_status: 'legacy' });

  outside((database) => {
    // SQLite refuses to drop a column that a trigger or an index still uses, so those go first.
    database.exec(`
      DROP TRIGGER folders_updated_at; DROP INDEX idx_folders_user_deleted; ALTER TABLE folders DROP COLUMN deleted_at;
      DROP TABLE file_ref_local_files; DROP TABLE plugin_storage;
    `);
  });
  const database = await start();
  // Nothing is pending, so the repair runs through `touchUp`, which announces nothing.
  expect(phases).toEqual([]);
  const folderRow = database.prepare('SELECT id, keywords, channel_id, deleted_at FROM folders').get();
  expect(folderRow).toEqual({ id: 'f', keywords: 'heat', channel_id: 'team', deleted_at: null });
  expect(database.prepare(message).get()).toMatchObject({ message_status: 'legacy' });

  // Compares names only, without SQLite's own entries. The reference is a database made from
  // nothing.
  const schemaOf = (from: DatabaseSync) =>
    from.prepare("SELECT name FROM sqlite_schema WHERE name NOT LIKE 'sqlite_%' ORDER BY name").all();
  const repaired = schemaOf(database);
  // Closes the connection first, so that no log is left for the new file.
  outside(() => {});
  rmSync(paths.dbPath);
  expect(repaired).toEqual(schemaOf(await start()));
});
