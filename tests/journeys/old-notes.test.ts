import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { libraryOfVersion, readLibrary, writeLibrary } from '#main/database/migrations/fixtures/library.ts';
import { createTablesOfVersion } from '#main/database/migrations/fixtures/tables-of-version.ts';
import { databasePathsIn } from '#main/database/paths.ts';
import { startDesktopSession } from '#tests/desktop-session.ts';
import { startProgram } from '#tests/program.ts';

test('notes of an old version are brought up to date behind a window that says so, then Orvo opens', async () => {
  const session = await startDesktopSession();
  try {
    const userData = path.join(session.env.XDG_CONFIG_HOME ?? '', 'orvo-dev', 'default');
    const { dbDir, dbPath } = databasePathsIn(userData);
    mkdirSync(dbDir, { recursive: true });
    const old = new DatabaseSync(dbPath);
    createTablesOfVersion(old, 8);
    writeLibrary(old, 8, userData);
    old.close();

    const program = await startProgram(session);
    expect(program.pages()).toHaveLength(1);
    expect(program.log()).toContain('[Database] Migration v41 completed');
    expect(program.log()).not.toContain('window failed');
    expect(await program.quit()).toBe(0);

    const database = new DatabaseSync(dbPath);
    expect(readLibrary(database)).toEqual(libraryOfVersion(8));
    database.close();
  } finally {
    await session.stop();
  }
});
