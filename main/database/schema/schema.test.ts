/*
 * Runs the latest schema in memory to test revision stamps on edits, what deletes do to dependent
 * rows, and that making the schema twice changes nothing. Each test starts from a fresh database
 * with the one note 'n'. `revise` edits that note and returns its stamp before and after, which
 * the first two tests compare.
 */
import { DatabaseSync } from 'node:sqlite';
import { beforeEach, expect, test } from 'vitest';
import { nextDesktopSyncHlc } from '#main/foundation/records/hlc.ts';
import { createLatestSchema } from './schema.ts';

let database: DatabaseSync;

beforeEach(() => {
  database = new DatabaseSync(':memory:');
  // SQLite holds this setting per connection, and the last test relies on it.
  database.exec('PRAGMA foreign_keys = ON');
  createLatestSchema(database);
  database.exec("INSERT INTO lecture_notes (id, title, lecture_date) VALUES ('n', 'Title', '2026-01-01')");
});

function revise(change: string): { before: string; after: string } {
  const revision = () => String(database.prepare('SELECT updated_hlc FROM lecture_notes').get()?.updated_hlc);
  const before = revision();
  database.exec(`UPDATE lecture_notes SET ${change}`);
  return { before, after: revision() };
}

/**
 * Every part has a fixed width, so comparing stamps as text also compares them in time.
 */
const STAMP = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z-\d{4}$/;

test('an edit gets a later revision, a write that changes nothing keeps the old one', () => {
  const edited = revise("title = 'New'");
  expect(edited.before).toMatch(STAMP);
  expect(edited.after).toMatch(STAMP);
  expect(edited.after > edited.before).toBe(true);

  for (const change of ["title = 'New'", "updated_at = 'x'"]) {
    const kept = revise(change);
    expect(kept.after).toBe(kept.before);
  }
  // A write that brings its own stamp keeps it. As text 'given' sorts after any date, so the next
  // edit gets a proper stamp only because the form of the old one is checked too.
  expect(revise("title = NULL, updated_hlc = 'given'").after).toBe('given');
  expect(revise("title = 'After a text that is no stamp'").after).toMatch(STAMP);
});

test('with the clock behind, SQL follows a revision just as the code does', () => {
  // These years lie ahead of the clock, so the old stamp must be counted up. The first goes from
  // 0041 to 0042; the second has a full counter, and its extra millisecond carries into the year
  // 3000; the third moves from .007 to .008 with the counter back at 0000.
  for (const stamp of [
    '2999-03-04T05:06:07.089Z-0041',
    '2999-12-31T23:59:59.999Z-9999',
    '2999-01-01T00:00:00.007Z-9999',
  ]) {
    database.prepare('UPDATE lecture_notes SET updated_hlc = ?').run(stamp);
    // Flipping the value makes each pass a real edit; writing the same value again would keep the
    // stamp.
    expect(revise('is_favorite = 1 - is_favorite').after).toBe(nextDesktopSyncHlc(stamp));
  }
});

test('the schema made again changes nothing', () => {
  const schema = () => database.prepare('SELECT type, name, sql FROM sqlite_schema ORDER BY name').all();
  const before = schema();
  createLatestSchema(database);
  expect(schema()).toEqual(before);
});

test('deleting a file reference or a device file lets go of what hung on it, a note with components stays', () => {
  database.exec(`
    INSERT INTO file_metadata (inode, file_path, file_name, file_size) VALUES (1, '/a', 'a', 1);
    INSERT INTO file_refs (id, kind, r2_key) VALUES ('f', 'slides', 'key');
    INSERT INTO file_ref_local_files (file_ref_id, file_inode) VALUES ('f', 1);
    INSERT INTO file_ref_upload_quarantine (user_id, file_ref_id, observed_updated_hlc, next_probe_at_ms) VALUES ('u', 'f', '', 0);
    INSERT INTO note_components (id, note_id, component_type, title, file_inode) VALUES ('c', 'n', 'slides', 't', 1);
    DELETE FROM file_refs; DELETE FROM file_metadata;
    INSERT INTO pending_sync_removals (table_name, row_id) VALUES ('folders', 'x');
  `);
  const count = (table: string) => database.prepare(`SELECT count(*) AS n FROM ${table}`).get()?.n;
  expect([count('file_ref_local_files'), count('file_ref_upload_quarantine')]).toEqual([0, 0]);
  expect(database.prepare('SELECT file_inode FROM note_components').get()).toEqual({ file_inode: null });
  // Component 'c' still belongs to the note, so the delete is refused.
  expect(() => database.exec('DELETE FROM lecture_notes')).toThrow('FOREIGN KEY');
  // The insert gave no token, so the schema must have filled in these 32 hex digits.
  expect(database.prepare('SELECT operation_token AS token FROM pending_sync_removals').get()?.token).toMatch(
    /^[0-9a-f]{32}$/,
  );
});
