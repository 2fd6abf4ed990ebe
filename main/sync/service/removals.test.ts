/*
 * Runs a test device against a simulated cloud and checks which rows disappear locally, which stay
 * and what reaches the trash. Each test starts with six claimed notes, changes the cloud's rows or
 * disturbs its answers, and then polls the device until it has followed. Where nothing is supposed
 * to happen, a test first waits for a sign that the device has got that far, as an unchanged list
 * alone would prove nothing.
 */
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  installTransferGuards,
  releaseTransferRows,
  reserveTransferRows,
} from '#main/accounts/stores/transfer-guards.ts';
import { trashEntryFile } from '#main/notes/trash/note-trash-entries.ts';
import { readEveryTable } from '../store/fixtures/earlier-notes.ts';
import { ANN, createTestDevice, type TestDevice } from './test-device.ts';

let device: TestDevice;

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) await device.addNote(id);
  // The tests below remove and change these rows in the cloud, so they have to belong to a synced
  // account first.
  await device.service.claimLocalData();
});
afterEach(async () => {
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Tries again until the check no longer throws. A check that merely returns false would pass at
 * once, so each one needs an expect.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 50 });
const inTrash = (id: string) => existsSync(trashEntryFile(path.join(device.storageRoot, 'note-trash'), id));
const queued = async () => (await device.store.getAll('SELECT 1 FROM ps_crud')).length;

/**
 * The service lets go of the file before it is opened directly. The caller has to close the
 * connection before the device starts again.
 */
async function closedStore(): Promise<DatabaseSync> {
  await device.service.close();
  return new DatabaseSync(device.storePath);
}

test('a note deleted on another device is in the trash here, too', async () => {
  const deleted_at = new Date().toISOString();
  device.cloud.sync.write(ANN, 'note_components', 'a text', { deleted_at });
  device.cloud.sync.write(ANN, 'lecture_notes', 'a', { deleted_at });
  await soon(() => expect(inTrash('a')).toBe(true));
  expect(await device.titles()).toEqual(['b', 'c', 'd', 'e', 'f']);
});

test('a note deleted, restored and deleted again holds up nothing, also in notes of an earlier Orvo', async () => {
  {
    using earlier = await closedStore();
    // This trigger marks a note only when a sync operation takes deleted_at from null to a value.
    // The changed fingerprint makes the stored one differ from what the next start computes.
    earlier.exec(`DROP TRIGGER lecture_notes_trash_sync_tombstone;
      CREATE TRIGGER lecture_notes_trash_sync_tombstone AFTER UPDATE OF deleted_at ON lecture_notes
        WHEN powersync_in_sync_operation() AND OLD.deleted_at IS NULL AND NEW.deleted_at IS NOT NULL
        BEGIN INSERT OR IGNORE INTO note_trash_tombstones (note_id) VALUES (NEW.id); END;
      UPDATE __desktop_sync_store_meta SET value = 'earlier' WHERE key = 'additions_fingerprint'`);
  }
  await device.restart();
  await device.service.autoReconnect();
  // No copy can be made, so its mark waits.
  const trash = path.join(device.storageRoot, 'note-trash');
  mkdirSync(device.storageRoot, { recursive: true });
  // A plain file stands where the trash folder belongs, so nothing can be written below it.
  writeFileSync(trash, '');
  // Deleted, restored, deleted: the trigger's condition is met by the first and third write. Each
  // step is awaited, or the device might see only the last state.
  for (const deleted_at of [new Date().toISOString(), null, new Date().toISOString()]) {
    device.cloud.sync.write(ANN, 'lecture_notes', 'a', { deleted_at });
    await soon(async () => expect((await device.titles()).includes('a')).toBe(deleted_at === null));
  }
  rmSync(trash);
  // With the obstacle gone, the start looks for marks left from before, and the waiting one leads
  // to the copy.
  await device.restart();
  await soon(() => expect(inTrash('a')).toBe(true));
});

test('only what is really gone from the cloud goes here, through the trash and behind a copy', async () => {
  // A lost subscription looks the same, but the cloud still has the row.
  device.cloud.sync.loseSight('lecture_notes', 'f');
  for (const id of ['a', 'b', 'c', 'd']) {
    device.cloud.sync.remove('note_components', `${id} text`);
    device.cloud.sync.remove('lecture_notes', id);
  }
  await soon(async () => expect(await device.titles()).toEqual(['e', 'f']));
  expect(['a', 'd', 'f'].map(inTrash)).toEqual([true, true, false]);
  // Removing rows locally must not queue deletions for upload, as if the user had made them.
  expect(await queued()).toBe(0);
  const backups = path.join(path.dirname(device.storePath), 'backups');
  const snapshot = readdirSync(backups).find((name) => name.includes('.pre-removal.'));
  // All six notes are in the copy, so it was made before the first of the four went.
  expect(readEveryTable(path.join(backups, snapshot ?? '')).lecture_notes).toHaveLength(6);
  // The triggers stand again, and the next start finds all as it was.
  await device.store.execute("DELETE FROM note_components WHERE id = 'e text'");
  expect(device.cloud.sync.rows('lecture_notes').map(({ id }) => id)).toEqual(['e', 'f']);
  await soon(() => expect(device.cloud.sync.rows('note_components').map(({ id }) => id)).toEqual(['f text']));
});

