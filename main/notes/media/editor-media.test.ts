/*
 * Runs the import of editor media against a temporary library with a real database and real files,
 * then follows the references it returns back to files on disk. Before each test the setup builds
 * a fresh library with a private note, a note in a space and chats of different owners. Calls
 * normally go through `inAccount`, which supplies the account context that storage and resolvers
 * read; calls made outside it check what happens without one. Several tests change rows or move
 * files between two calls to show which facts are checked again.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import {
  prepareEditorImageReference,
  registerEditorImageReference,
  resolveEditorImagePath,
  resolveEditorImageReference,
} from './editor-image-references.ts';
import { createEditorMediaUrl, resolveEditorMediaPath } from './editor-media-path.ts';
import { EditorMediaStorageService } from './editor-media-storage.ts';
import { findImport } from './recent-imports.ts';

let library: TestLibrary;
let signedInAs: string | null;
const storage = new EditorMediaStorageService();

/**
 * The lengths tell the two versions apart: a size of 3 in a result means the small bytes were
 * stored, a size of 6 the full ones.
 */
const SMALL = new Uint8Array([1, 2, 3]);
const FULL = new Uint8Array([1, 2, 3, 4, 5, 6]);
const png = {
  data: SMALL,
  mimeType: 'image/png',
  originalName: 'small.png',
  original: { data: FULL, mimeType: 'image/png', originalName: 'C:\\Pictures\\Board.png' },
};

/**
 * The account id stays `me`, while the signed-in user is read from `signedInAs` only when asked. A
 * test can therefore sign the user out while the context still names the account. The result of
 * `work` is passed on as it is, a promise or a plain value.
 */
const inAccount = <T>(work: () => T): T => {
  const context: AccountOperationContext = {
    accountId: 'me',
    dataStore: library.store,
    storageRoot: library.path('stores/me'),
    auth: { getCurrentUserId: () => signedInAs },
  };
  return runWithAccountOperation(context, work);
};

beforeEach(async () => {
  library = createTestLibrary();
  signedInAs = 'me';
  await library.addNote('note');
  // Each chat stands for one case: `with-note` hangs on the user's note and names no user, `own`
  // is the user's alone, `other` is somebody else's, and `in-space` is the user's but lies in a
  // channel. The channel row has to be there before the note `shared` names it.
  library.database.exec(`INSERT INTO channels (id, name) VALUES ('space', 'Space');
    INSERT INTO channel_members (id, channel_id, user_id, email) VALUES ('membership', 'space', 'me', '');
    INSERT INTO chat_sessions (id, title, note_id) VALUES ('with-note', '', 'note');
    INSERT INTO chat_sessions (id, title, user_id, channel_id)
      VALUES ('own', '', 'me', NULL), ('other', '', 'you', NULL), ('in-space', '', 'me', 'space')`);
  await library.addNote('shared', 'space');
});

afterEach(() => library.remove());

test('an image of a note becomes a reference that finds the user’s own file', async () => {
  const result = await inAccount(() => storage.importFile({ ...png, noteId: 'note' }));
  const id = result.fileRefId as string;
  expect(result).toMatchObject({ fileUrl: `orvo-file:///${id}`, originalName: 'Board.png', fileSize: 3 });
  expect(readFileSync(result.filePath)).toEqual(Buffer.from(SMALL));
  // The mask drops the file type bits from the mode and leaves the permissions: only the owner may
  // read and write.
  expect(statSync(result.filePath).mode & 0o777).toBe(0o600);
  expect(library.database.prepare('SELECT kind, r2_key, size_bytes, user_id FROM file_refs').get()).toEqual({
    kind: 'image',
    r2_key: `sync-blobs/v1/users/__local__/files/${id}`,
    size_bytes: 3,
    user_id: 'me',
  });
  // The synced file holds the 3 small bytes, yet on this device the reference leads to the 6 full
  // ones, so one import keeps both versions within reach.
  const address = await inAccount(() => resolveEditorImageReference(id));
  expect(readFileSync(resolveEditorMediaPath(address ?? '') ?? '')).toEqual(Buffer.from(FULL));

  // The record gets lost; the image is found again once, by its bytes.
  const lose = () => library.database.exec('PRAGMA foreign_keys = OFF; DELETE FROM file_metadata');
  const second = await inAccount(() => storage.importFile({ ...png, noteId: 'note' }));
  lose();
  // With the record deleted and the file under a new name, neither the database nor the old path
  // leads to it; only its content can.
  renameSync(second.filePath, library.path('stores/me/files/renamed.png'));
  const find = () => inAccount(() => resolveEditorImagePath(second.fileRefId as string));
  expect(basename((await find()) ?? '')).toBe('renamed.png');
  lose();
  expect(await find()).toBeNull();
});

test('a file that came just before a crash is found by its placeholder, as long as it is there', async () => {
  const imported = await inAccount(() => storage.importFile({ ...png, noteId: 'note', placeholderId: 'a' }));
  await inAccount(() => storage.importFile({ ...png, noteId: 'note', placeholderId: 'b' }));
  const find = (id: string) => inAccount(() => findImport(id));
  // `b` was imported after `a` and must not push it out, while `c` was never imported. The lookup
  // is synchronous, so the results can be compared without awaiting.
  expect([find('a'), find('c')]).toEqual([imported, null]);
  // The remembered entry stays as it was; only the file leaves its path, and that alone must turn
  // the answer into null.
  renameSync(imported.filePath, library.path('elsewhere.png'));
  expect(find('a')).toBeNull();
});

