/*
 * Checks the migrations as a whole, on databases in memory that start in an early form and are
 * then brought up to date. The tests ask whether the content survives, by readLibrary or
 * contentOf, and whether the tables end up as createLatestSchema builds them, by comparing
 * schemaOf with latestSchema. They share one database and one folder, which are made anew before
 * each test and cleared away after it. fill sets the starting point, and migrate runs what is
 * pending and then applies the latest schema.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLatestSchema } from '../schema/schema.ts';
import { MIGRATIONS } from './catalogue.ts';
import { libraryOfVersion, readLibrary, writeLibrary } from './fixtures/library.ts';
import { createTablesOfVersion } from './fixtures/tables-of-version.ts';
import { toStoredRichText } from './markdown-text.ts';
import { MarkdownWorkers } from './markdown-workers.ts';
import {
  applyMigration,
  ensureMigrationsTable,
  getAppliedMigrationVersions,
  getPendingMigrations,
  runMigration,
} from './migration-runner.ts';

let folder: string;
let database: DatabaseSync;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  folder = mkdtempSync(join(tmpdir(), 'orvo-migrations-'));
  database = new DatabaseSync(':memory:');
  // The tests call applyMigration and runMigration without waiting, so whatever a migration loads
  // asynchronously has to be there beforehand.
  for (const migration of MIGRATIONS) await migration.prepare?.();
});

afterEach(() => {
  vi.restoreAllMocks();
  database.close();
  rmSync(folder, { recursive: true });
});

/** From before rich text, integer ids, old ids in chats, before sync, and with team spaces. */
const VERSIONS = [0, 8, 21, 23, 27, 38];

test.each(VERSIONS)('a database of version %i keeps every note, text, file and chat', (version) => {
  fill(version);
  migrate();
  expect(readLibrary(database)).toEqual(libraryOfVersion(version));
  expect(database.prepare('PRAGMA foreign_key_check').all()).toEqual([]);
  expect(schemaOf(database)).toEqual(latestSchema());
});

test('a file without tables gets the whole schema', () => {
  // fill isn't called here, so the table of applied versions is made by hand before migrate asks
  // for them.
  ensureMigrationsTable(database);
  migrate();
  expect(schemaOf(database)).toEqual(latestSchema());
});

test("what a half-finished attempt left behind is in nobody's way", () => {
  fill(21);
  // Each leftover holds at most one row, so a migration that took it for the real table would lose
  // any others. The id map already has an entry for one note: with id 1 its new id ends in 0001.
  database.exec(`
    CREATE TABLE lecture_notes_backup AS SELECT * FROM lecture_notes LIMIT 1;
    CREATE TABLE note_components_backup AS SELECT * FROM note_components LIMIT 1;
    CREATE TABLE __p7_folders_backup AS SELECT * FROM folders LIMIT 1;
    CREATE TABLE migrated_entity_ids (
      entity_type TEXT NOT NULL, old_integer_id INTEGER NOT NULL, new_uuid TEXT NOT NULL, migrated_at DATETIME,
      PRIMARY KEY (entity_type, old_integer_id)
    );
    INSERT INTO migrated_entity_ids (entity_type, old_integer_id, new_uuid)
      SELECT 'lecture_note', id, '018e0000-0000-7000-8000-00000000000' || id FROM lecture_notes LIMIT 1;`);
  migrate();
  expect(readLibrary(database)).toEqual(libraryOfVersion(21));
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE name LIKE '%backup'").all();
  expect(tables).toEqual([]);
  // Plugins go on finding what they have stored by its number, among the notes of this device.
  const { entity_uuid: named, id } = database
    .prepare(`SELECT entity_uuid, new_uuid AS id FROM plugin_entity_id_aliases AS alias
      JOIN migrated_entity_ids AS old USING (entity_type) WHERE old_integer_id = integer_alias LIMIT 1`)
    .get() as Record<string, string>;
  // The stored name is itself JSON text, a list of null and the new id. If the join finds no row,
  // the destructuring above already fails the test.
  expect(named).toBe(JSON.stringify([null, id]));
});

