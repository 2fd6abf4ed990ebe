/*
 * Runs the sharing code against a test device, with its own database and storage folder, and a
 * test cloud that keeps its requests, stored objects and shares open to inspection. Each test
 * builds notes or folders on the device, calls the sharing functions inside `device.run`, and then
 * compares what they answered with what the cloud holds. `disturb` arms a fault for a coming
 * request, so the order matters: a fault is set right before the call that is to meet it, and is
 * used up by it.
 */
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { createEditorMediaUrl } from '#main/notes/media/editor-media-path.ts';
import { EditorMediaStorageService } from '#main/notes/media/editor-media-storage.ts';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { ANN, createTestDevice, type TestDevice } from '#main/sync/service/test-device.ts';
import type { NoteComponentType } from '#shared/notes/note-component.ts';
import {
  SHARE_COMPONENT_KEYS,
  type ShareComponentKey,
  type ShareComponentSelection,
  type ShareResult,
  type ShareUpdateResult,
} from '#shared/sharing/share-records.ts';
import { apiRefusal, hotelLoginPage } from '#tests/services/cloud.ts';
import { endShares, finishEndedShares } from './ended-shares.ts';
import {
  createFolderShare,
  deleteFolderShare,
  getFolderShareByFolderId,
  getFolderShareSelection,
} from './folder-shares.ts';
import { createShare, getMySharesAndFolders, getShareByNoteId, updateShare } from './note-shares.ts';
import { endedShares, SHARING_SETTINGS } from './settings.ts';

let device: TestDevice;

