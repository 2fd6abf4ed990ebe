import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { PDFArray, PDFDict, PDFDocument, PDFName, PDFNumber } from 'pdf-lib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getAudioRecordingService } from '#main/audio/encoding/live-encoder.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { refreshFileArtifactsAfterWrite } from '#main/notes/files/file-artifacts.ts';
import { connectSystemTrash } from '#main/notes/files/file-disposal.ts';
import { removeUnrecordedFiles } from '#main/notes/files/stored-files.ts';
import { saveAnnotatedPdf } from '#main/notes/slides/annotated-pdf.ts';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { ANN, createTestDevice, type TestDevice } from '../service/test-device.ts';
import { holdBack } from './failures.ts';
import { readReferences } from './references.ts';
import { TransferLane } from './transfer-lane.ts';

/**
 * Made anew before each test; the helpers below read it when they are called, so none of them may
 * run outside a test.
 */
let device: TestDevice;
/**
 * The tests spy on isActive of this very object, which works only as long as the device asks the
 * same one.
 */
const recorder = getAudioRecordingService();

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
  await device.addNote('note');
});
afterEach(async () => {
  // Removed before the mocks are restored, so whatever it still logs while closing stays silent.
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Tries again every 20 ms until the check stops throwing, for up to 15 seconds. A check that holds
 * from the start passes at once, so it can't prove that something stays away.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000, interval: 20 });
/**
 * The text is repeated to fill the buffer: four letters fit 50,000 times into 200,000 bytes. So
 * the first four bytes tell which content a file has, while two such files differ in hash but not
 * in size.
 */
const bytesOf = (text: string) => Buffer.alloc(200_000, text);
const hashOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');
const keyOf = (id: string) => `sync-blobs/v1/users/${device.accountId}/files/${id}`;

async function addRecording(
  name: string,
  bytes: Buffer,
  note = 'note',
): Promise<{ file: string; id: string; ref: string }> {
  const file = path.join(device.storageRoot, 'recordings', name);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, bytes);
  const component = { note_id: note, component_type: 'recording', title: name } as const;
  // Goes through the repository inside the account, as the program itself adds a file, so that the
  // sync hears of it.
  const row = await device.run(() =>
    new NoteComponentsRepository().createNoteComponentWithFile(component, file),
  );
  return { file, id: String(row?.id), ref: String(row?.file_ref_id) };
}

/** What another device has recorded, sent, and may have changed since. */
async function sendFromElsewhere(
  id: string,
  bytes: Buffer,
  { isMissing = false, ...row }: Record<string, unknown> = {},
) {
  // The bytes go before the row: a device that hears of the row may ask for them at once.
  if (!isMissing) await device.cloud.objects.write(keyOf(id), bytes);
  // The given columns come last and win over these defaults. The default name climbs out of its
  // folder on purpose, so each download that keeps it also tests that placeOf takes no path from
  // it.
  device.cloud.sync.write(ANN, 'file_refs', id, {
    kind: 'recording',
    r2_key: keyOf(id),
    content_hash: hashOf(bytes),
    size_bytes: bytes.length,
    mime_type: 'audio/mpeg',
    original_name: '../../lecture.mp3',
    ...row,
  });
  // Without a component nothing in the note would show the file. Its id is derived from that of
  // the file, so a second call for the same file changes the same component.
  device.cloud.sync.write(ANN, 'note_components', `${id} component`, {
    note_id: 'note',
    component_type: String(row.kind ?? 'recording'),
    title: 'Lecture',
    file_ref_id: id,
  });
}

/** As the player finds it. */
async function fileOf(componentId: string): Promise<string | null> {
  // Joined by inode, so this finds a path only once the component is tied to a file that is
  // recorded here.
  const row = await device.store.getOptional<{ file_path: string }>(
    'SELECT file_path FROM note_components JOIN file_metadata ON inode = file_inode WHERE id = ?',
    [componentId],
  );
  return row?.file_path ?? null;
}
const playable = async (componentId: string) => {
  const file = await fileOf(componentId);
  // Null stands for both cases: no file is recorded for the component, or the recorded one is gone
  // from the disk.
  return file && existsSync(file) ? readFileSync(file).subarray(0, 4).toString() : null;
};
/**
 * Looks at the row in the cloud, not at the device's own copy of it.
 */
const rowOf = (id: string) => device.cloud.sync.rows('file_refs').find((row) => row.id === id);

test('what is recorded goes up once its row has, and again after each change', async () => {
  await device.service.claimLocalData();
  const { file, ref } = await addRecording('a.mp3', bytesOf('one '));
  // The key with the account in it marks bytes that have arrived; until then the row carries the
  // one with __local__.
  await soon(() => expect(rowOf(ref)).toMatchObject({ r2_key: keyOf(ref), size_bytes: 200_000 }));
  expect(hashOf(await device.cloud.objects.read(keyOf(ref)))).toBe(rowOf(ref)?.content_hash);
  expect(device.cloud.received('POST', '/sync/blobs/upload-url')).toHaveLength(1);

  // Of the same length: only the hash tells them apart. It changes again while it is on its way.
  device.cloud.objects.disturb('PUT', 'stall');
  writeFileSync(file, bytesOf('two '));
  await device.run(() => refreshFileArtifactsAfterWrite(file));
  // The first upload and the stalled one. Waiting for the second makes sure that the restart cuts
  // it off midway.
  await soon(() => expect(device.cloud.objects.transfers).toHaveLength(2));
  await device.restart();
  // Written while the device is not connected yet, so the upload after the reconnect has to read
  // the file anew instead of going on with "two ".
  writeFileSync(file, bytesOf('six '));
  await device.run(() => refreshFileArtifactsAfterWrite(file));
  await device.service.autoReconnect();
  await soon(async () =>
    expect((await device.cloud.objects.read(keyOf(ref))).subarray(0, 4).toString()).toBe('six '),
  );
  await soon(() =>
    expect(rowOf(ref)).toMatchObject({ r2_key: keyOf(ref), content_hash: hashOf(bytesOf('six ')) }),
  );
});

test('while a claim sends many files others arrive, and whoever leaves waits for none', async () => {
  // Recorded before the claim, so that the claim has a file to send.
  const { ref } = await addRecording('long.mp3', bytesOf('one '));
  device.cloud.objects.disturb('PUT', 'stall');
  // Not awaited: its upload stalls, and the download below has to arrive while it hangs.
  const claiming = device.service.claimLocalData();
  await soon(() => expect(device.cloud.objects.transfers).toHaveLength(1));
  await sendFromElsewhere('r1', bytesOf('two '));
  await soon(async () => expect(await playable('r1 component')).toBe('two '));
  device.service.endLongWork();
  // Giving up the wait fails this call only. After the restart the claim counts as done, and the
  // file goes up in the background.
  expect(await claiming).toMatchObject({ ok: false });
  await device.restart();
  await device.service.autoReconnect();
  expect((await device.service.getStatus()).claim.status).toBe('claimed');
  await soon(() => expect(rowOf(ref)).toMatchObject({ r2_key: keyOf(ref) }));
});

test('what another device has recorded can be played, whatever happens on the way', async () => {
  await device.service.claimLocalData();
  device.cloud.objects.disturb('GET', 'stall');
  await sendFromElsewhere('r1', bytesOf('one '));
  await soon(() => expect(device.cloud.objects.transfers[0]?.bytes).toBeGreaterThan(0));
  // The half-received file already lies in the folder, yet the component doesn't point to it:
  // fetchFile takes it in only after size and hash have been checked.
  await soon(() => expect(readdirSync(path.join(device.storageRoot, 'recordings'))).toHaveLength(1));
  expect(await playable('r1 component')).toBe(null);
  await device.restart();
  await device.service.autoReconnect();
  await soon(async () => expect(await playable('r1 component')).toBe('one '));
  // The plain name shows that the restart cleared the partial file away. Had it still been there,
  // freePlace would have put a time behind "r1".
  expect(await fileOf('r1 component')).toBe(path.join(device.storageRoot, 'recordings', 'r1.mp3'));

  // Recorded further there. Until the new one is here the old one plays.
  await sendFromElsewhere('r1', bytesOf('two '));
  await soon(async () => expect(await playable('r1 component')).toBe('two '));
  await soon(() => expect(readdirSync(path.join(device.storageRoot, 'recordings'))).toHaveLength(1));
  // Nothing was sent from here, and nothing more is fetched.
  expect(device.cloud.received('POST', '/sync/blobs/upload-url')).toEqual([]);
  // One for the stalled download, one for its repeat and one for the newer recording.
  expect(device.cloud.received('POST', '/sync/blobs/download-url')).toHaveLength(3);

  // The user has tidied up.
  rmSync(String(await fileOf('r1 component')));
  // Nothing announces a deleted file. The look at all files that comes with a start finds it
  // missing and fetches it again.
  await device.restart();
  await device.service.autoReconnect();
  await soon(async () => expect(await playable('r1 component')).toBe('two '));
});

test('bytes that the cloud has lost come from the device that has them', async () => {
  await device.service.claimLocalData();
  await sendFromElsewhere('r1', bytesOf('one '), { isMissing: true });
  // fetchFile found no bytes under the key and put the __local__ key into the row, which asks the
  // devices that have them to send them.
  await soon(() => expect(rowOf('r1')?.r2_key).toBe('sync-blobs/v1/users/__local__/files/r1'));
  const { ref } = await addRecording('own.mp3', bytesOf('own '));
  await soon(() => expect(rowOf(ref)?.r2_key).toBe(keyOf(ref)));
  device.cloud.objects.lose(keyOf(ref));
  // Plays another device that missed the bytes and asks for them in the same way.
  device.cloud.sync.write(ANN, 'file_refs', ref, { r2_key: `sync-blobs/v1/users/__local__/files/${ref}` });
  await soon(() => expect(rowOf(ref)?.r2_key).toBe(keyOf(ref)));
  // The bytes of r1 are on no device here, so its key stays empty.
  expect(device.cloud.objects.keys()).toEqual([keyOf(ref)]);
});

test('of two devices the one with the newer bytes is heard, and nothing goes before they are here', async () => {
  await device.service.claimLocalData();
  // Collects names in the order in which files go to the trash; the checks below compare the whole
  // list.
  const trashed: string[] = [];
  connectSystemTrash(async (file) => void trashed.push(path.basename(file)));
  const { id, ref, file } = await addRecording('own.mp3', bytesOf('one '));
  await soon(() => expect(rowOf(ref)?.r2_key).toBe(keyOf(ref)));

  // Ten minutes were cut out on another device, which hasn't sent the rest yet.
  const shorter = bytesOf('two ').subarray(0, 100_000);
  const change = { content_hash: hashOf(shorter), size_bytes: shorter.length };
  const local = `sync-blobs/v1/users/__local__/files/${ref}`;
  device.cloud.sync.write(ANN, 'file_refs', ref, { ...change, r2_key: local });
  // The new row has to be here before the restart. From then on the file on disk no longer matches
  // its row, which is the state that the cleanup must survive.
  await soon(async () =>
    expect(await device.store.getOptional('SELECT size_bytes FROM file_refs')).toEqual({
      size_bytes: 100_000,
    }),
  );
  await device.restart();
  // The old file is the sole copy that can be played, so the cleanup must leave it alone.
  await device.run(removeUnrecordedFiles);
  await device.service.autoReconnect();
  // Still the __local__ key: the device must not answer the request with its older, longer bytes.
  await soon(() => expect(rowOf(ref)?.r2_key).toBe(local));
  expect(await playable(id)).toBe('one ');

  await device.cloud.objects.write(keyOf(ref), shorter);
  device.cloud.sync.write(ANN, 'file_refs', ref, { r2_key: keyOf(ref) });
  await soon(async () => expect(await playable(id)).toBe('two '));
  // What was cut out can be found again.
  await soon(() => expect(trashed).toEqual([path.basename(file)]));
  // The count from the first upload hasn't moved, so the outdated bytes were not sent again.
  expect(device.cloud.received('POST', '/sync/blobs/upload-url')).toHaveLength(1);

  // Orvo died before it had noted what was drawn here.
  const changed = String(await fileOf(id));
  writeFileSync(changed, bytesOf('six '));
  // Set by hand, without refreshFileArtifactsAfterWrite, so no change is announced. The look at
  // all files after the restart has to notice it.
  await device.store.execute('UPDATE file_metadata SET hash_sha256 = ?, file_size = 200000', [
    hashOf(bytesOf('six ')),
  ]);
  await device.restart();
  await device.service.autoReconnect();
  await soon(() =>
    expect(rowOf(ref)).toMatchObject({ r2_key: keyOf(ref), content_hash: hashOf(bytesOf('six ')) }),
  );

  // Recorded further on both: the longer one plays, and what only this one has can be found again.
  device.cloud.disturb('/sync/blobs/upload-url', 'drop', 1000);
  writeFileSync(changed, Buffer.alloc(300_000, 'own '));
  await device.run(() => refreshFileArtifactsAfterWrite(changed));
  // The row has gone up but its bytes can't, so both sides now hold a version that the other
  // lacks.
  await soon(() => expect(rowOf(ref)).toMatchObject({ r2_key: local, size_bytes: 300_000 }));
  await sendFromElsewhere(ref, Buffer.alloc(400_000, 'ten '));
  await soon(async () => expect(await playable(id)).toBe('ten '));
  // Size alone wouldn't save the old file, as 300,000 bytes are fewer than 400,000. It goes to the
  // trash because it differs from the version last in step with the cloud.
  await soon(() => expect(trashed).toEqual([path.basename(file), path.basename(changed)]));
});

/** With a line at this height, or the heights of all lines. */
async function drawOn(pdf: Uint8Array, height: number): Promise<Buffer> {
  const document = await PDFDocument.load(pdf);
  // The second number of the rectangle is the height, which linesOf reads back to tell the
  // drawings apart.
  const line = { Type: 'Annot', Subtype: 'Square', Rect: [10, height, 90, height + 1] };
  document.getPage(0).node.addAnnot(document.context.register(document.context.obj(line)));
  return Buffer.from(await document.save());
}
async function linesOf(pdf: Uint8Array): Promise<(number | undefined)[]> {
  const annotations = (await PDFDocument.load(pdf)).getPage(0).node.Annots();
  const rects = annotations
    ?.asArray()
    .map((_, index) => annotations.lookup(index, PDFDict).lookup(PDFName.of('Rect'), PDFArray));
  // Sorts as text, which matches the order of numbers only while all heights have three digits.
  return (rects ?? []).map((rect) => rect.lookup(1, PDFNumber).asNumber()).sort();
}

test('slides that are drawn on here and elsewhere get both drawings on all devices', async () => {
  await device.service.claimLocalData();
  const slides = await drawOn(makePdf(['Gravity']), 100);
  const kind = { kind: 'slides', mime_type: 'application/pdf', original_name: 'Forces.pdf' };
  await sendFromElsewhere('s1', slides, kind);
  await soon(async () => expect(await playable('s1 component')).toBe('%PDF'));

  // What is drawn here goes up once that pauses; meanwhile the other device has sent its own.
  const ours = await drawOn(slides, 200);
  // Saved without refreshFileArtifactsAfterWrite, so the upload isn't prompted yet and the other
  // device's version comes in between.
  await device.run(() => saveAnnotatedPdf('note', 's1 component', ours));
  await sendFromElsewhere('s1', await drawOn(slides, 300), kind);
  // The cloud gets [100, 200, 300] from this device: it joins its 200 with the 300 that it fetched
  // and sends the result.
  await soon(async () =>
    expect(await linesOf(await device.cloud.objects.read(keyOf('s1')))).toEqual([100, 200, 300]),
  );
  expect(await linesOf(readFileSync(String(await fileOf('s1 component'))))).toEqual([100, 200, 300]);
  await soon(() => expect(rowOf('s1')?.r2_key).toBe(keyOf('s1')));
  // Reads row and bytes anew on each try, as they arrive one after the other and may disagree for
  // a moment.
  await soon(async () =>
    expect(rowOf('s1')?.content_hash).toBe(hashOf(await device.cloud.objects.read(keyOf('s1')))),
  );
  // Both at the same moment: the cloud refuses our row.
  const both = await drawOn(readFileSync(String(await fileOf('s1 component'))), 600);
  // Remembered so that the wait below looks at later transfers and isn't met by an earlier one
  // that is done.
  const transfers = device.cloud.objects.transfers.length;
  await device.run(async () =>
    refreshFileArtifactsAfterWrite(await saveAnnotatedPdf('note', 's1 component', both)),
  );
  await soon(() =>
    expect(device.cloud.objects.transfers.slice(transfers).some(({ isDone }) => isDone)).toBe(true),
  );
  // Five seconds ahead of the clock, so the row from elsewhere counts as newer than the one this
  // device has just written.
  const later = `${new Date(Date.now() + 5000).toISOString()}-0000`;
  // This version has only 100 and 700. The result must still hold 200, 300 and 600, which are now
  // left on this device alone.
  await sendFromElsewhere('s1', await drawOn(slides, 700), { ...kind, updated_hlc: later });
  await soon(async () =>
    expect(await linesOf(await device.cloud.objects.read(keyOf('s1')))).toEqual([100, 200, 300, 600, 700]),
  );
  // The window had this on its way before it could see what came.
  const late = await drawOn(ours, 400);
  // These bytes hold 100, 200 and 400. A plain overwrite would lose 300, 600 and 700; fetchFile
  // has noted the component in unseenSlides, so the save has to add to what is there.
  await device.run(() => saveAnnotatedPdf('note', 's1 component', late));
  expect(await linesOf(readFileSync(String(await fileOf('s1 component'))))).toEqual([
    100, 200, 300, 400, 600, 700,
  ]);
  // Every version that was replaced on the way has been removed.
  expect(readdirSync(path.join(device.storageRoot, 'slides'))).toHaveLength(1);
});

test('only files of team spaces go up while personal notes stay here', async () => {
  device.cloud.sync.addTeamSpace({ id: 's1', name: 'Physics', members: [ANN] });
  expect(await device.service.ensureTeamspaceSync()).toMatchObject({ ok: true });
  // The membership has to arrive before a note is put into the space.
  await soon(async () => expect(await device.store.getAll('SELECT id FROM channel_members')).toHaveLength(1));
  await device.store.execute(
    "INSERT INTO lecture_notes (id, title, lecture_date, channel_id) VALUES ('team', 'Team', '2026-03-02', 's1')",
  );
  // Belongs to a personal note and is added first, so it would be first in line if it were let
  // through.
  await addRecording('own.mp3', bytesOf('own '));
  const { ref } = await addRecording('team.mp3', bytesOf('team'), 'team');
  await soon(() => expect(rowOf(ref)?.r2_key).toBe(keyOf(ref)));
  await device.restart();
  await device.service.autoReconnect();
  await addRecording('more.mp3', bytesOf('more'), 'team');
  await soon(() => expect(device.cloud.objects.keys()).toHaveLength(2));
  const sent = await Promise.all(device.cloud.objects.keys().map((key) => device.cloud.objects.read(key)));
  // The contents settle it: two keys alone could also mean that the personal recording went up.
  expect(sent.map((bytes) => bytes.subarray(0, 4).toString()).sort()).toEqual(['more', 'team']);
});

/** One that was begun and undone. */
async function endRecording(): Promise<void> {
  const filePath = path.join(device.storageRoot, 'undone.mp3');
  // The start may fail with so little given, which doesn't matter. What counts is that the
  // recorder reports its end, since FileTransfers waits for onIdle and restoring a spy tells
  // nobody.
  await recorder.start({ noteId: 'note', filePath } as never).catch(() => {});
  await recorder.abort();
}

test('files make way for a recording, and go on by themselves when it ends', async () => {
  await device.service.claimLocalData();
  let isActive = vi.spyOn(recorder, 'isActive').mockReturnValue(true);
  const { ref } = await addRecording('own.mp3', bytesOf('own '));
  await sendFromElsewhere('r1', bytesOf('one '));
  // Downloads go on during a recording when the note has no file of this yet, as there is nothing
  // that could be written to meanwhile.
  await soon(async () => expect(await playable('r1 component')).toBe('one '));
  // Rows don't make way, only bytes do. Waiting for the row gives the upload its chance before the
  // next line checks that none was asked for.
  await soon(() => expect(rowOf(ref)).toBeDefined());
  expect(device.cloud.received('POST', '/sync/blobs/upload-url')).toEqual([]);
  isActive.mockRestore();
  await endRecording();
  await soon(() => expect(rowOf(ref)?.r2_key).toBe(keyOf(ref)));

  // The user records on in a file while a newer one is on its way: what is written there must not go with it.
  const old = String(await fileOf('r1 component'));
  const fetched = () => device.cloud.objects.transfers.filter(({ key }) => key === keyOf('r1')).length;
  // Turns true once the second download of r1 has begun. So the check at the start of fetchFile
  // passes, and the one just before the file is taken in has to stop it.
  isActive = vi.spyOn(recorder, 'isActive').mockImplementation(() => fetched() > 1);
  const moved = vi.spyOn(TransferLane.prototype, 'run');
  await sendFromElsewhere('r1', bytesOf('two '));
  await soon(() => expect(fetched()).toBe(2));
  // The transfer has begun but may not have been turned away yet. Once the runs are over, an
  // untouched old file proves something.
  await Promise.all(moved.mock.results.map(({ value }) => value));
  expect([await fileOf('r1 component'), existsSync(old)]).toEqual([old, true]);
  isActive.mockRestore();
  await endRecording();
  await soon(async () => expect(await playable('r1 component')).toBe('two '));
});

test('what others write leads nowhere else, covers nothing, and costs no transfer again and again', async () => {
  await device.service.claimLocalData();
  const recordings = path.join(device.storageRoot, 'recordings');
  mkdirSync(recordings, { recursive: true });
  writeFileSync(path.join(recordings, 'r1.mp3'), 'Of somebody else');
  await sendFromElsewhere('r1', bytesOf('one '));
  await sendFromElsewhere('../../../r2', bytesOf('two '), { original_name: 'x.mp3/../../../y.html' });
  await sendFromElsewhere('damaged', bytesOf('six '), { content_hash: hashOf(bytesOf('ten ')) });
  // More than a disk has room for, so it is refused before a byte is asked for.
  await sendFromElsewhere('huge', bytesOf('six '), { size_bytes: 10 ** 15 });
  await soon(async () => expect(await playable('r1 component')).toBe('one '));
  await soon(async () => expect(await playable('../../../r2 component')).toBe('two '));
  expect(readFileSync(path.join(recordings, 'r1.mp3'), 'utf8')).toBe('Of somebody else');
  // An id with slashes is hashed into a name, so the file stays in its folder.
  expect(path.dirname(String(await fileOf('../../../r2 component')))).toBe(recordings);

  const fetched = () => device.cloud.objects.transfers.filter(({ key }) => /damaged|huge/.test(key)).length;
  const waits = async () => {
    const rows = await device.store.getAll<{ file_ref_id: string; next_probe_at_ms: number }>(
      'SELECT * FROM file_ref_upload_quarantine ORDER BY file_ref_id',
    );
    // Whole minutes from now, in the order of the ids: "damaged" comes before "huge".
    return rows.map((row) => Math.round((row.next_probe_at_ms - Date.now()) / 60_000));
  };
  await soon(async () => expect(await waits()).toEqual([1, 5]));
  // The damaged file was transferred once, the huge one not at all.
  expect(fetched()).toBe(1);
  // Makes both due at once but keeps their counts of failures. The second mismatch of "damaged"
  // then asks for an upload instead of waiting longer.
  await device.store.execute('UPDATE file_ref_upload_quarantine SET next_probe_at_ms = 0');
  await device.restart();
  await device.service.autoReconnect();
  // Whoever has the right bytes is asked for them.
  await soon(() => expect(rowOf('damaged')?.r2_key).toContain('__local__'));
  // Still 5 minutes: a lack of room costs no transfer, so its wait doesn't grow.
  await soon(async () => expect((await waits()).at(-1)).toBe(5));
  expect(fetched()).toBe(2);
  // The file that was there before, r1 beside it under another name, and r2. Both failed downloads
  // of "damaged" were removed.
  expect(readdirSync(recordings)).toHaveLength(3);
});

test.each([
  ['a line that keeps breaking', 'other side closed', 15],
  ['a cloud that was away', 'ECONNREFUSED', 1],
  ['wrong bytes', 'content hash mismatch', 240],
])('after %s a file is tried again in time', async (_case, message, minutes) => {
  const { ref } = await addRecording('a.mp3', bytesOf('one '));
  // The same text serves as message and code, since failures are told apart by either.
  const error = Object.assign(new Error(message), { code: message });
  for (let time = 0; time < 10; time++) {
    // Read anew each time because the count of failures comes with the reference. With the first
    // one kept, the wait would not grow beyond its first step.
    const [reference] = await readReferences(device.store, [ref]);
    if (reference) await holdBack(device.store, device.accountId, reference, error);
  }
  const wait = await device.store.getOptional<{ at: number }>(
    'SELECT next_probe_at_ms AS at FROM file_ref_upload_quarantine',
  );
  // Ten failures are enough to reach the longest wait: 15 minutes for a broken line, 240 for wrong
  // bytes. A refused connection isn't the file's own failure, so it stays at 1.
  expect(Math.round((Number(wait?.at) - Date.now()) / 60_000)).toBe(minutes);
});
