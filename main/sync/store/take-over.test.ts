/*
 * Checks that notes written before there was sync come through `openAccountNotes` complete, when
 * the process is killed on the way and when the copy beforehand fails. The contents of all tables
 * are read before and after and compared.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { accountNotesPlace } from '#main/database/account-database.ts';
import { listNotesCopies } from '#main/database/copies/copies.ts';
import { killAtManyMoments } from '#tests/killed-process.ts';
import { readEveryTable, writeEarlierNotes } from './fixtures/earlier-notes.ts';
import { openAccountNotes } from './take-over.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-take-over-'));
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => {
  rmSync(folder, { recursive: true, force: true });
  vi.restoreAllMocks();
});

const open = (storePath: string) =>
  openAccountNotes({ storePath, backendFingerprint: 'v1:test', owner: { accountId: 'ann' } });

/**
 * Opening is part of the check, as it has to finish what was cut short. The queue must be empty:
 * taking notes over sends none of them. The store is closed before its file is read directly.
 */
async function expectWhole(storePath: string, everything: Record<string, string[]>): Promise<void> {
  const notes = await open(storePath);
  expect(notes.synced).not.toBeNull();
  expect(await notes.dataStore.getAll('SELECT * FROM ps_crud')).toEqual([]);
  await notes.close();
  expect(readEveryTable(storePath)).toEqual(everything);
}

test('whenever the core dies while notes are taken over, every row of every table is there', async () => {
  const written = path.join(folder, 'notes.db');
  writeEarlierNotes(written, folder);
  const everything = readEveryTable(written);
  // Guards the comparison itself, which would say little about tables without rows.
  expect(Object.values(everything).filter((rows) => rows.length > 0).length).toBeGreaterThan(12);
  let cutShort = 0;
  await killAtManyMoments(path.join(import.meta.dirname, 'fixtures', 'take-over-until-killed.ts'), {
    times: 40,
    withinMs: 700,
    prepare: (place) => copyFileSync(written, path.join(place, 'notes.db')),
    async check({ folder: place, wasKilled }) {
      if (wasKilled) cutShort += 1;
      await expectWhole(path.join(place, 'notes.db'), everything);
    },
  });
  // Had nearly every run ended before its kill, the test would pass without having tried anything.
  expect(cutShort).toBeGreaterThan(10);
}, 180_000);

test('notes that can not be copied first open as before, and are taken over later', async () => {
  const storePath = path.join(folder, 'notes.db');
  writeEarlierNotes(storePath, folder);
  const { backupDir } = accountNotesPlace(storePath);
  // A plain file now stands where the parent folder of the copies belongs, so no copy can be
  // written.
  writeFileSync(path.dirname(backupDir), 'in the way');
  const notes = await open(storePath);
  expect(notes.synced).toBeNull();
  await notes.dataStore.execute("INSERT INTO folders (id, name, path) VALUES ('new', 'New', '/New')");
  await notes.close();

  rmSync(path.dirname(backupDir));
  // Read after the insert, so the folder 'New' has to survive the later take-over too.
  const everything = readEveryTable(storePath);
  await expectWhole(storePath, everything);
  await expectWhole(storePath, everything);
  // The second opening found the notes taken over and made no further copy.
  expect(listNotesCopies(backupDir)).toHaveLength(1);
  expect(readEveryTable(listNotesCopies(backupDir)[0]?.path ?? '')).toEqual(everything);
});