beforeEach(async () => {
  // Many of these tests provoke failures that the code logs; without this the output would be full
  // of expected errors.
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
  settingsStorage.registerNamespace(SHARING_SETTINGS);
});
afterEach(async () => {
  // Comes before the mocks are restored, so whatever the device logs while it closes stays quiet
  // too.
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Names every key, those not given as false, so no test rests on a default: `only('memo')` is true
 * for `memo` and false for the rest.
 */
const only = (...keys: ShareComponentKey[]) =>
  Object.fromEntries(SHARE_COMPONENT_KEYS.map((key) => [key, keys.includes(key)])) as ShareComponentSelection;

/**
 * Stores one component of a note and returns its id as text. When a file is given, its bytes are
 * on disk before the row that refers to them is made.
 */
async function add(
  noteId: string,
  type: NoteComponentType,
  content_text: string | null,
  metadata: object = {},
  file?: { name: string; bytes: Uint8Array },
): Promise<string> {
  // Only recordings live in a folder whose name differs from their type; a PDF of type `slides`
  // goes to `slides`.
  const folder = type === 'recording' ? 'recordings' : type;
  // Stays undefined without a file, and the component is then created without one.
  const place = file && path.join(device.storageRoot, folder, file.name);
  if (place) {
    mkdirSync(path.dirname(place), { recursive: true });
    writeFileSync(place, file.bytes);
  }
  const row = await device.run(() =>
    DatabaseService.getInstance().noteComponents.createNoteComponentWithFile(
      {
        note_id: noteId,
        component_type: type,
        title: file?.name ?? type,
        content_text,
        metadata: JSON.stringify(metadata),
      },
      place,
    ),
  );
  return String(row?.id);
}

/**
 * Editor content as it is stored: a JSON list of blocks, here one paragraph and then whatever else
 * is given, such as pictures.
 */
const paragraph = (text: string, ...others: object[]) =>
  JSON.stringify([{ type: 'p', children: [{ text }] }, ...others]);

/**
 * The word is both the content of the picture and the start of its file name, so it shows up in
 * what was sent whichever of the two goes out.
 */
async function addPicture(noteId: string, word: string): Promise<object> {
  const { fileUrl } = await device.run(() =>
    new EditorMediaStorageService().importFile({
      data: Buffer.from(word),
      mimeType: 'image/png',
      originalName: `${word}-name.png`,
      noteId,
    }),
  );
  return { type: 'img', url: fileUrl, children: [{ text: '' }] };
}

/** Everything that has gone out so far, files included. */
async function allSent(): Promise<string> {
  const { requests, objects } = device.cloud;
  // In latin1 each byte becomes one character, so a word inside a binary file can still be found
  // by a text search.
  const files = await Promise.all(
    objects.keys().map(async (key) => `${key} ${(await objects.read(key)).toString('latin1')}`),
  );
  return [...requests.map(({ path: address, body }) => `${address} ${body}`), ...files].join('\n');
}

// Each part of the note carries marker words of its own. The parts are chosen one at a time on the
// same link, and each time the words found in the cloud must be exactly those of the chosen part.
test('whatever is chosen, nothing else of the note goes out, and a change takes away what was there', async () => {
  await device.addNote('note', 'Title');
  // This word is in no list below: a neighbouring note must never come along.
  await device.addNote('beside', 'word-beside');
  // Takes away what the new note came with, so that it holds just the marked components added
  // below.
  await device.run(() => device.store.execute("DELETE FROM note_components WHERE note_id = 'note'"));
  // The word follows the PDF as a comment line, readable in the bytes without unpacking anything.
  const pdf = (word: string) => Buffer.concat([makePdf(['']), Buffer.from(`% ${word}\n`)]);
  // `word-path` is missing from the lists below as well: where a video lies on this device must
  // not be told to others.
  const film = path.join(device.storageRoot, 'files', 'word-path (1).mp4');
  const video = { type: 'video', localPath: film, url: createEditorMediaUrl(film), children: [{ text: '' }] };
  const segments = [{ start: 0, end: 9, text: 'word-line', speaker: 'SPEAKER_00' }];
  // `SPEAKER_03` has a name but speaks no line, so `word-gone` must stay behind even when the
  // transcript is shared.
  const speakerNames = { SPEAKER_00: 'word-speaker', SPEAKER_03: 'word-gone' };
  await add('note', 'transcript', JSON.stringify([{ createdAt: 1, segments }]), { speakerNames });
  await add('note', 'summary', paragraph('word-summary', await addPicture('note', 'word-picture-s')));
  await add(
    'note',
    'meeting_notes',
    paragraph('word-note', await addPicture('note', 'word-picture-n'), video),
  );
  await add('note', 'memo', paragraph('word-memo'));
  await add('note', 'recording', null, {}, { name: 'word-audio-name.mp3', bytes: Buffer.from('word-sound') });
  // The page memo and the comment below are tied to this PDF by its id, so it has to be stored
  // first.
  const slidesComponentId = await add(
    'note',
    'slides',
    null,
    {},
    { name: 'word-pdf-name.pdf', bytes: pdf('word-pdf') },
  );
  await add('note', 'slides', null, {}, { name: 'word-second-name.pdf', bytes: pdf('word-second') });
  await add('note', 'slide_memo', paragraph('word-page'), { slidesComponentId, slideIndex: 1 });
  await add('note', 'slide_comment', 'word-comment', { slidesComponentId, slideIndex: 1, x: 0, y: 0 });

  // What may be seen for each choice. A picture belongs to the part whose text shows it, which is
  // why the summary and the notes have one each.
  const words: Record<ShareComponentKey, string[]> = {
    transcript: ['word-line', 'word-speaker'],
    summary: ['word-summary', 'word-picture-s'],
    slides: ['word-pdf-name', 'word-pdf', 'word-second-name', 'word-second'],
    meeting_notes: ['word-note', 'word-picture-n'],
    memo: ['word-memo'],
    audio: ['word-audio-name', 'word-sound'],
    slideAnnotations: ['word-page', 'word-comment'],
  };
  // Takes at most two pieces after `word-`: a picture named `word-picture-s-name.png` counts as
  // `word-picture-s`, the same as its content. The set drops repeats.
  const sentWords = async () => new Set((await allSent()).match(/word-[a-z]+(-[a-z]+)?/g));
  let token = '';
  for (const key of SHARE_COMPONENT_KEYS) {
    // Only the requests are forgotten. The stored objects stay, so a file of an earlier choice
    // that was not removed from the cloud would be found here.
    device.cloud.requests.length = 0;
    const selectedComponents = only(key);
    // The first makes the link, the others change it.
    const result = await device.run<ShareResult | ShareUpdateResult>(() =>
      token
        ? updateShare(token, { selectedComponents }, 'note')
        : createShare('note', { selectedComponents }),
    );
    expect(result).toMatchObject({
      success: true,
      slidesUploadFailed: false,
      audioUploadFailed: false,
      imagesUploadFailed: false,
    });
    // Carries the link into the next round, which then updates it instead of making another.
    if (result.success) token = result.shareToken;
    // The key is passed as the message, to tell which choice failed.
    expect([...(await sentWords())].sort(), key).toEqual(words[key].sort());
  }
  // Every round after the first changed the same link.
  expect(device.cloud.shares.notes).toHaveLength(1);
});

test('a file that did not get there is sent with the next update, and a recording that goes on is none', async () => {
  await device.addNote('note');
  const name = 'a.mp3';
  await add('note', 'recording', null, {}, { name, bytes: Buffer.alloc(3_000_000, 'a') });
  const selectedComponents = only('meeting_notes', 'audio');
  const { objects } = device.cloud;
  // Breaks one upload. The link is made all the same and just reports its audio as failed; the
  // update after it meets no fault and sends the file.
  objects.disturb('PUT', 'cut');
  const made = await device.run(() => createShare('note', { selectedComponents }));
  expect(made).toMatchObject({ success: true, audioUploadFailed: true });
  // Narrows the type for the lines below; a failed result has already ended the test above.
  if (!made.success) return;
  const update = () => device.run(() => updateShare(made.shareToken, { selectedComponents }, 'note'));
  expect(await update()).toMatchObject({ success: true, audioUploadFailed: false });
  expect(await device.cloud.shares.read(made.shareUrl)).toContain(name);

  objects.disturb('PUT', 'stall');
  const file = path.join(device.storageRoot, 'recordings', name);
  appendFileSync(file, Buffer.alloc(30_000_000, 'b'));
  const begun = objects.transfers.length;
  const updating = update();
  // The file must change while it is being read, not before. A blob from `openAsBlob` can't be
  // read any more once its file was modified, so the upload has to fail.
  await vi.waitFor(() => expect(objects.transfers.length).toBeGreaterThan(begun));
  // One byte is enough to count as a change.
  appendFileSync(file, 'c');
  expect(await updating).toMatchObject({ success: true, audioUploadFailed: true });
});

test('a PDF that only the cloud has goes into the link there, and one that nobody has by its name', async () => {
  const { cloud, accountId } = device;
  await device.addNote('note');
  await device.service.claimLocalData();
  // The device can't download anything, so the content can reach the link only by a copy inside
  // the cloud.
  cloud.objects.disturb('GET', 'refuse', 1000);
  const r2_key = `sync-blobs/v1/users/${accountId}/files/there`;
  await cloud.objects.write(r2_key, Buffer.from('from elsewhere'));
  // Two PDFs known by their rows alone: an object was written for the first, none for the second.
  for (const [id, original_name, place] of [
    ['there', 'There.pdf', r2_key],
    ['nowhere', 'Nowhere.pdf', 'sync-blobs/v1/users/__local__/files/nowhere'],
  ] as const) {
    // The size fits the object written above: `from elsewhere` is 14 bytes long.
    const file = {
      kind: 'slides',
      r2_key: place,
      content_hash: 'a'.repeat(64),
      size_bytes: 14,
      original_name,
    };
    // Written straight into the cloud's tables, as if by another device; this device learns of
    // them only by syncing.
    cloud.sync.write(ANN, 'file_refs', id, { ...file, mime_type: 'application/pdf' });
    const component = { note_id: 'note', component_type: 'slides', title: id, file_ref_id: id };
    cloud.sync.write(ANN, 'note_components', `${id} pdf`, component);
  }
  const count = () => device.store.getAll("SELECT id FROM note_components WHERE component_type = 'slides'");
  // Sharing reads the device's own database, so both rows must have arrived first.
  await vi.waitFor(async () => expect(await count()).toHaveLength(2));

  const result = await device.run(() => createShare('note'));
  expect(result).toMatchObject({ success: true, slidesUploadFailed: false });
  const [share] = cloud.shares.notes;
  const { slides, extraSlides = [] } = share?.components ?? {};
  // A PDF without content still stands in the link by its name, marked as missing, and does not
  // count as a failed upload.
  expect([slides, ...extraSlides]).toEqual([
    { fileName: 'Nowhere.pdf', fileMissing: true },
    { fileName: 'There.pdf', sizeBytes: 14 },
  ]);
  const [key = ''] = cloud.objects.keys().filter((one) => one.startsWith('shares/'));
  expect((await cloud.objects.read(key)).toString()).toBe('from elsewhere');
  // Nothing was transferred to the link's own place, though the object is there: it was copied
  // within the cloud.
  expect(cloud.objects.transfers.filter(({ key: sent }) => sent.startsWith('shares/'))).toEqual([]);
});

test('a link that can’t be looked up is not taken for none, and no name leads to another route', async () => {
  await device.addNote('note');
  const ask = () =>
    device.run(async () => [
      await getShareByNoteId('note'),
      await getFolderShareByFolderId('folder'),
      await getMySharesAndFolders(),
    ]);
  // All three lookups have to meet the same trouble, since `ask` makes them in one go.
  const refuse = (answer: () => Response) => {
    for (const route of ['by-note/note', 'folder/by-folder/folder', 'my-shares'])
      device.cloud.disturb(`/api/share/${route}`, answer);
  };
  const none = [
    { exists: false, share: null },
    { exists: false, share: null },
    { shares: [], folders: [] },
  ];
  // Undisturbed, having no link is a plain answer without an `error`.
  expect(await ask()).toEqual(none);
  for (const trouble of [apiRefusal(500), hotelLoginPage()]) {
    refuse(trouble);
    // The empty values stay the same under trouble; only the added `error` tells "unknown" from
    // "none".
    expect(await ask()).toEqual(none.map((answer) => ({ ...answer, error: expect.any(String) })));
  }

  device.cloud.requests.length = 0;
  // Encoding leaves dots as they are, and a URL drops `.` and `..` as path steps, so such a token
  // would end at another route. These are refused before any request.
  for (const token of ['..', '.', ''])
    expect(await device.run(() => updateShare(token, { visibility: 'public' }))).toMatchObject({
      success: false,
    });
  expect(device.cloud.requests).toEqual([]);
  // A slash and a question mark are encoded instead, which keeps the token one single step of the
  // path: `../create?` becomes `..%2Fcreate%3F`.
  await device.run(() => updateShare('../create?', { visibility: 'public' }));
  expect(device.cloud.requests.map((request) => request.path)).toEqual(['/api/share/..%2Fcreate%3F']);
});

/**
 * One folder inside another: note `a` lies in the outer one, `b` and `c` in the inner one. Sharing
 * `folder` therefore covers three notes.
 */
async function addFolder(): Promise<void> {
  await device.run(() =>
    device.store.writeTransaction(async (store) => {
      await store.execute("INSERT INTO folders (id, name, path) VALUES ('folder', 'Physics', '')");
      await store.execute(
        "INSERT INTO folders (id, name, path, parent_id) VALUES ('inner', 'Waves', '', 'folder')",
      );
    }),
  );
  for (const [id, folder] of [
    ['a', 'folder'],
    ['b', 'inner'],
    ['c', 'inner'],
  ] as const) {
    await device.addNote(id);
    await device.run(() =>
      device.store.execute('UPDATE lecture_notes SET folder_id = ? WHERE id = ?', [folder, id]),
    );
  }
  // Leaves `c` with nothing that could be shared, so that it has to be skipped.
  await device.run(() => device.store.execute("DELETE FROM note_components WHERE note_id = 'c'"));
}

test('a folder is shared once at a time, and completed when it broke off', async () => {
  await addFolder();
  const { cloud } = device;
  // One list per caller, to see that both hear of the progress though the work is done once.
  const heard: (number | string)[][] = [[], []];
  const share = (listener: number) =>
    createFolderShare('folder', { selectedComponents: only('meeting_notes') }, (progress) => {
      // The last report names no note and is recorded as `done`.
      const { processedNotes, currentNoteTitle = 'done' } = progress;
      heard[listener]?.push(processedNotes, currentNoteTitle);
    });
  // Loses the request for `a`, the first in line. Of three notes only `b` gets out, as `c` has
  // nothing to share: `sharedNotes` is 1.
  cloud.disturb('/api/share/create', 'drop');
  const [first, second] = await device.run(() => Promise.all([share(0), share(1)]));
  expect(first).toMatchObject({ success: true, totalNotes: 3, sharedNotes: 1, skippedNoteIds: ['c'] });
  // The very same object: the second call joined the one under way instead of starting its own.
  expect(second).toBe(first);
  expect(heard).toEqual([
    [0, 'a', 1, 'b', 2, 'c', 3, 'done'],
    [0, 'a', 1, 'b', 2, 'c', 3, 'done'],
  ]);
  expect(cloud.received('POST', '/api/share/folder/create')).toHaveLength(1);
  expect(await device.run(() => getFolderShareSelection('folder'))).toEqual(only('meeting_notes'));

  // The last write is tried again: without it the page leads nowhere.
  cloud.disturb(`/api/share/folder/${cloud.shares.folders[0]?.token}`, apiRefusal(503));
  // The same share once more catches up on `a`, which failed the first time.
  const again = await device.run(() => share(0));
  expect(again).not.toHaveProperty('failedNoteIds');
  const page = again.success && again.folderShareUrl ? await cloud.shares.read(again.folderShareUrl) : '';
  // Two entries, `a` and `b`; the empty `c` has none.
  expect(page?.match(/<a /g)).toHaveLength(2);
  const [folder] = cloud.shares.folders;
  // Completing it used the folder link that was there already.
  expect(cloud.shares.folders).toHaveLength(1);

  // Another device may have ended it already.
  for (const _ of ['here', 'there'])
    expect(await device.run(() => deleteFolderShare(folder?.token ?? ''))).toEqual({ success: true });
});

test('a folder that is shared again shows nothing of the parts that were taken out', async () => {
  await addFolder();
  const { cloud } = device;
  const share = (...parts: ShareComponentKey[]) =>
    device.run(() => createFolderShare('folder', { selectedComponents: only(...parts) }, () => {}));
  await share('meeting_notes');
  // Which parts each note's link holds in the cloud right now.
  const shown = () => cloud.shares.notes.map(({ noteId, components }) => [noteId, Object.keys(components)]);
  expect(shown()).toEqual([
    ['a', ['meeting_notes', 'images']],
    ['b', ['meeting_notes', 'images']],
  ]);
  // With its lookup lost, `b` counts as failed rather than as having no link, so the next run
  // takes it up again.
  cloud.disturb('/api/share/by-note/b', 'drop');
  expect(await share('summary')).toMatchObject({ failedNoteIds: ['b'], skippedNoteIds: ['a', 'c'] });
  expect(await share('summary')).toMatchObject({ skippedNoteIds: ['a', 'b', 'c'] });
  // The links of both notes remain, but empty: neither note has a summary, and the notes shared
  // before are gone.
  expect(shown()).toEqual([
    ['a', []],
    ['b', []],
  ]);
});

test('what is deleted without a network leaves the web later, unless it came back from the trash', async () => {
  await addFolder();
  const { cloud, store } = device;
  await device.run(() => createFolderShare('folder', {}, () => {}));
  await device.addNote('d');
  await device.addNote('back');
  for (const id of ['d', 'back']) await device.run(() => createShare(id));
  // `a` and `b` came with the folder, `d` and `back` were shared singly; `c` is empty.
  expect(cloud.shares.notes).toHaveLength(4);

  // Three troubles wait in line for `d`, so several tries are needed before its link can be
  // removed.
  for (const trouble of [hotelLoginPage(), 'drop', apiRefusal(500)] as const)
    cloud.disturb('/api/share/by-note/d', trouble);
  await device.run(async () => {
    // `back` is the only note not in the trash, although it is named below among those whose links
    // are to end.
    await store.execute("UPDATE lecture_notes SET deleted_at = 'now' WHERE id <> 'back'");
    await store.execute("UPDATE folders SET deleted_at = 'now'");
    cloud.disturb('/api/share/folder/by-folder/folder', hotelLoginPage());
    endShares({ noteIds: ['d', 'back'], folderIds: ['folder'] });
    // May fail here, as the cloud is out of reach; what matters is that the list of links to end
    // survives it.
    await finishEndedShares().catch(() => {});
  });
  expect(endedShares().length).toBeGreaterThan(0);
  expect(cloud.shares.notes).toHaveLength(4);

  // Tries again until the faults are used up and the list is empty.
  await vi.waitFor(async () => {
    await device.run(finishEndedShares);
    expect(endedShares()).toEqual([]);
  });
  // `a` and `b` went with their folder and `d` by itself, while `back` kept its link because the
  // note exists again.
  expect(cloud.shares.notes.map(({ noteId }) => noteId)).toEqual(['back']);
  expect(cloud.shares.folders).toEqual([]);
});
