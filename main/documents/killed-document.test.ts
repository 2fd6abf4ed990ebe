/*
 * Has a fixture script write into a note's database until it is killed, at many moments, and then
 * opens the file that is left. The one stored body must contain the words that the script had
 * reported.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import { tryParseStoredRichText } from '#shared/rich-text/stored.ts';
import { killAtManyMoments } from '#tests/killed-process.ts';

test('whenever the core dies, what was typed up to the last save is there', async () => {
  const template = new DatabaseSync(':memory:');
  createLatestSchema(template);
  template.exec("INSERT INTO lecture_notes (id, title, lecture_date) VALUES ('note', 'Note', '2026-01-01')");
  // The bytes of a finished database, so that each run starts from the same file.
  const empty = template.serialize();
  let reportedInAll = 0;
  await killAtManyMoments(join(import.meta.dirname, 'fixtures', 'write-until-killed.ts'), {
    times: 12,
    withinMs: 4000,
    prepare: (folder) => writeFile(join(folder, 'notes.db'), empty),
    check({ folder, reported }) {
      reportedInAll += reported.length;
      const database = new DatabaseSync(join(folder, 'notes.db'));
      try {
        const [body, ...others] = database.prepare('SELECT content_text FROM note_components').all();
        expect(others).toEqual([]);
        const text = JSON.stringify(tryParseStoredRichText(body?.content_text as string));
        expect(text).toContain(reported.join(' '));
      } finally {
        database.close();
      }
    },
  });
  // Without any reports the check above would pass for nothing, as each text contains the empty
  // string.
  expect(reportedInAll).toBeGreaterThan(12);
}, 120_000);
