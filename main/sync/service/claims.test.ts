/*
 * Drives the sync service of a test device against a cloud that can be made to stall, drop or cut
 * requests, and compares what ends up on both sides. Each test gets a new device, shared through
 * `device` and removed afterwards. Crashes are imitated by writing a claim state or queue by hand
 * and restarting. Much of the work goes on in the background, so many checks are repeated until
 * they hold.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { accountNotesPlace } from '#main/database/account-database.ts';
import { TeamspacesRepository } from '#main/notes/spaces/teamspaces-repository.ts';
import { keepPersonalNotes } from '../recovery/kept-personal-notes.ts';
import { ANN, createTestDevice, type TestDevice } from './test-device.ts';

let device: TestDevice;

beforeEach(async () => {
  // The failures provoked below are logged by the code under test, which would drown the output of
  // the tests.
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
});
afterEach(async () => {
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Tries again every 50 ms for up to 20 seconds as long as the check throws. A callback therefore
 * has to use `expect`; returning false would count as success.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 50 });
const inCloud = (table = 'lecture_notes') => device.cloud.sync.rows(table).map(({ id }) => id);
const claim = async () => (await device.service.getStatus()).claim;

test('a claim that stopped before all rows were queued begins anew, one that stopped later goes on', async () => {
  for (const id of ['a', 'b', 'c']) await device.addNote(id);
  // The engine had been told of one change only when the program died.
  device.setClaim({ status: 'claiming' });
  // Leaves only the change of 'b' in the queue, and no 'claim_queued_at' in the store. Going on
  // with that queue would never send 'a' and 'c', so the claim has to queue all rows again.
  await device.store.execute("DELETE FROM ps_crud WHERE data ->> 'id' <> 'b'");
  await device.restart();
  await device.service.autoReconnect();
  expect(await claim()).toMatchObject({ status: 'claimed', lastError: null });
  expect(inCloud()).toEqual(['a', 'b', 'c']);

  // One that had queued all is given up for good, and the next one is cut off before it has queued any.
  device.setClaim({ status: 'paused' });
  // The marker says that all rows were queued. If it outlived the deletion below, the next claim
  // would take the empty queue for finished work and send nothing.
  await device.store.execute("INSERT INTO __desktop_sync_store_meta VALUES ('claim_queued_at', 'now')");
  expect(await device.service.disconnectAndDeleteCloud()).toMatchObject({ ok: true });
  expect(inCloud()).toEqual([]);
  device.setClaim({ status: 'claiming' });
  await device.restart();
  await device.service.autoReconnect();
  expect(inCloud()).toEqual(['a', 'b', 'c']);
});

test('a claim that begins while team spaces are being connected loses nothing to that', async () => {
  await device.addNote('a');
  device.cloud.disturb('/sync/auth/token', 'stall');
  const connecting = device.service.ensureTeamspaceSync();
  // The claim must begin while the other connection still hangs at its token, so the test waits
  // until that request has arrived.
  await soon(() => expect(device.cloud.received('POST', '/sync/auth/token')).toHaveLength(1));
  const claiming = device.service.claimLocalData();
  device.service.endLongWork();
  expect(await connecting).toMatchObject({ ok: true });
  expect(await claiming).toMatchObject({ ok: true });
  expect(await claim()).toMatchObject({ status: 'claimed', personalSyncEnabled: true });
  expect(inCloud()).toEqual(['a']);
});

test('a claim ends also while somebody never stops typing', async () => {
  await device.addNote('a');
  let isTyping = true;
  const claiming = device.service.claimLocalData().finally(() => {
    isTyping = false;
  });
  // Each round puts another change into the queue. A claim that waited for a wholly empty queue
  // might never end. The loop stops through `finally`, so a claim that fails ends it as well.
  for (let letter = 0; isTyping; letter++) {
    await device.store.execute('UPDATE note_components SET content_text = ?', [`${letter}`]);
  }
  expect(await claiming).toMatchObject({ ok: true });
  expect(inCloud()).toEqual(['a']);
});

test('a claim that lost the network is paused, and ends by itself once it is back', async () => {
  await device.addNote('a');
  device.cloud.disturb('/sync/auth/token', 'drop', 1000);
  device.cloud.disturb('/sync/upload-data', () => new Response('{}', { status: 422 }), 1);
  const claiming = device.service.claimLocalData();
  // The network comes back only after the claim has noted that it began; otherwise it might never
  // meet the failure.
  await soon(async () => expect((await claim()).status).toBe('claiming'));
  device.cloud.calm('/sync/auth/token');
  // Its result isn't checked, since it may have been paused by then. What counts is that the state
  // becomes 'claimed' without a second call.
  await claiming;
  await soon(async () => expect((await claim()).status).toBe('claimed'));
  expect(inCloud()).toEqual(['a']);
});

test.each(['/sync/auth/token', '/sync/stream'])(
  'nobody who leaves waits for a claim or for a cloud silent at %s, and all goes on later',
  async (silent) => {
    await device.addNote('a');
    device.cloud.disturb(silent, 'stall', 100);
    device.cloud.disturb('/sync/upload-data', 'stall', 100);
    const claiming = device.service.claimLocalData();
    // At least one request has to hang at the silent route before the account is left, or there
    // would be nothing to wait for.
    await soon(() => expect(device.cloud.received('POST', silent)).not.toHaveLength(0));
    const left = performance.now();
    device.service.endLongWork();
    expect(await claiming).toMatchObject({ ok: false });
    await device.restart();
    // The time covers the end of the claim and the restart together.
    expect(performance.now() - left).toBeLessThan(10_000);
    for (const route of [silent, '/sync/upload-data']) device.cloud.calm(route);
    await device.service.autoReconnect();
    expect(await claim()).toMatchObject({ status: 'claimed', lastError: null });
    expect(inCloud()).toEqual(['a']);
  },
);

test('damaged notes come back from a copy, also one from before sync, and are all in the cloud then', async () => {
  await device.addNote('a');
  await device.service.close();
  const { backupDir } = accountNotesPlace(device.storePath);
  mkdirSync(backupDir, { recursive: true });
  // Taken before the first claim, so this copy comes from a time when the notes had no cloud yet.
  keepPersonalNotes(device.storePath, path.join(backupDir, 'early.db'));
  renameSync(path.join(backupDir, 'early.db.restored'), path.join(backupDir, 'lecture_notes.copy.early.db'));
  await device.restart();
  await device.service.claimLocalData();
  // Now 'a' is gone from the cloud and 'b' is new there. After the damage 'a' can come only from
  // the copy, and has to go up again although it had been sent before.
  device.cloud.sync.remove('lecture_notes', 'a');
  device.cloud.sync.write(ANN, 'lecture_notes', 'b', { title: 'b' });
  await device.service.close();
  // Plain text in place of the database, so that it can't be opened as one.
  writeFileSync(device.storePath, 'no notes any more'.repeat(1000));

  // The message box answers at once with 0, so the restart doesn't wait for anybody.
  const care = {
    dialogs: { messageBox: async () => 0 },
    language: () => 'en' as const,
    restart: () => {},
  };
  await device.restart({ care });
  // Only 'a' is there before reconnecting, which shows that the notes came from the early copy and
  // not from the cloud.
  expect(await device.titles()).toEqual(['a']);
  await device.service.autoReconnect();
  await soon(async () => expect(await device.titles()).toEqual(['a', 'b']));
  expect(inCloud().sort()).toEqual(['a', 'b']);
});

test('while personal notes don’t sync, their changes are kept, once each, and come back as a note', async () => {
  await device.addNote('a');
  await device.store.execute(
    "INSERT INTO folders (id, name, path) VALUES ('physics', 'Physics', '/Physics')",
  );
  await device.store.execute("UPDATE lecture_notes SET folder_id = 'physics'");
  await device.service.claimLocalData();
  expect(await device.service.pausePersonalSync()).toMatchObject({ ok: true });
  for (const text of ['first', 'second', 'third']) {
    await device.store.execute('UPDATE note_components SET content_text = ?', [text]);
    // Waiting for an empty queue after each text makes sure that the three changes are set aside
    // one by one. They must still end up as a single item with the last text, 'third'.
    await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  }
  device.cloud.sync.write(ANN, 'lecture_notes', 'b', { title: 'b' });
  const { items } = await device.service.listUnappliedWrites();
  expect(items).toMatchObject([{ reason: 'personal_sync_disabled', table: 'note_components' }]);
  const id = items[0]?.id ?? '';
  expect((await device.service.previewUnappliedWrite(id)).fields).toMatchObject([
    { saved: 'third', matches: true },
  ]);
  const recovered = await device.service.recoverUnappliedWrite(id, ' Recovered ');
  // A second recovery of the same item gives back the first note, whatever title is asked for. The
  // first title is expected without the spaces around it.
  expect(await device.service.recoverUnappliedWrite(id, 'Again')).toEqual(recovered);
  expect(await device.titles()).toEqual(expect.arrayContaining(['a', 'Recovered']));
  expect(
    await device.store.getOptional('SELECT metadata FROM note_components WHERE note_id = ?', [
      recovered.noteId,
    ]),
  ).toMatchObject({ metadata: expect.stringContaining('rich-text') });
  // The cloud keeps the text from before the pause: neither the edits nor the recovered note have
  // gone up.
  expect(device.cloud.sync.rows('note_components')).toMatchObject([{ content_text: 'Text of a' }]);

  // Taking the note out of its folder has to reach the cloud as null. An upload that left out
  // empty values would keep 'physics' there.
  await device.store.execute('UPDATE lecture_notes SET folder_id = NULL');
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  await device.service.claimLocalData();
  // The second row belongs to the recovered note, and its content doesn't matter here.
  expect(device.cloud.sync.rows('note_components')).toMatchObject([{ content_text: 'third' }, {}]);
  expect((await device.service.listUnappliedWrites()).items).toEqual([]);
  expect(device.cloud.sync.rows('lecture_notes').find(({ id }) => id === 'a')?.folder_id).toBe(null);
  // 'b' was written in the cloud during the pause and may arrive only now.
  await soon(async () => expect(await device.titles()).toContain('b'));
});

test('notes of other devices that are only sent once more don’t count as missing in the cloud', async () => {
  await device.service.claimLocalData();
  for (const id of ['a', 'b']) {
    device.cloud.sync.write(ANN, 'lecture_notes', id, {
      title: id,
      updated_hlc: `${new Date().toISOString()}-0000`,
    });
  }
  await soon(async () => expect(await device.titles()).toEqual(['a', 'b']));
  await device.service.pausePersonalSync();
  await device.store.execute("UPDATE lecture_notes SET title = 'mine' WHERE id = 'b'");
  await soon(async () => expect((await device.service.listUnappliedWrites()).items).toHaveLength(1));
  // Five seconds ahead of the clock, so that 'theirs' is newer than the local 'mine' and wins when
  // both meet.
  const later = `${new Date(Date.now() + 5000).toISOString()}-0000`;
  device.cloud.sync.write(ANN, 'lecture_notes', 'b', { title: 'theirs', updated_hlc: later });
  await device.service.claimLocalData();
  await device.service.retryPersonalSync();
  await soon(async () => expect(await device.titles()).toEqual(['a', 'theirs']));
  const { items } = await device.service.listUnappliedWrites();
  // The claim queues 'a' as well, but nothing of it was changed here. Only the title 'mine', which
  // lost against the cloud, is listed.
  expect(items.map(({ rowId, operationJson }) => [rowId, JSON.parse(operationJson).opData.title])).toEqual([
    ['b', 'mine'],
  ]);
});

test('nothing counts as missing in the cloud that has arrived there, though the answer was lost', async () => {
  await device.service.claimLocalData();
  await device.service.disconnect();
  await device.addNote('a');
  // Made while disconnected, so the queue holds the new note and later changes to the same rows,
  // and all of them go up on connecting.
  await device.store.execute("UPDATE lecture_notes SET title = 'b', is_favorite = 1");
  await device.store.execute("UPDATE note_components SET content_text = 'more'");
  // Orvo ends, or the line breaks, right after the cloud has taken all of it.
  device.cloud.disturb('/sync/upload-data', 'cut');
  await device.service.connect();
  // The restart must come after the cloud has the last text. The device never got an answer, so it
  // still has the changes to send and sends them a second time.
  await soon(() =>
    expect(device.cloud.sync.rows('note_components')).toMatchObject([{ content_text: 'more' }]),
  );
  await device.restart();
  await device.service.connect();
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  await soon(async () => expect((await device.service.listUnappliedWrites()).items).toEqual([]));
});

test('of a note that didn’t sync nothing counts as missing in the cloud once it is in a team space', async () => {
  device.cloud.sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN] });
  await device.service.ensureTeamspaceSync();
  await soon(async () =>
    expect(await device.store.getAll('SELECT id FROM channels')).toEqual([{ id: 'team' }]),
  );
  await device.addNote('a');
  const heldBack = async () => (await device.service.listUnappliedWrites()).items;
  // Two items are the note itself and its component, held back because personal notes were never
  // claimed.
  await soon(async () => expect(await heldBack()).toHaveLength(2));
  await device.run(() => new TeamspacesRepository().moveNoteToSpace('a', 'team', device.accountId));
  // In the team space the note syncs without a claim, so its component appears in the cloud and
  // both items have to vanish.
  await soon(() => expect(inCloud('note_components')).toEqual(['a text']));
  await soon(async () => expect(await heldBack()).toEqual([]));
});

test('deleting the cloud’s data leaves all notes here, and those of a team in the cloud', async () => {
  device.cloud.sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN] });
  await device.addNote('own');
  await device.service.claimLocalData();
  await soon(async () =>
    expect(await device.store.getAll('SELECT id FROM channels')).toEqual([{ id: 'team' }]),
  );
  // Not sent yet.
  device.cloud.disturb('/sync/upload-data', 'drop', 1000);
  // Uploads fail at this point, so 'ours' is still waiting in the queue when the deletion is asked
  // for. It belongs to the team and must not be lost with the personal notes.
  await device.store.execute(
    "INSERT INTO lecture_notes (id, title, lecture_date, channel_id) VALUES ('ours', 'ours', '2026-03-02', 'team')",
  );
  // The first attempt fails, and the user has turned sync on again before the next one.
  device.cloud.disturb('/sync/delete-all', 'drop');
  expect(await device.service.disconnectAndDeleteCloud()).toMatchObject({ ok: false });
  // The failed deletion is remembered with its time, to be tried again later.
  expect(await claim()).toMatchObject({ status: 'never', cloudDeletionPendingAt: expect.any(String) });
  device.cloud.calm('/sync/upload-data');
  await device.service.claimLocalData();
  // The new claim has to cancel the remembered deletion, or that would remove the notes just sent.
  expect(await claim()).toMatchObject({ status: 'claimed', cloudDeletionPendingAt: null });
  await device.store.execute(
    "INSERT INTO lecture_notes (id, title, lecture_date, channel_id) VALUES ('late', 'late', '2026-03-02', 'team')",
  );
  expect(await device.service.disconnectAndDeleteCloud()).toMatchObject({ ok: true });
  await soon(() => expect(inCloud()).toEqual(['ours', 'late']));
  // The claim remains, because team notes go on syncing; only the personal part is switched off.
  // 'own' is gone from the cloud but still on the device.
  expect(await claim()).toMatchObject({ status: 'claimed', personalSyncEnabled: false });
  expect(await device.titles()).toEqual(['late', 'ours', 'own']);
});
