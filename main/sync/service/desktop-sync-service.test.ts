/*
 * A whole sync service runs here on a test device against a cloud that the tests can disturb,
 * delay or make refuse changes. Local writes go into the store and from there into ps_crud, the
 * engine's queue of changes to send; the tests then compare the rows in the cloud with those on
 * the device. An empty ps_crud means that each change was dealt with, which may also mean refused
 * or held back, so the cloud's rows are checked separately. A disturbance has to be set before the
 * write that should meet it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { onStoreChange } from '#main/database/store/store-changes.ts';
import { TeamspacesRepository } from '#main/notes/spaces/teamspaces-repository.ts';
import { CHECKPOINT_PATIENCE_MS } from '../constants.ts';
import { ANN, createTestDevice, type TestDevice } from './test-device.ts';

let device: TestDevice;

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
});
afterEach(async () => {
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Repeats the check until it stops throwing, for at most 15 seconds. Both directions of sync work
 * in the background, so their results can't be expected right after a call.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000, interval: 20 });

const inCloud = (table = 'lecture_notes') => device.cloud.sync.rows(table);

test('notes go up with the claim, and then both ways', async () => {
  await device.addNote('a', 'Physics');
  // Earlier programs left rows without an id.
  await device.store.execute("INSERT INTO folders (name, path) VALUES ('Old', '/Old')");
  const claimed = await device.service.claimLocalData();
  // Three rows: the note, its text component and the folder, which needs an id before it can go
  // up.
  expect(claimed).toMatchObject({ ok: true, claim: { rowsClaimed: 3 } });
  expect(inCloud('folders')).toMatchObject([{ name: 'Old' }]);
  expect((await device.service.listUnappliedWrites()).items).toEqual([]);
  const physics = { id: 'a', title: 'Physics', user_id: device.accountId, is_favorite: 0 };
  // There is no waiting here: when the claim returns, its rows are in the cloud already.
  expect(inCloud()).toMatchObject([physics]);

  await device.addNote('b', 'Maths');
  await soon(() => expect(inCloud()).toHaveLength(2));
  // Another program may leave out what it doesn't know.
  device.cloud.sync.write(ANN, 'lecture_notes', 'c', { title: 'Written elsewhere', type: 'of tomorrow' });
  // Just the title is sent, and the other fields of the note stay as they are.
  device.cloud.sync.write(ANN, 'lecture_notes', 'a', { title: 'Renamed elsewhere' });
  await soon(async () =>
    expect(await device.titles()).toEqual(['Renamed elsewhere', 'Maths', 'Written elsewhere']),
  );
});

test('nothing counts as edited because it has come back from the cloud', async () => {
  await device.addNote('a');
  // The stamps are set far back before the claim. Were the row's upload or return taken for an
  // edit, they would jump to the present.
  await device.store.execute("UPDATE lecture_notes SET updated_at = '2020-01-01', updated_hlc = '2020'");
  const read = () => device.store.getOptional('SELECT user_id, updated_at, updated_hlc FROM lecture_notes');
  await device.service.claimLocalData();
  // The account's id in the row shows that the claim has reached it; before that, unchanged stamps
  // would prove nothing.
  await soon(async () => expect(await read()).toMatchObject({ user_id: device.accountId }));
  expect(await read()).toMatchObject({ updated_at: '2020-01-01', updated_hlc: '2020' });
});

test('windows hear what others wrote, and not what only comes back', async () => {
  await device.service.claimLocalData();
  const told: string[][] = [];
  const stop = onStoreChange(({ tables, noteIds }) => {
    // Adding a note writes its component too. Without this condition, changes to other tables
    // would add entries of their own.
    if (tables.includes('lecture_notes')) told.push([...noteIds]);
  });
  await device.addNote('a');
  await soon(() => expect(inCloud('note_components')).toHaveLength(1));
  device.cloud.sync.write(ANN, 'lecture_notes', 'b', { title: 'b' });
  await soon(async () => expect(await device.titles()).toEqual(['a', 'b']));
  // The note "a" is told once, for the local write. Had its return from the cloud been told as
  // well, there would be a second ['a'] in the list.
  await soon(() => expect(told).toEqual([['a'], ['b']]));
  stop();
});

test('what was written without a network goes up after a restart, each text once', async () => {
  await device.addNote('a');
  await device.service.claimLocalData();
  device.cloud.disturb('/sync/upload-data', 'drop', 1000);
  // Each text has a little over 10,000 characters, and its number in front tells which one has
  // arrived.
  const text = (time: number) => `${time} ${'x'.repeat(10_000)}`;
  for (let time = 1; time <= 20; time++) {
    await device.store.execute('UPDATE note_components SET content_text = ?', [text(time)]);
  }
  const waiting = await device.store.getAll<{ size: number }>('SELECT length(data) AS size FROM ps_crud');
  // Twenty whole texts would take about 200,000 characters. The limit has room for two of them,
  // about 20,000, but not for three, so older texts must leave the queue when newer ones come.
  expect(waiting.reduce((sum, { size }) => sum + size, 0)).toBeLessThan(25_000);
  await device.restart();
  // The network returns while nothing is connected, so what goes up now must come from the queue
  // in the store.
  device.cloud.calm('/sync/upload-data');
  await device.service.autoReconnect();
  await soon(() => expect(inCloud('note_components')).toMatchObject([{ content_text: text(20) }]));
});

test('with a network again all goes on at once, however often it has failed before', async () => {
  await device.service.claimLocalData();
  device.cloud.disturb('/sync/upload-data', 'drop', 1000);
  await device.addNote('a');
  const uploads = () => device.cloud.received('POST', '/sync/upload-data').length;
  // At least one attempt has to fail first, so that the engine is in its pause before the next
  // one.
  await soon(() => expect(uploads()).toBeGreaterThan(0));
  device.cloud.calm('/sync/upload-data');
  const streams = device.cloud.received('POST', '/sync/stream').length;
  await device.service.renewConnection();
  // This wait has the short default limit of one second instead of the 15 of soon. An upload that
  // merely sat out its pause could pass the longer one.
  await vi.waitFor(() => expect(inCloud()).toHaveLength(1));
  // A further request for the stream shows that the download was connected anew too, and not just
  // the upload tried again.
  expect(device.cloud.received('POST', '/sync/stream').length).toBeGreaterThan(streams);
});

test('a change that the cloud refuses holds up no other, and is kept', async () => {
  await device.service.claimLocalData();
  device.cloud.sync.refuseUploads(({ opData }) => opData.title === 'Poison');
  // The refused note stands in the middle, so the test sees that "c" and "d" get past it.
  for (const title of ['a', 'b', 'Poison', 'c', 'd']) await device.addNote(title);
  await soon(() => expect(inCloud().map(({ title }) => title)).toEqual(['a', 'b', 'c', 'd']));
  const { items } = await device.service.listUnappliedWrites();
  expect(items).toMatchObject([{ table: 'lecture_notes', rowId: 'Poison', reason: 'server_rejected' }]);
  device.cloud.sync.write(ANN, 'lecture_notes', 'e', { title: 'e' });
  // The engine applies nothing from the cloud while local changes wait in its queue. That "e"
  // arrives shows that the refused change no longer blocks it.
  await soon(async () => expect(await device.titles()).toContain('e'));
  // It is opened and saved again, with nothing changed.
  await device.store.execute("UPDATE lecture_notes SET updated_at = 'later' WHERE id = 'Poison'");
  // The second edit touches a row that the cloud doesn't have. It has to leave the queue as well,
  // or "f" would never come down.
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  device.cloud.sync.write(ANN, 'lecture_notes', 'f', { title: 'f' });
  await soon(async () => expect(await device.titles()).toContain('f'));
  // Nor is the user's own note taken for one that was deleted in the cloud.
  expect(await device.titles()).toContain('Poison');
  // A row that is here but not in the cloud could look like one deleted there, so it must not be
  // marked for removal.
  expect(await device.store.getAll('SELECT row_id FROM pending_sync_removals')).toEqual([]);
});

test('a note that is moved while somebody writes in it takes their words along', async () => {
  for (const id of ['lab', 'choir']) device.cloud.sync.addTeamSpace({ id, name: id, members: [ANN] });
  await device.service.claimLocalData();
  // Both spaces must have arrived as channels before a note can be moved into them.
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM channels')).toHaveLength(2));
  const move = (to: string) =>
    device.run(() => new TeamspacesRepository().moveNoteToSpace('a', to, device.accountId));
  await device.addNote('a');
  await move('lab');
  await soon(() => expect(inCloud('note_components')).toMatchObject([{ space_id: 'lab' }]));
  // The first move is finished, so the second one starts from a note that the cloud knows in
  // "lab".
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));

  // Written before the move, of which this device hasn't heard then, and after it; their clock is a little ahead.
  await device.service.disconnect();
  device.cloud.sync.write(ANN, 'lecture_notes', 'a', { title: 'Theirs' });
  await move('choir');
  // Two seconds ahead, so these words count as later than the move, although they are written to
  // the component while it is still in "lab".
  const updated_hlc = `${new Date(Date.now() + 2000).toISOString()}-0000`;
  device.cloud.sync.write(ANN, 'note_components', 'a text', { content_text: 'Their words', updated_hlc });
  await device.service.connect();
  await soon(async () => expect(await device.titles()).toEqual(['Theirs']));
  // The move decides the space and the other writer the title: neither overwrites the whole row.
  expect(inCloud()).toMatchObject([{ space_id: 'choir', title: 'Theirs' }]);
  expect(inCloud('note_components')).toMatchObject([{ space_id: 'choir', content_text: 'Their words' }]);
  expect((await device.service.listUnappliedWrites()).items).toEqual([]);
});

test('when the cloud refuses everything the status says so, until something gets through', async () => {
  await device.service.claimLocalData();
  // That it was right to refuse one change doesn't make it right about all later ones.
  device.cloud.sync.refuseUploads(({ id }) => id === 'Poison');
  for (const id of ['Poison', 'good']) await device.addNote(id);
  // The queue is empty because "Poison" was set aside and "good" went through. One upload has thus
  // succeeded before everything is refused.
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  device.cloud.sync.refuseUploads(() => true);
  for (const id of ['a', 'b']) await device.addNote(id);
  const flow = async () => (await device.service.getStatus()).dataFlowError?.upload;
  let looks = 0;
  const past = vi.spyOn(Date, 'now');
  await soon(async () => {
    // Half a minute lies between two looks of the user.
    past.mockReturnValue(Date.UTC(2030, 0) + looks++ * 40_000);
    expect(await flow()).toContain('HTTP 422');
  });
  // The real clock has to be back before the next notes are written, or their stamps would lie in
  // 2030.
  past.mockRestore();
  // While everything is refused, "a" and "b" stay in the queue and are not set aside as bad
  // changes.
  expect((await device.service.listUnappliedWrites()).items).toMatchObject([{ rowId: 'Poison' }]);

  device.cloud.sync.refuseUploads(({ id }) => id === 'a');
  await device.addNote('c');
  // Now that others get through, "b" goes up after all, and "a" alone is set aside.
  await soon(() => expect(inCloud().map(({ id }) => id)).toEqual(['good', 'b', 'c']));
  expect((await device.service.listUnappliedWrites()).items).toMatchObject([
    { rowId: 'a' },
    { rowId: 'Poison' },
  ]);
});

test('nobody’s own notes go up before that was asked for, also while team spaces are being connected', async () => {
  expect(await device.service.connect()).toMatchObject({ ok: true });
  await device.addNote('a');
  // The queue empties although nothing was sent. The note must not be lost by this: the claim
  // below still brings it up.
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  expect(inCloud()).toEqual([]);
  await device.service.claimLocalData();
  expect(inCloud()).toMatchObject([{ id: 'a' }]);
});

test('a note that is moved before it has come back from the cloud overwrites nothing there', async () => {
  device.cloud.sync.addTeamSpace({ id: 'lab', name: 'lab', members: [ANN] });
  await device.service.claimLocalData();
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM channels')).toHaveLength(1));
  // The cloud takes uploads as before but is late in sending rows back, so the device doesn't see
  // its own note return.
  device.cloud.sync.delay(60_000);
  await device.addNote('a');
  await soon(() => expect(inCloud('note_components')).toHaveLength(1));
  await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  await device.service.disconnect();
  // Which rows are still on their way has to be known after a restart too, so it can't be kept in
  // memory alone.
  await device.restart();
  device.cloud.sync.delay(0);
  device.cloud.sync.write(ANN, 'note_components', 'a text', { content_text: 'Their words' });
  // The device moves the component without knowing of "Their words". Sending its own old text
  // along would overwrite them.
  await device.run(() => new TeamspacesRepository().moveNoteToSpace('a', 'lab', device.accountId));
  await device.service.autoReconnect();
  await soon(() =>
    expect(inCloud('note_components')).toMatchObject([{ space_id: 'lab', content_text: 'Their words' }]),
  );
  expect(inCloud()).toMatchObject([{ space_id: 'lab', title: 'a' }]);

  // A deleted cloud has none of it any more.
  await device.service.disconnectAndDeleteCloud();
  expect(await device.store.getAll('SELECT * FROM desktop_sync_arriving_rows')).toEqual([]);
});

test('a letter that no database takes holds up nothing', async () => {
  await device.service.claimLocalData();
  await device.addNote('a', 'Slide\0s');
  await device.addNote('b');
  // The character \0 is left out, so "Slide\0s" arrives as "Slides", and "b" behind it isn't held
  // up.
  await soon(() => expect(inCloud().map(({ title }) => title)).toEqual(['Slides', 'b']));
  await soon(async () => expect(await device.titles()).toEqual(['Slides', 'b']));
});

test('a service that counts anew after a rebuild is asked anew, and goes on', async () => {
  await device.service.claimLocalData();
  // The notes go up one after the other, each with an empty queue at the end, so the service has
  // counted several writes before it is rebuilt.
  for (const id of ['a', 'b']) {
    await device.addNote(id);
    await soon(async () => expect(await device.store.getAll('SELECT 1 FROM ps_crud')).toEqual([]));
  }
  device.cloud.sync.delay(60_000);
  const asked = () => device.cloud.received('GET', '/write-checkpoint2.json').length;
  const before = asked();
  await device.addNote('c');
  // The device has asked for its checkpoint after sending "c" and now waits for a number that the
  // delayed cloud doesn't reach.
  await soon(() => expect(asked()).toBeGreaterThan(before));
  // Its minute passes at once.
  const wait = setTimeout;
  // Just the wait of CHECKPOINT_PATIENCE_MS is cut to one second; other timers keep their length.
  // The real setTimeout was kept beforehand, since the mock would otherwise call itself.
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((
    work: (...args: unknown[]) => void,
    ms?: number,
    ...args: unknown[]
  ) => wait(work, ms === CHECKPOINT_PATIENCE_MS ? 1000 : ms, ...args)) as typeof setTimeout);
  device.cloud.sync.delay(0);
  device.cloud.sync.rebuild();
  device.cloud.sync.write(ANN, 'lecture_notes', 'd', { title: 'd' });
  // "d" comes down only once the old number is given up and a new one asked for. The other three
  // must still be here after that.
  await soon(async () => expect(await device.titles()).toEqual(['a', 'b', 'c', 'd']));
});
