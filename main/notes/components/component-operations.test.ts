/*
 * Runs the note component operations by name through runOperation, as a window's request would,
 * against a temporary library on disk. The handlers are registered once, with a fake save dialog
 * and without open editors, while every test begins with a new library that holds one note called
 * 'note'. What the handlers send back to the window collects in `sent`, and the paths offered to
 * the dialog in `suggested`. Most checks look at two sides: the result that the caller gets, and
 * what is left in the folders or tables.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { OperationArguments, OperationName, OperationResult } from '#bridge/contract/contract.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { DatabaseService } from '../database-service.ts';
import { connectSystemTrash } from '../files/file-disposal.ts';
import { removeUnrecordedFiles } from '../files/stored-files.ts';
import { LectureNotesRepository } from '../library/lecture-notes-repository.ts';
import { finishAnnotatedPdfUploads } from '../slides/annotated-pdf.ts';
import { makePdf } from '../slides/test-pdf.ts';
import { createTestLibrary, notesAlone, type TestLibrary } from '../test-library.ts';
import { readTrashEntry } from '../trash/note-trash-entries.ts';
import { setupNoteComponentHandlers } from './component-operations.ts';

let library: TestLibrary;
/**
 * Payloads only, without their event names; emptied before each test.
 */
let sent: unknown[];

/**
 * Not emptied between tests: the exact list in the export test holds only while no other test
 * opens the save dialog.
 */
const suggested: string[] = [];
/**
 * The dialog's answer, read when it opens, so a test sets it before the call. Null stands for a
 * user who cancels.
 */
let chosen: string | null = null;

beforeAll(async () => {
  const dialogs = {
    saveFile: async ({ suggestedPath }: { suggestedPath?: string }) => {
      suggested.push(suggestedPath ?? '');
      return chosen;
    },
  };
  // Taken before the first library exists, and used for the libraries of all tests.
  const { noteComponents } = DatabaseService.getInstance();
  const openDocuments = {
    ...notesAlone.openDocuments,
    // With no editor open, a text goes straight to the repository. A text that comes too late
    // gives null there, which the last test relies on.
    saveComponentText: (id: string, text: string) => noteComponents.saveText(id, text),
  };
  setupNoteComponentHandlers({
    ...notesAlone,
    openDocuments,
    desktop: { dialogs } as unknown as Desktop,
  });
});

