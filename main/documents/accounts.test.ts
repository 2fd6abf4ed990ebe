/*
 * Runs two accounts through one registry, with a database file for each and a note of the same id
 * in both. beforeAll opens them and adds that note. The steps of the test build on each other: a
 * save at closing is made to fail, the account is written in further, then closed and opened again
 * from its database.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { AccountStoreRegistry } from '#main/accounts/stores/store-registry.ts';
import { openAccountDatabase } from '#main/database/account-database.ts';
import type { AuthService } from '#main/database/operation-context.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { closeAccountMeetingNotes } from './registry.ts';
import { serveTestWindows, TestWindow } from './test-window.ts';

let library: TestLibrary;
let stores: AccountStoreRegistry;
const signedIn: Record<string, AuthService> = {
  ann: { getCurrentUserId: () => 'ann' },
  bob: { getCurrentUserId: () => 'bob' },
};

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  library = createTestLibrary();
  serveTestWindows();
  stores = new AccountStoreRegistry(async (accountId) => ({
    ...(await openAccountDatabase(library.path(`../${accountId}.db`), accountId as string)),
    storageRoot: library.path(String(accountId)),
    finish: () => closeAccountMeetingNotes(accountId),
  }));
  for (const [id, auth] of Object.entries(signedIn)) {
    await stores.open(id, auth);
    // Inside run, getDataStore answers the store of that account, so the id 'note' can go in once
    // for each.
    await stores.run(id, () =>
      getDataStore().execute(
        "INSERT INTO lecture_notes (id, title, lecture_date) VALUES ('note', '', '2026-01-01')",
      ),
    );
  }
});
afterAll(async () => {
  await stores.close();
  connectPages(null);
  vi.restoreAllMocks();
  library.remove();
});

const join = (accountId: string) => stores.run(accountId, () => TestWindow.join('note'));

test('whoever leaves an account a moment after the last letter finds it there, and nobody else does', async () => {
  const [ann, bob] = [await join('ann'), await join('bob')];
  ann.type('of Ann');
  bob.type('of Bob');
  await ann.sent();
  const refusing =
    "CREATE TRIGGER refuse BEFORE UPDATE ON note_components BEGIN SELECT RAISE(ABORT, 'disk full'); END";
  // The trigger goes into Ann's database alone and aborts each update of a component row, so
  // closing can't save her text.
  await stores.run('ann', () => getDataStore().exec(refusing));
  await expect(stores.closeAccount('ann')).rejects.toThrow('Could not save all account editor sessions');
  // The refused closing has to leave her session usable: these letters go through the same window.
  ann.type(' again');
  await ann.sent();

  await stores.run('ann', () => getDataStore().exec('DROP TRIGGER refuse'));
  await stores.closeAccount('ann');
  await stores.open('ann', signedIn.ann as AuthService);
  // A new window shows what was stored, from before the failure and after it.
  expect((await join('ann')).text).toEqual(['of Ann again']);
  expect(bob.text).toEqual(['of Bob']);
});
