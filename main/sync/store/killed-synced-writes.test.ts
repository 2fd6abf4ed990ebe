/*
 * Kills a writing process at 24 moments and checks the notes file that each leaves behind.
 */
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { killAtManyMoments } from '#tests/killed-process.ts';

test('whenever the core dies, what was saved is there whole, and waits for its upload', async () => {
  let reportedInAll = 0;
  await killAtManyMoments(path.join(import.meta.dirname, 'fixtures', 'synced-writes-until-killed.ts'), {
    times: 24,
    withinMs: 150,
    check({ folder, reported }) {
      reportedInAll += reported.length;
      using database = new DatabaseSync(path.join(folder, 'notes.db'));
      expect(database.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
      const idsOf = (query: string) =>
        database
          .prepare(query)
          .all()
          .map(({ id }) => String(id));
      const notes = idsOf('SELECT id FROM lecture_notes');
      const parts = idsOf('SELECT id FROM note_components');
      // A note is saved together with its five parts: 3 notes mean 15 parts and 18 entries in the
      // upload queue, none missing or doubled.
      expect(parts).toHaveLength(notes.length * 5);
      expect(idsOf("SELECT data ->> 'id' AS id FROM ps_crud").sort()).toEqual([...notes, ...parts].sort());
      // The reverse is allowed: a note may be saved though the process died before reporting it.
      expect(reported.filter((id) => !notes.includes(id))).toEqual([]);
    },
  });
  // Were nothing reported before the kills, the checks above would pass on empty files.
  expect(reportedInAll).toBeGreaterThan(50);
}, 120_000);
