import { copyFileSync, existsSync, renameSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NewNoteComponent } from '#bridge/contract/note-components.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { NoteComponentType } from '#shared/notes/note-component.ts';
import { connectSystemTrash } from '../files/file-disposal.ts';
import { allowPickedFile } from '../files/own-files.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { SlideMemosRemainError } from './component-deletion.ts';
import { NoteComponentsRepository } from './note-components-repository.ts';

let library: TestLibrary;
let components: NoteComponentsRepository;
/**
 * The paths that files had when they were put into the trash, in that order.
 */
let trashed: string[];

beforeEach(async () => {
  library = createTestLibrary();
  components = new NoteComponentsRepository();
  trashed = [];
  // Moves the file away as a real trash would, without touching the one of the computer. The
  // running number keeps files from overwriting each other there.
  connectSystemTrash(async (path) => {
    trashed.push(path);
    renameSync(path, library.path(`../trashed-${trashed.length}`));
  });
  await library.addNote('note');
  await library.addNote('other');
  // Keeps expected failures out of the output. `addFile` also reads the recorded errors to say why
  // nothing was created.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

const component = (
  component_type: NoteComponentType,
  more: Partial<NewNoteComponent> = {},
): NewNoteComponent => ({
  note_id: 'note',
  component_type,
  title: component_type,
  ...more,
});

async function create(type: NoteComponentType, more: Partial<NewNoteComponent> = {}) {
  const created = await components.createNoteComponent(component(type, more));
  if (!created) throw new Error('Not created');
  return created;
}

/**
 * Writes the relative path as the content, so files made under different names differ, and two
 * made under the same name are alike. `file` in the result is the full path at creation; it does
 * not follow a later rename.
 */
async function addFile(
  path: string,
  type: NoteComponentType = 'slides',
  more: Partial<NewNoteComponent> = {},
) {
  const file = library.path(path);
  writeFileSync(file, path);
  const created = await components.createNoteComponentWithFile(component(type, more), file);
  if (!created) throw new Error(`Not created: ${vi.mocked(console.error).mock.calls.join()}`);
  return { ...created, file };
}

/**
 * The stored form of a rich text with a single paragraph.
 */
const written = (text: string) => JSON.stringify([{ type: 'p', children: [{ text }] }]);
/**
 * `live` is 1 or 0, as SQLite gives the result of a comparison. References of deleted files stay
 * in the table and are listed too.
 */
const refs = () =>
  library.store.getAll<{ id: string; r2_key: string; live: number }>(
    'SELECT id, r2_key, deleted_at IS NULL AS live FROM file_refs ORDER BY id',
  );

test('a file belongs to some types and never to others', async () => {
  await expect(create('recording')).rejects.toThrow('File-based component recording requires file_inode');
  await expect(create('memo', { file_inode: '1' })).rejects.toThrow(
    'Text-based component memo cannot have file_inode',
  );
  const slides = await addFile('slides/a.pdf');
  await expect(components.updateNoteComponent(slides.id, { file_inode: null })).rejects.toThrow(
    'Cannot remove file from file-based component slides',
  );
  // The cast gets past the compiler, so that the check at run time is reached.
  await expect(components.updateNoteComponent(slides.id, { id: 'x' } as never)).rejects.toThrow(
    'Cannot update column: id',
  );
});

test('a write that names an old revision or text changes nothing', async () => {
  const read = await create('meeting_notes', { content_text: written('one') });
  const current = await components.updateNoteComponent(read.id, { content_text: written('two') });
  expect(current?.updated_hlc).not.toBe(read.updated_hlc);

  // One outdated expectation is enough to refuse the write: first the revision from before 'two',
  // then the text from before it.
  for (const expected of [{ updatedHlc: read.updated_hlc }, { contentText: read.content_text }]) {
    await expect(
      components.updateNoteComponent(read.id, { content_text: written('three') }, expected),
    ).rejects.toThrow('SUMMARY_CONTENT_CONFLICT');
  }
  expect((await components.getNoteComponentById(read.id))?.content_text).toBe(written('two'));
  // Both expectations fit the current row, so this write goes through.
  await components.updateNoteComponent(
    read.id,
    { content_text: written('three') },
    { updatedHlc: current?.updated_hlc as string, contentText: written('two') },
  );

  await components.deleteNoteComponent(read.id);
  // With expectations, even an empty object, a deleted component is a conflict. Without them the
  // answer is null.
  await expect(components.updateNoteComponent(read.id, { title: 'x' }, {})).rejects.toThrow('CONFLICT');
  expect(await components.updateNoteComponent(read.id, { title: 'x' })).toBeNull();
});

test('a file goes with the last component that uses it, also one the account cannot see', async () => {
  const slides = await addFile('slides/a.pdf');
  // A duplicate shares the inode and the file reference, so there is still one file, soon used by
  // three components.
  const copy = await components.duplicateNoteComponent(slides.id, 'other');
  expect(copy).toMatchObject({ title: 'slides', note_id: 'other', file_inode: slides.file_inode });
  expect(copy?.file_ref_id).toBe(slides.file_ref_id);

  await library.addNote('team');
  const shared = await components.duplicateNoteComponent(slides.id, 'team');

  // The two duplicates still use the file, so it has to outlast this deletion.
  expect(await components.deleteNoteComponent(slides.id)).toBe(true);
  expect(existsSync(slides.file)).toBe(true);
  expect(await refs()).toMatchObject([
    { live: 1, r2_key: `sync-blobs/v1/users/__local__/files/${copy?.file_ref_id}` },
  ]);

  const stranger = {
    accountId: 'someone',
    dataStore: library.store,
    storageRoot: library.path(''),
    auth: null,
  };
  // Puts the third component into a channel, which takes it out of the stranger's sight.
  await library.store.execute("UPDATE note_components SET channel_id = 'team' WHERE id = ?", [
    shared?.id as string,
  ]);
  await runWithAccountOperation(stranger, async () => {
    expect(await components.getNoteComponentsByNoteId('team')).toEqual([]);
    // Deletes the last component that this account can see. The file must stay nevertheless,
    // because the hidden one still uses it.
    expect(await components.deleteAllNoteComponents('other')).toBe(true);
  });
  expect(existsSync(slides.file)).toBe(true);

  // Now the last user of the file goes: the file lands in the trash, its reference is marked as
  // deleted and its metadata disappears.
  expect(await components.deleteAllNoteComponents('team')).toBe(true);
  expect(trashed).toEqual([slides.file]);
  expect(await refs()).toMatchObject([{ live: 0 }]);
  expect(await components.fileMetadata.getAllFiles()).toEqual([]);
});

test('a deletion that fails leaves the file', async () => {
  const slides = await addFile('slides/a.pdf');
  // Components are deleted by setting `deleted_at`, so this trigger makes each deletion fail
  // inside the database. The repository answers false instead of throwing, and even with the
  // disposition 'delete' the file must still be there.
  library.database.exec(`CREATE TRIGGER refuse BEFORE UPDATE OF deleted_at ON note_components
    BEGIN SELECT RAISE(ABORT, 'transfer_in_progress'); END`);
  expect(await components.deleteNoteComponent(slides.id, { fileDisposition: 'delete' })).toBe(false);
  expect(await components.deleteAllNoteComponents('note', { fileDisposition: 'delete' })).toBe(false);
  expect(existsSync(slides.file)).toBe(true);
  expect(await components.checkFileExists(slides.id)).toBe(true);
});

test('slides stay while a memo on them holds text, and take empty ones and comments along', async () => {
  const slides = await addFile('slides/a.pdf');
  // The metadata ties the memo and the comment to these slides.
  const metadata = JSON.stringify({ slidesComponentId: slides.id, slideIndex: 1, x: 0, y: 0 });
  const memo = await create('slide_memo', { metadata, content_text: written('keep me') });
  await create('slide_comment', { metadata, content_text: 'a comment' });
  // The memo is what holds the slides back. The comment has text as well, yet it does not prevent
  // the deletion further down.
  await expect(components.deleteNoteComponent(slides.id)).rejects.toThrow(SlideMemosRemainError);
  expect(await components.getNoteComponentsByNoteId('note')).toHaveLength(3);

  // Typed into after it was read.
  await components.deleteSlideMemos([{ id: memo.id, contentText: written('keep') }]);
  // A memo with nothing but blanks counts as empty, so the slides can go and take it along.
  await components.updateNoteComponent(memo.id, { content_text: written(' ') });
  expect(await components.deleteNoteComponent(slides.id)).toBe(true);
  expect(await components.getNoteComponentsByNoteId('note')).toEqual([]);
});

test('only files in storage, or picked by the user, become part of a note; picked ones stay the user’s', async () => {
  const outside = library.path('../talk.pdf');
  writeFileSync(outside, 'a talk');
  symlinkSync(outside, library.path('slides/link.pdf'));
  // The file itself, a link inside storage that leads to it, and a path that begins in storage but
  // climbs out of it.
  for (const path of [
    outside,
    library.path('slides/link.pdf'),
    library.path('slides/../../../../talk.pdf'),
  ]) {
    expect(await components.createNoteComponentWithFile(component('slides'), path)).toBeNull();
  }
  // The same path is accepted once the user is known to have picked it.
  await allowPickedFile(outside);
  const slides = await components.createNoteComponentWithFile(component('slides'), outside);
  expect(await components.deleteNoteComponent(slides?.id as string, { fileDisposition: 'delete' })).toBe(
    true,
  );
  // Even the disposition 'delete' does not touch a file that the user picked from elsewhere.
  expect(existsSync(outside)).toBe(true);
});

test('a new file takes the place of the old one, which is deleted', async () => {
  const old = await addFile('recordings/a.mp3', 'recording');
  writeFileSync(library.path('recordings/cut.mp3'), 'shorter');
  const updated = await components.updateNoteComponentFile(old.id, library.path('recordings/cut.mp3'));
  expect(updated?.file_ref_id).not.toBe(old.file_ref_id);
  expect(existsSync(old.file)).toBe(false);
  const [component] = await components.getNoteComponentsByNoteId('note');
  // The size is that of the word 'shorter', 7 bytes, and the type follows from the ending.
  expect(component?.file).toMatchObject({ file_name: 'cut.mp3', file_size: 7, mime_type: 'audio/mpeg' });
  // The replaced file's reference is marked as deleted, and the new file has one of its own.
  expect((await refs()).map(({ live }) => live)).toEqual([0, 1]);
  writeFileSync(library.path('recordings/cut.xyz'), 'no audio');
  // The accepted `cut.mp3` held plain words too, so it is the ending that rules this one out.
  expect(await components.updateNoteComponentFile(old.id, library.path('recordings/cut.xyz'))).toBeNull();
});

test('files are found again after a move, and replaced by new ones at their path when unused', async () => {
  const { fileMetadata } = components;
  const slides = await addFile('slides/a.pdf');
  // A rename keeps the inode, which is how the file can be recognized under its new name.
  renameSync(slides.file, library.path('slides/b.pdf'));
  // The name is free again, so the next upload takes it.
  const second = await addFile('slides/a.pdf');
  expect(await fileMetadata.getFileByInode(slides.file_inode as string)).toMatchObject({
    file_name: 'b.pdf',
  });
  // Both files were written with the same text, so equal content must not make them one.
  expect(second.file_inode).not.toBe(slides.file_inode);

  // Now the file is outside the library, where it is not looked for.
  renameSync(library.path('slides/b.pdf'), library.path('../gone.pdf'));
  expect(await components.checkFileExists(slides.id)).toBe(false);
  // Only the first slides have lost their file. The component itself stays, without an inode.
  expect(await components.cleanupBrokenFileLinks()).toBe(1);
  expect((await components.getNoteComponentById(slides.id))?.file_inode).toBeNull();

  writeFileSync(library.path('files/large'), '');
  // Sets the size without writing any content. At 104,857,600 bytes, which is 100 times 1024 times
  // 1024, a file gets no hash; one byte less and it does.
  truncateSync(library.path('files/large'), 104_857_600);
  expect(await fileMetadata.registerFile(library.path('files/large'))).toMatchObject({ hash_sha256: null });
  truncateSync(library.path('files/large'), 104_857_599);
  const hashed = await fileMetadata.registerFile(library.path('files/large'));
  expect(hashed?.hash_sha256).toMatch(/^[0-9a-f]{64}$/);
});

test('files are told apart after they swapped names, and known again after a restored backup', async () => {
  const [a, b] = [await addFile('slides/a.pdf'), await addFile('slides/b.pdf')];
  // Swaps the names by way of a third. Afterwards `a.pdf` is the file that was `b.pdf` and the
  // other way round, each with its old inode.
  renameSync(a.file, library.path('slides/c.pdf'));
  renameSync(b.file, a.file);
  renameSync(library.path('slides/c.pdf'), b.file);
  expect([await components.checkFileExists(a.id), await components.checkFileExists(b.id)]).toEqual([
    true,
    true,
  ]);
  const names = async () =>
    (await components.getNoteComponentsByNoteId('note')).map(({ file }) => file?.file_name).sort();
  expect(await names()).toEqual(['a.pdf', 'b.pdf']);

  // Replaces `a.pdf`, which is b's file since the swap, by a copy with the same content and
  // another inode. Copying straight onto the path would have kept the old inode.
  copyFileSync(a.file, library.path('../copy'));
  renameSync(library.path('../copy'), a.file);
  expect(await components.checkFileExists(b.id)).toBe(true);
  // The component has taken over the inode of the copy, which its duplicate shows.
  expect((await components.duplicateNoteComponent(b.id))?.file_inode).not.toBe(b.file_inode);
});

test('a new file that gets the inode of a deleted one belongs only to its own note', async () => {
  const lost = await addFile('recordings/lost.mp3', 'recording');
  // Stands for an inode that the system hands out again: `addFile` writes into the renamed file,
  // so `new.mp3` gets other content under the inode of `lost.mp3`.
  renameSync(library.path('recordings/lost.mp3'), library.path('recordings/new.mp3'));
  const next = await addFile('recordings/new.mp3', 'recording', { note_id: 'other' });
  expect(next.file_inode).toBe(lost.file_inode);
  // Despite the shared inode the new recording has a reference of its own, and the old component
  // loses its link instead of showing another note's recording.
  expect(next.file_ref_id).not.toBe(lost.file_ref_id);
  expect((await components.getNoteComponentById(lost.id))?.file_inode).toBeNull();
});

/** As if the files had always been known by these numbers. */
function renumber(...numbers: [from: string, to: string][]): void {
  // The numbers change table by table, so for a moment some rows name an inode that has no
  // metadata. Foreign keys would refuse that.
  library.database.exec('PRAGMA foreign_keys = OFF');
  for (const [from, to] of numbers) {
    library.database.prepare('UPDATE file_metadata SET inode = ? WHERE inode = ?').run(to, from);
    for (const table of ['note_components', 'file_ref_local_files']) {
      library.database.prepare(`UPDATE ${table} SET file_inode = ? WHERE file_inode = ?`).run(to, from);
    }
  }
  library.database.exec('PRAGMA foreign_keys = ON');
}

test('in a copied library every file is known again, also where one has got the number of another', async () => {
  const [a, b] = [await addFile('slides/a.pdf'), await addFile('slides/b.pdf')];
  const [one, other] = [a.file_inode as string, b.file_inode as string];
  // Swaps the two numbers in the database by way of -5, while the files on disk keep theirs. The
  // pairs are applied in order, so -5 has to be free before and after.
  renumber([one, '-5'], [other, one], ['-5', other]);
  // The first is checked twice, since putting the second right must not take the number away from
  // it again.
  for (const { id } of [a, b, a]) expect(await components.checkFileExists(id)).toBe(true);
  const files = (await components.getNoteComponentsByNoteId('note')).map(({ id, file }) => [
    id,
    file?.file_path,
  ]);
  expect(Object.fromEntries(files)).toEqual({ [a.id]: a.file, [b.id]: b.file });
});

test('inodes above 2^53 keep every digit', async () => {
  // It still fits SQLite's signed 64-bit integers, but as a JavaScript number it would be rounded
  // to 9223372036854774784. That is why inodes are strings here, while the size remains a number.
  const inode = '9223372036854775001';
  await library.store.execute(
    'INSERT INTO file_metadata (inode, file_path, file_name, file_size) VALUES (?, ?, ?, 5)',
    [inode, '/far', 'far'],
  );
  const video = await create('video', { file_inode: inode });
  expect(video.file_inode).toBe(inode);
  expect((await components.getNoteComponentsByNoteId('note'))[0]?.file).toMatchObject({
    inode,
    file_size: 5,
  });
  expect(await components.getNoteComponentStats()).toMatchObject({ total: 1, totalFileSize: 5 });
});

test('lists and searches', async () => {
  await library.store.execute("INSERT INTO folders (id, name, path) VALUES ('f', 'Physics', '/')");
  await library.store.execute("UPDATE lecture_notes SET folder_id = 'f' WHERE id = 'note'");
  // A transcript without entries: the note must not be listed as having one, nor serve as a study
  // source.
  await create('transcript', { content_text: '[]' });
  await create('transcript', { note_id: 'other', content_text: '[{"createdAt":1,"originalText":"Hello"}]' });
  await create('meeting_notes', { content_text: written('Gravity') });
  await addFile('slides/a.pdf');

  expect(await components.getNoteIdsWithTranscript()).toEqual(['other']);
  expect(await components.getNoteIdsWithSlides()).toEqual(['note']);
  expect(await components.searchNoteComponents(' ')).toEqual([]);
  // 'Hello' stands in a transcript, and this search does not find words there.
  expect(await components.searchNoteComponents('hello')).toEqual([]);
  // Blanks around the query and the case of its letters make no difference.
  expect(await components.searchNoteComponents(' GRAVITY')).toMatchObject([
    { component_type: 'meeting_notes', folder_name: 'Physics', note_title: 'note' },
  ]);
  // The rows arrive in batches. They are sorted before comparing, so the test does not depend on
  // their order.
  const sources: string[] = [];
  for await (const rows of components.getStudySourceRows()) {
    sources.push(...rows.map(({ note_id, component_type }) => `${note_id} ${component_type}`));
  }
  expect(sources.sort()).toEqual(['note meeting_notes', 'note slides', 'other transcript']);
});
