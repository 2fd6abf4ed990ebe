/*
 * Kills a writing process at many moments and checks the database file that each kill leaves.
 * Every run starts from the same empty database, and the ids the process reported as saved are
 * compared with the rows found afterwards.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { killAtManyMoments } from '#tests/killed-process.ts';
import { createLatestSchema } from '../schema/schema.ts';

test('whenever the core dies, what was reported as saved is there whole, and nothing by halves', async () => {
  const template = new DatabaseSync(':memory:');
  createLatestSchema(template);
  // The bytes of a finished database, so that no run spends its short time on making the schema.
  const empty = template.serialize();
  let reportedInAll = 0;
  await killAtManyMoments(join(import.meta.dirname, 'fixtures', 'endless-writes.ts'), {
    times: 50,
    withinMs: 60,
    prepare: (folder) => writeFile(join(folder, 'notes.db'), empty),
    check({ folder, reported, wasKilled }) {
      expect(wasKilled).toBe(true);
      reportedInAll += reported.length;
      const database = new DatabaseSync(join(folder, 'notes.db'));
      try {
        expect(database.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
        // The left join keeps a note without any parts, with a count of 0, so that it fails the
        // check for 5 as well.
        const notes = database
          .prepare(
            'SELECT note.id, count(part.id) AS parts FROM lecture_notes note LEFT JOIN note_components part ON part.note_id = note.id GROUP BY note.id',
          )
          .all();
        expect(notes.filter(({ parts }) => parts !== 5)).toEqual([]);
        const folders = database.prepare('SELECT id FROM folders').all();
        expect(folders.filter(({ id }) => String(id).startsWith('undone'))).toEqual([]);

        const saved = new Set([...notes, ...folders].map(({ id }) => id));
        // Checked in this direction only: a row may be saved without a report when the kill falls
        // between the two.
        expect(reported.filter((id) => !saved.has(id))).toEqual([]);
      } finally {
        database.close();
      }
    },
  });
  // Guards against runs that end before anything was written, which would pass every check above.
  expect(reportedInAll).toBeGreaterThan(100);
}, 120_000);