test('what goes while the cloud is still asked about something else doesn’t wait for the next look at that', async () => {
  // While the device asks about f, a is removed as well. The answer is held back until both rows
  // are pending, then says that nothing was removed. So f stays, and a has to be asked about
  // separately.
  device.cloud.disturb('/sync/removals/verify', () => {
    device.cloud.sync.remove('lecture_notes', 'a');
    const answer = new ReadableStream({
      async start(controller) {
        await soon(async () =>
          expect(await device.store.getAll('SELECT 1 FROM pending_sync_removals')).toHaveLength(2),
        );
        controller.enqueue(new TextEncoder().encode('{"removed":[]}'));
        controller.close();
      },
    });
    return new Response(answer);
  });
  device.cloud.sync.loseSight('lecture_notes', 'f');
  await soon(async () => expect(await device.titles()).toEqual(['b', 'c', 'd', 'e', 'f']));
});

test('without an answer everything stays, until there is a network again', async () => {
  device.cloud.disturb('/sync/removals/verify', 'drop', 10);
  device.cloud.sync.remove('lecture_notes', 'a');
  // Without this wait the six titles might be there only because the removal hadn't arrived yet.
  await soon(() => expect(device.cloud.received('POST', '/sync/removals/verify')).not.toHaveLength(0));
  expect(await device.titles()).toHaveLength(6);
  device.cloud.calm('/sync/removals/verify');
  device.cloud.sync.cut();
  await soon(async () => expect(await device.titles()).toEqual(['b', 'c', 'd', 'e', 'f']));
});

test('notes that don’t sync any more aren’t taken for removed ones, though they had only just gone up', async () => {
  device.cloud.disturb('/sync/stream', 'stall', 100);
  await device.service.disconnect();
  await device.service.connect();
  await device.addNote('new');
  // The note has gone up while the download stalls, so the cloud has it before the device has seen
  // it come back.
  await soon(() => expect(device.cloud.sync.rows('lecture_notes')).toHaveLength(7));
  device.cloud.calm('/sync/stream');
  await device.service.pausePersonalSync();
  const parked = () => device.store.getAll('SELECT 1 FROM pending_sync_removals');
  // First filled, then empty: waiting only for the empty table could succeed before anything was
  // parked.
  await soon(async () => expect(await parked()).not.toEqual([]));
  await soon(async () => expect(await parked()).toEqual([]));
  expect(await device.titles()).toHaveLength(7);
  expect(inTrash('new')).toBe(false);
});

test('a team’s note that went elsewhere goes here, too, though it was just opened and saved', async () => {
  device.cloud.sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN] });
  const names = ['ours', 'theirs'];
  for (const id of names) device.cloud.sync.write(ANN, 'lecture_notes', id, { space_id: 'team', title: id });
  await soon(async () => expect(await device.titles()).toEqual(expect.arrayContaining(names)));
  // The news is here before anything can be sent.
  device.cloud.disturb('/sync/upload-data', 'drop');
  // Only the time changes here, while the other note gets a new title. Both edits are still unsent
  // when the removal arrives, and neither the removal nor the real edit may be lost.
  await device.store.execute("UPDATE lecture_notes SET updated_at = 'later' WHERE id = 'theirs'");
  await device.store.execute("UPDATE lecture_notes SET title = 'still ours' WHERE id = 'ours'");
  device.cloud.sync.remove('lecture_notes', 'theirs');
  // The engine no longer holds the row, so the removal has arrived before the uploads are tried
  // again.
  await soon(async () =>
    expect(await device.store.getAll("SELECT 1 FROM ps_oplog WHERE row_id = 'theirs'")).toEqual([]),
  );
  await device.service.connect({ retryUploads: true });
  await soon(async () => expect(await device.titles()).not.toContain('theirs'));
  expect(await device.titles()).toContain('still ours');
});

test('what is on its way into another account takes downloads only, and goes once it has arrived', async () => {
  await installTransferGuards(device.store);
  await device.store.writeTransaction((transaction) =>
    reserveTransferRows(transaction, 'move', [{ kind: 'note', id: 'a' }], 'source'),
  );
  await expect(device.store.execute("UPDATE lecture_notes SET title = 'x' WHERE id = 'a'")).rejects.toThrow(
    'transfer_in_progress',
  );
  device.cloud.sync.write(ANN, 'lecture_notes', 'a', { title: 'From elsewhere' });
  await soon(async () => expect(await device.titles()).toContain('From elsewhere'));

  // Both are removed alike, but only a is reserved: b goes at once, while a stays under its new
  // title.
  for (const id of ['a', 'b']) {
    device.cloud.sync.remove('note_components', `${id} text`);
    device.cloud.sync.remove('lecture_notes', id);
  }
  await soon(async () => expect(await device.titles()).toEqual(['From elsewhere', 'c', 'd', 'e', 'f']));
  // A guard that fails disconnects the store, so a connection here shows that the held row wasn't
  // treated as an error.
  expect(await device.service.getStatus()).toMatchObject({ connected: true });
  // Nothing else follows, neither restart nor reconnect: the release alone has to set the waiting
  // removal going.
  await releaseTransferRows(device.store, 'move');
  await soon(async () => expect(await device.titles()).toEqual(['c', 'd', 'e', 'f']));
});
