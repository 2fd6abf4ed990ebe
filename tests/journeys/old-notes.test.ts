/*
 * Puts a library of version 8 on the disk, lets a real start migrate it and compares what is
 * stored with what was written. The program must not start by itself, because the old database has
 * to be complete and closed before it is opened there. In the same way the result is read after
 * the program has quit.
 */
import { mkdirSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { libraryOfVersion, readLibrary, writeLibrary } from '#main/database/migrations/fixtures/library.ts';
import { createTablesOfVersion } from '#main/database/migrations/fixtures/tables-of-version.ts';
import { databasePathsIn } from '#main/database/paths.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isStarted: false });

test('notes of an old version are brought up to date behind a window that says so, then Orvo opens', async () => {
  const { userData } = program;
  const { dbDir, dbPath } = databasePathsIn(userData);
  mkdirSync(dbDir, { recursive: true });
  const old = new DatabaseSync(dbPath);
  createTablesOfVersion(old, 8);
  writeLibrary(old, 8, userData);
  old.close();

  await program.start();
  // By the end of the start a single page is left, so the window shown during the migration has
  // gone.
  expect(program.pages()).toHaveLength(1);
  expect(program.log()).toContain('[Database] Migration v41 completed');
  expect(program.log()).not.toContain('window failed');
  expect(await program.quit()).toBe(0);

  // Meanwhile the memos of each note have become one body, so each text is looked for in all of them.
  const database = new DatabaseSync(dbPath);
  const now = readLibrary(database);
  database.close();
  const before = libraryOfVersion(8);
  expect(now.chats).toEqual(before.chats);
  // Notes are paired by position, their components by file and contained text. Memos "a" and "b"
  // that became "a b" both count as kept. A missing text is treated as empty, which any text
  // contains, so there the file alone decides.
  const isKept = before.notes.map(({ components }, index) =>
    components.every(({ text, file }) =>
      now.notes[index]?.components.some(
        (component) => component.file === file && (component.text ?? '').includes(text ?? ''),
      ),
    ),
  );
  // Compared as a list, a failure shows the position of the note that lost something.
  expect(isKept).toEqual(before.notes.map(() => true));
});