test('what is no image of a note or chat stays on this device in full', async () => {
  // Without a note or chat there is no reference, and the size of 6 shows that the full bytes were
  // kept instead of the small ones.
  const image = await inAccount(() => storage.importFile(png));
  expect(image).toMatchObject({ fileUrl: createEditorMediaUrl(image.filePath), fileSize: 6 });
  expect(image.fileRefId).toBeUndefined();
  const pdf = { data: SMALL, mimeType: 'application/pdf', originalName: 'a.pdf', noteId: 'note' };
  expect(await inAccount(() => storage.importFile(pdf))).toMatchObject({
    fileName: expect.stringMatching(/\.pdf$/),
    originalName: 'a.pdf',
  });
  // Nothing but a space is left of this name once the folder is cut off. The call runs outside an
  // account, so the name must be refused before the missing account is noticed.
  await expect(storage.importFile({ ...pdf, originalName: 'folder/ ' })).rejects.toThrow(
    'Editor media import requires an original file name.',
  );
});

test('only who may write there puts images into notes and chats, and nothing is left of a refused one', async () => {
  // A null refusal means that the import succeeds. A chat that does not exist and one of another
  // user give the same error, so the answer does not reveal which it was. `in-space` is refused
  // although the user owns it and belongs to the channel.
  const cases: [
    where: Partial<typeof png & { noteId: string; chatSessionId: string }>,
    refusal: string | null,
  ][] = [
    [{ noteId: 'gone' }, 'editor_media_note_unavailable'],
    [{ chatSessionId: 'gone' }, 'editor_media_chat_unavailable'],
    [{ chatSessionId: 'other' }, 'editor_media_chat_unavailable'],
    [{ chatSessionId: 'in-space' }, 'editor_media_chat_unavailable'],
    [{ chatSessionId: 'own' }, null],
    [{ chatSessionId: 'with-note' }, null],
    [{ noteId: 'shared' }, null],
  ];
  for (const [where, refusal] of cases) {
    const importing = inAccount(() => storage.importFile({ ...png, ...where }));
    if (refusal) await expect(importing).rejects.toThrow(refusal);
    else expect((await importing).fileRefId).toBeDefined();
  }
  await expect(storage.importFile({ ...png, noteId: 'note' })).rejects.toThrow(
    'editor_media_account_unavailable',
  );

  // The note moves to another space between the check and the write.
  const scope = await inAccount(() => prepareEditorImageReference('note'));
  // `scope` was taken while the note was private. Registering compares it with the note as it is
  // now, so an image cannot slip into a space that was not checked.
  library.database.exec("UPDATE lecture_notes SET channel_id = 'space' WHERE id = 'note'");
  writeFileSync(library.path('a.png'), SMALL);
  const moved = { path: library.path('a.png'), bytes: SMALL, mimeType: 'image/png', originalName: 'a.png' };
  await expect(inAccount(() => registerEditorImageReference(scope, moved))).rejects.toThrow(
    'editor_media_note_scope_changed',
  );

  const files = () => readdirSync(library.path('stores/me/files')).length;
  const before = files();
  // The trigger makes the insert into `file_refs` fail although the note accepts images. Imports
  // from the loop above have left files behind, so the count is compared with the one before and
  // not with zero.
  library.database.exec(
    `CREATE TRIGGER refuse BEFORE INSERT ON file_refs BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  await expect(inAccount(() => storage.importFile({ ...png, noteId: 'shared' }))).rejects.toThrow('full');
  expect(files()).toBe(before);
});

test('an image is shown to those who may see it, and only with its own bytes', async () => {
  const { fileRefId = '', filePath } = await inAccount(() =>
    storage.importFile({ ...png, noteId: 'shared' }),
  );
  const find = () => inAccount(() => resolveEditorImagePath(fileRefId));
  expect(await find()).toBe(filePath);
  library.database.exec("UPDATE file_metadata SET hash_sha256 = 'another'");
  expect(await find()).toBeNull();
  // Puts the right hash back, so that the next null can only come from the missing membership. The
  // subquery gives one value because this test imported a single image.
  library.database.exec('UPDATE file_metadata SET hash_sha256 = (SELECT content_hash FROM file_refs)');
  library.database.exec('DELETE FROM channel_members');
  expect(await find()).toBeNull();
  expect(existsSync(filePath)).toBe(true);
  // The context still names `me`, but nobody is signed in. That is an error, unlike an image that
  // is merely not available, which gives null.
  signedInAs = null;
  await expect(find()).rejects.toThrow('requires authentication');
});

test('an image may get the inode of a deleted file that a note still names', async () => {
  const [lost, path] = [library.path('videos/lost.mp4'), library.path('stores/me/files/image.png')];
  mkdirSync(library.path('stores/me/files'), { recursive: true });
  writeFileSync(lost, 'film');
  const components = new NoteComponentsRepository(library.store);
  await components.createNoteComponentWithFile(
    { note_id: 'note', component_type: 'video', title: 'Film' },
    lost,
  );
  // A rename within one file system keeps the inode, and the write below replaces the content in
  // place. The image thus carries the very inode that the video component recorded; registering it
  // must clear that inode from the component, or the video would point at a picture.
  renameSync(lost, path);
  writeFileSync(path, SMALL);
  await inAccount(async () => {
    const image = { path, bytes: SMALL, mimeType: 'image/png', originalName: 'image.png' };
    const { fileRefId } = await registerEditorImageReference(
      await prepareEditorImageReference('note'),
      image,
    );
    expect(await resolveEditorImagePath(fileRefId)).toBe(path);
  });
  expect(await components.getNoteComponentsByType('note', 'video')).toMatchObject([{ file_inode: null }]);
});