test('many texts at once are converted as one by one', async () => {
  const texts = ['# A *heading*', null, '[{"type":"p","children":[{"text":"stored"}]}]', '- 1\n- 2', 'five'];
  // The converter given here returns a text of its own, so a result that came from it would differ
  // from toStoredRichText and fail the comparison.
  const workers = new MarkdownWorkers(() => 'not by a worker');
  try {
    expect(workers.convert(texts)).toEqual(texts.map(toStoredRichText));
    expect(workers.convert(texts.slice(0, 1))).toEqual([toStoredRichText(texts[0] ?? null)]);
  } finally {
    await workers.stop();
  }
});

test('a migration that runs again changes nothing', () => {
  fill(0);
  for (const migration of MIGRATIONS) {
    applyMigration(database, migration);
    const before = contentOf(database);
    applyMigration(database, migration);
    expect(contentOf(database), `version ${migration.version}`).toEqual(before);
  }
});

test('on a newer database no migration changes anything, even with its list of versions lost', () => {
  fill(21);
  migrate();
  // Fills columns that a repeated older step could drop or reset, so that such a loss shows in
  // contentOf. All notes get the same calendar event, which a unique index would refuse from the
  // second note on.
  database.exec(`
    UPDATE folders SET channel_id = 'team', keywords = 'heat, cold';
    UPDATE lecture_notes SET channel_id = 'team', type = 'slide', is_favorite = 1, calendar_event_id = 'event';
    UPDATE note_components SET channel_id = 'team', user_id = 'me';
    UPDATE chat_messages SET channel_id = 'team';`);
  const before = contentOf(database);
  const schema = schemaOf(database);
  for (const migration of MIGRATIONS) {
    applyMigration(database, migration);
    expect(contentOf(database), `version ${migration.version}`).toEqual(before);
  }
  // Compared only after the whole run, so one migration may drop an index or trigger that a later
  // one makes again.
  expect(schemaOf(database)).toEqual(schema);
});

function fill(version: number): void {
  createTablesOfVersion(database, version);
  writeLibrary(database, version, folder);
}

function migrate(): void {
  const pending = getPendingMigrations(MIGRATIONS, getAppliedMigrationVersions(database));
  for (const migration of pending) runMigration(database, migration);
  createLatestSchema(database);
}

function latestSchema() {
  const fresh = new DatabaseSync(':memory:');
  createLatestSchema(fresh);
  return schemaOf(fresh);
}

/** Every row of every table. */
function contentOf(from: DatabaseSync): Record<string, unknown[]> {
  const tables = from
    .prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'")
    .all();
  return Object.fromEntries(
    tables.map(({ name }) => {
      const rows = from.prepare(`SELECT * FROM ${name} ORDER BY rowid`);
      // Without this, reading an integer beyond 2^53 - 1 throws, and an inode can be that large.
      rows.setReadBigInts(true);
      return [name, rows.all()];
    }),
  );
}

/** By name, without white space and quotes; the columns of a table in any order. */
function schemaOf(from: DatabaseSync): Record<string, string[]> {
  // Indexes that SQLite makes by itself for a PRIMARY KEY or UNIQUE have no SQL. The migrations
  // table is skipped below because latestSchema is built without the runner.
  const objects = from
    .prepare("SELECT name, type, sql FROM sqlite_schema WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%'")
    .all();
  return Object.fromEntries(
    objects
      .filter(({ name }) => name !== 'migrations')
      .map(({ name, type, sql }) => {
        const definition = String(sql).replace(/[\s"]/g, '');
        return [name, type === 'table' ? topLevelParts(definition) : [definition]];
      }),
  );
}

/**
 * Splits at the commas directly inside the outer parentheses: t(aINT,bTEXTCHECK(bIN('x','y')))
 * gives aINT and bTEXTCHECK(bIN('x','y')), as the inner comma is at depth 3. Sorting makes a
 * column added at the end equal to one declared in the middle. The definition has to end with the
 * closing parenthesis, since the last character is cut off.
 */
function topLevelParts(definition: string): string[] {
  let depth = 0;
  let parts = '';
  for (const character of definition) {
    if (character === ')') depth--;
    parts += character === ',' && depth === 1 ? '\n' : character;
    if (character === '(') depth++;
  }
  return parts
    .slice(parts.indexOf('(') + 1, -1)
    .split('\n')
    .sort();
}