beforeEach(async () => {
  library = createTestLibrary();
  await library.addNote('note');
  sent = [];
  // Keeps expected failures out of the test output; restoreAllMocks brings the console back.
  for (const level of ['log', 'error', 'warn'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

/**
 * The operation's name fixes the types of arguments and result, so a test that passes something
 * wrong on purpose has to cast it, as the markdown test does with `undefined as never`.
 */
async function call<N extends OperationName>(
  name: N,
  ...args: OperationArguments<N>
): Promise<OperationResult<N>> {
  const sender = {
    id: 1,
    isDestroyed: () => false,
    send: (_event: string, payload: unknown) => sent.push(payload),
  };
  return (await runOperation({ sender }, name, args)) as OperationResult<N>;
}

/**
 * Each string becomes one page, so the default has two. Throwing on failure lets the callers use
 * `component` without checking `success` first.
 */
async function addSlides(fileName = 'talk.pdf', fileData = makePdf(['Gravity', '중력'])) {
  const saved = await call('noteComponents:saveSlidesFile', { noteId: 'note', fileName, fileData });
  if (!saved.success) throw new Error(saved.error);
  return saved;
}

test('a file whose upload or deletion was cut short goes at the next start, one that became slides stays', async () => {
  await addSlides('kept.pdf');
  const { component } = await addSlides('deleted.pdf');
  // Done in SQL and not by the delete operation, because the rows must be gone while deleted.pdf
  // still lies on disk, as after a deletion that stopped halfway.
  library.database.exec(`
    UPDATE note_components SET deleted_at = 'now', file_inode = NULL WHERE id = '${component.id}';
    UPDATE file_refs SET deleted_at = 'now' WHERE id = '${component.file_ref_id}';
  `);
  const thrownAway: string[] = [];
  // The callback has to remove the file itself, or deleted.pdf would still be listed in the slides
  // folder below.
  connectSystemTrash(async (path) => {
    thrownAway.push(path);
    rmSync(path);
  });
  const [kept, left] = [library.path('slides/kept.pdf'), library.path('slides/left.pdf')];
  mkdirSync(library.path('unrecorded'), { recursive: true });
  writeFileSync(left, '%PDF');
  // A mark is a small file whose content is the path of a stored file. One mark names slides that
  // have a row, the other a file that no row knows, as after an upload that stopped halfway.
  for (const [mark, path] of Object.entries({ a: kept, b: left })) {
    writeFileSync(library.path(`unrecorded/${mark}`), path);
  }
  await removeUnrecordedFiles();
  expect(readdirSync(library.path('slides'))).toEqual(['kept.pdf']);
  expect(readdirSync(library.path('unrecorded'))).toEqual([]);
  // Only deleted.pdf passes through the system trash; left.pdf, which never became slides, is
  // removed without it.
  expect(thrownAway).toEqual([library.path('slides/deleted.pdf')]);
});

// Folders in the given name are dropped, whether written the Windows way or with `../`, so both
// uploads want to be talk.PDF. The second gets ` (1)`, the extension keeps its capitals, and both
// titles stay 'talk'.
test('slides are stored under a free name, with their text', async () => {
  const first = await addSlides('C:\\lectures\\talk.PDF');
  const second = await addSlides('../talk.PDF');
  expect([first.component.title, second.component.title]).toEqual(['talk', 'talk']);
  expect(readdirSync(library.path('slides')).sort()).toEqual(['talk (1).PDF', 'talk.PDF']);
  expect(await call('noteComponents:getSlidesText', 'note', first.component.id)).toEqual({
    success: true,
    text: 'Gravity\n\n-- 1 of 2 --\n\n중력\n\n-- 2 of 2 --',
  });
  // The bytes come from makePdf, so it is the extension that is refused.
  expect(
    await call('noteComponents:saveSlidesFile', {
      noteId: 'note',
      fileName: 'a.pptx',
      fileData: makePdf([]),
    }),
  ).toEqual({ success: false, error: 'PDF 파일만 업로드 가능합니다.' });
  expect(await call('noteComponents:getSlidesText', 'other')).toEqual({
    success: false,
    error: 'No slides found',
  });
});

test('slides that are only pictures have no text', async () => {
  const { component } = await addSlides('scan.pdf', makePdf(['', '']));
  expect(
    await call('noteComponents:getSlidesText', 'note', component.id, { recognizeImagePages: true }),
  ).toMatchObject({ success: false, error: 'No text available', languageUnavailable: true });
});

test('annotations replace the slides file whole, and are uploaded once saving pauses', async () => {
  // As long as a name may be: the new file stands beside the old one for a moment.
  const name = `${'가'.repeat(83)}.pdf`;
  // Each '가' takes 3 bytes in UTF-8: 83 × 3 + 4 for `.pdf` makes 253, close to the 255 bytes that
  // common file systems allow. A temporary name made by appending a longer suffix to this one
  // would fail.
  const { component } = await addSlides(name);
  const save = (text: string, uploadImmediately = false) =>
    call('noteComponents:saveAnnotatedPdf', {
      noteId: 'note',
      componentId: component.id,
      fileData: makePdf([text]),
      uploadImmediately,
    });
  const ref = () =>
    library.store.getOptional<{ r2_key: string; size_bytes: number; content_hash: string }>(
      'SELECT r2_key, size_bytes, content_hash FROM file_refs',
    );
  // A recognizable key: while it stands, the file reference has not been renewed; once it is
  // replaced, the upload has been prepared.
  await library.store.execute("UPDATE file_refs SET r2_key = 'uploaded'");
  let uploadsOfAccount = 0;
  const account = {
    accountId: 'me',
    dataStore: library.store,
    storageRoot: library.path(''),
    auth: null,
    // Counts the work that is run for this account, and does it at once.
    runBackground: async <T>(work: () => T | Promise<T>) => {
      uploadsOfAccount += 1;
      return work();
    },
  };

  // Two at once: the second replaces what the first has left.
  expect(
    await runWithAccountOperation(account, () => Promise.all([save('one'), save('a longer text')])),
  ).toEqual([{ success: true }, { success: true }]);
  // Saving changes the file on disk right away but leaves the reference alone until the waiting
  // upload is finished. The folder check that follows proves that no temporary file stays behind.
  expect(await ref()).toMatchObject({ r2_key: 'uploaded' });
  expect(readdirSync(library.path('slides'))).toEqual([name]);

  // Finishes the waiting uploads without sitting out the pause. It is called outside the account
  // operation, yet the work must still run through the account that saved, and once for both
  // saves.
  await finishAnnotatedPdfUploads();
  expect(uploadsOfAccount).toBe(1);
  // The size is that of the second text, so the later save won. The key is built anew from the
  // reference's id, with `__local__` where a user would stand.
  expect(await ref()).toMatchObject({
    r2_key: `sync-blobs/v1/users/__local__/files/${component.file_ref_id}`,
    size_bytes: makePdf(['a longer text']).length,
  });

  const read = await call('noteComponents:readSlidesFile', 'note', component.id);
  expect(read.success && Buffer.from(read.fileData).equals(makePdf(['a longer text']))).toBe(true);
  // Judged by the first bytes of the content, since no file name is passed here.
  const refused = await call('noteComponents:saveAnnotatedPdf', {
    noteId: 'note',
    componentId: component.id,
    fileData: Buffer.from('<html>'),
  });
  expect(refused).toEqual({ success: false, error: 'Invalid PDF payload (magic bytes)' });
});

test('slides are exported under their title', async () => {
  const { component } = await addSlides();
  // `/` and `:` each become a space, so `1/2: motion` turns into `1 2  motion` with two spaces. A
  // title of nothing but spaces falls back to 'slides'.
  await call('noteComponents:update', component.id, { title: 'Week 1/2: motion' });
  // Cancelling counts as success, marked with `canceled`, and not as an error.
  chosen = null;
  expect(await call('noteComponents:exportSlidesFile', 'note', component.id)).toEqual({
    success: true,
    canceled: true,
  });
  await call('noteComponents:update', component.id, { title: ' ' });
  chosen = library.path('../copy.pdf');
  expect(await call('noteComponents:exportSlidesFile', 'note', component.id)).toEqual({ success: true });
  expect(suggested).toEqual(['Week 1 2  motion.pdf', 'slides.pdf']);
  expect(readFileSync(chosen)).toEqual(makePdf(['Gravity', '중력']));
});

test('an audio file becomes the note’s one recording', async () => {
  const save = (fileName: string, noteId?: string) =>
    call('noteComponents:saveAudioFile', {
      fileName,
      fileData: new Uint8Array(3 * 1024 * 1024),
      ...(noteId ? { noteId } : { createNewNote: true }),
    });
  // Without a note id the upload makes a note of its own, whose id comes back in the result.
  const saved = await save('Physics.mp3');
  if (!saved.success) throw new Error(saved.error);
  const { noteId } = saved;
  // From 30 to 80 the three MiB advance in three equal steps of 50 / 3, rounded: 47, 63, 80.
  // Checked before the later saves, which could add to `sent`.
  expect(sent).toEqual(
    [10, 30, 47, 63, 80, 85, 100].map((progress) => ({ accountId: null, noteId, progress })),
  );
  expect(saved.component).toMatchObject({ component_type: 'recording', title: 'Physics' });
  expect(await save('again.mp3', saved.noteId)).toMatchObject({
    success: false,
    error: expect.stringContaining('이미 오디오 파일이'),
  });
  // A refused upload must not leave its file in the folder.
  expect(existsSync(library.path('recordings/again.mp3'))).toBe(false);
  expect(await save('a.txt')).toMatchObject({
    error: '지원하지 않는 오디오 형식입니다. 지원 형식: mp3, wav, m4a, aac, ogg, webm, flac',
  });
  // No component can be made: that is no success.
  expect(await save('b.mp3', 'no such note')).toMatchObject({ success: false });
});

test('markdown is read and written with the revision that was read', async () => {
  const summary = await call('noteComponents:create', {
    note_id: 'note',
    component_type: 'summary',
    title: 'Summary',
  });
  const id = summary?.id as string;
  const read = await call('noteComponents:getMarkdown', id);
  // The write succeeds because nothing changed since the read, and it gives the row a new
  // revision. The next write passes the old one again and is refused.
  const written = await call('noteComponents:writeMarkdown', id, '# Motion\n\n**Fast**', read.updated_hlc);
  expect((await call('noteComponents:getMarkdown', id)).markdown.trim()).toBe('# Motion\n\n**Fast**');
  await expect(call('noteComponents:writeMarkdown', id, 'late', read.updated_hlc)).rejects.toThrow(
    'SUMMARY_CONTENT_CONFLICT',
  );
  // A missing revision is an error and doesn't mean "write regardless".
  await expect(call('noteComponents:writeMarkdown', id, 'x', undefined as never)).rejects.toThrow(
    'updated_hlc',
  );
  await expect(call('noteComponents:getMarkdown', 'gone')).rejects.toThrow('component_not_found');
  expect(written.updated_hlc).not.toBe(read.updated_hlc);
  // Slides aren't rich text; the error names the operation to use instead.
  const { component } = await addSlides();
  await expect(call('noteComponents:getMarkdown', component.id)).rejects.toThrow('noteComponents:update');
});

test('whoever is writing in a memo or a comment when it goes, alone or with its note, loses no word', async () => {
  const comment = {
    note_id: 'note',
    component_type: 'slide_comment',
    title: '',
    content_text: 'One',
  } as const;
  const [alone, withNote] = [
    await call('noteComponents:create', comment),
    await call('noteComponents:create', comment),
  ].map((row) => row?.id ?? '') as [string, string];
  // The save that follows finds no component and returns null, but its text must turn up in the
  // note's history.
  await call('noteComponents:delete', alone);
  expect(await call('noteComponents:saveText', alone, 'One two')).toBeNull();
  const [kept] = await call('noteComponents:getContentHistory', alone);
  expect(kept?.contentText).toBe('One two');

  await new LectureNotesRepository().deleteLectureNote('note');
  expect(await call('noteComponents:saveText', withNote, 'One three')).toBeNull();
  const entry = await readTrashEntry(library.path('note-trash'), 'note');
  // When the whole note goes, the late text lands in its trash entry instead. The comment deleted
  // earlier is not among the rows there.
  expect(entry?.rows.note_components.map(({ content_text }) => content_text)).toEqual(['One three']);
});
