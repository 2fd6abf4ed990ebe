/*
 * Runs the note trash against a test library with a real database and real files, from copying a
 * note through listing and expiry to restoring it. A typical test builds a note, deletes it
 * through the repository, which puts the copy under the trash root, and then restores it and
 * compares rows and files. Where the note has to stay alive beside its copy, the capture is called
 * directly instead. Library, repository and trash root are set up anew before each test, so
 * nothing carries over between them.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NOTE_TRASH_RETENTION_MS } from '../constants.ts';
import { connectSystemTrash } from '../files/file-disposal.ts';
import { writeImageOriginal } from '../files/image-originals.ts';
import { LectureNotesRepository } from '../library/lecture-notes-repository.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { captureNoteToTrash, captureSyncTombstonedNotes } from './note-trash.ts';
import { deleteTrashEntry, listNoteTrash, purgeExpiredNoteTrash } from './note-trash-entries.ts';
import { removeEntriesOfLivingNotes, restoreNoteFromTrash } from './note-trash-restore.ts';

const IMAGE = '0190b0a0-0000-7000-8000-00000000000a';
/**
 * Gets a reference row but no local file, so there are no bytes of it to copy into the trash.
 */
const CLOUD_IMAGE = '0190b0a0-0000-7000-8000-00000000000b';

let library: TestLibrary;
let notes: LectureNotesRepository;
let trashRoot: string;

beforeEach(() => {
  library = createTestLibrary();
  notes = new LectureNotesRepository();
  // Only the path; the folder comes into being with the first copy. It has to be the folder the
  // repository itself uses, since the tests delete through the repository and then look here.
  trashRoot = library.path('note-trash');
  // Disposed files vanish at once instead of landing in the trash of the machine that runs the
  // tests.
  connectSystemTrash(async (path) => rmSync(path));
  // Failed file copies are logged and then tolerated, and some tests cause them on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

const text = (...parts: unknown[]) => JSON.stringify([{ type: 'p', children: parts }]);

/** Slides with a memo, a transcript of two recordings, and a text with an image from here and one from the cloud. */
async function writeNote(more = {}) {
  const note = await notes.createLectureNote({ title: 'Lecture', lecture_date: '2026-03-02', ...more });
  const { components } = notes;
  const add = (
    component_type: 'slide_memo' | 'transcript' | 'summary',
    content_text: string,
    metadata = {},
  ) =>
    components.createNoteComponent({
      note_id: note.id,
      component_type,
      title: component_type,
      content_text,
      metadata: JSON.stringify(metadata),
    });

  const pdf = library.path('slides/week 1.pdf');
  writeFileSync(pdf, '%PDF-1');
  // Slides come first because the memo below needs their component id in its metadata.
  const slides = await components.createNoteComponentWithFile(
    { note_id: note.id, component_type: 'slides', title: 'Slides' },
    pdf,
  );
  await add('slide_memo', text({ text: 'on page 1' }), { slidesComponentId: slides?.id, slideIndex: 1 });

  const picture = library.path('files/picture.png');
  writeFileSync(picture, 'small');
  // The larger original belongs to the picture through the reference id, not through a row of its
  // own. The copy has to look it up separately, and the restore has to file it under the new id.
  await writeImageOriginal(picture, IMAGE, { bytes: Buffer.from('large'), extension: '.jpg' });
  const file = await components.fileMetadata.registerFile(picture, 'image/png');
  library.database
    .prepare("INSERT INTO file_refs (id, kind, r2_key) VALUES (?, 'image', ''), (?, 'image', '')")
    .run(IMAGE, CLOUD_IMAGE);
  // This link leads from the reference to the file on disk. Looking up files joins over it, so the
  // first image yields a path and the cloud one yields nothing.
  library.database
    .prepare('INSERT INTO file_ref_local_files (file_ref_id, file_inode) VALUES (?, ?)')
    .run(IMAGE, file?.inode ?? null);
  // The last reference is malformed on purpose: it must be skipped without costing the note its
  // copy.
  await add(
    'summary',
    text({ text: `A summary orvo-file:///${IMAGE} orvo-file:///${CLOUD_IMAGE} orvo-file:broken` }),
  );
  const session = 'standard-1700000000000';
  const entries = [
    { createdAt: 1, originalText: 'hi', sessionId: session },
    { createdAt: 2, originalText: 'The intro', sessionId: 'intro' },
  ];
  // The session id stands in the entries, as a key of the engines and as the recording's own id. A
  // restore that renames it in one place only would lose the link between a recording and its
  // engine.
  await add('transcript', JSON.stringify(entries), {
    transcriptionEngines: { [session]: 'device' },
    recordingSessionId: session,
  });
  return note;
}

test('a deleted note comes back whole, as a new one', async () => {
  const note = await writeNote();
  expect(await notes.deleteLectureNote(note.id)).toBe(true);
  expect(existsSync(library.path('slides/week 1.pdf'))).toBe(false);
  const [item] = await listNoteTrash(trashRoot);
  expect(item).toMatchObject({ id: note.id, title: 'Lecture', lectureDate: '2026-03-02' });
  expect(item?.preview).toMatch(/^A summary/);

  // Both restores start before either is done, as with a double click. Exactly one may succeed,
  // otherwise the note would come back twice.
  const attempts = await Promise.allSettled([
    restoreNoteFromTrash(trashRoot, note.id),
    restoreNoteFromTrash(trashRoot, note.id),
  ]);
  const [restored] = attempts.flatMap((attempt) => (attempt.status === 'fulfilled' ? [attempt.value] : []));
  expect(attempts.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  if (!restored) throw new Error('Not restored');
  expect(restored.noteId).not.toBe(note.id);
  expect(await notes.getLectureNoteById(restored.noteId)).toMatchObject({
    title: 'Lecture',
    deleted_at: null,
  });

  const components = await notes.components.getNoteComponentsByNoteId(restored.noteId);
  const of = (type: string) => components.find(({ component_type }) => component_type === type);
  const slides = of('slides');
  expect(readFileSync(slides?.file?.file_path ?? '', 'utf8')).toBe('%PDF-1');
  // The memo must follow its slides to their new id; the old one would point at a deleted
  // component.
  expect(JSON.parse(of('slide_memo')?.metadata ?? '')).toMatchObject({ slidesComponentId: slides?.id });

  // The pattern takes only references with a full 36-character id, so the broken one drops out:
  // index 0 is the local image, index 1 the cloud one.
  const references = of('summary')?.content_text?.match(/orvo-file:\/\/\/[0-9a-f-]{36}/g) ?? [];
  expect(references[1]).toContain(CLOUD_IMAGE);
  // An image whose file was copied gets a new id, while the cloud image keeps the old one. The
  // last 36 characters of the match are the bare id.
  const image = references[0]?.slice(-36);
  expect(image).not.toBe(IMAGE);
  expect(readFileSync(library.path(`files/originals/${image}.jpg`), 'utf8')).toBe('large');
  const refs = library.database.prepare('SELECT id, r2_key FROM file_refs WHERE deleted_at IS NULL').all();
  expect(refs.find(({ id }) => id === image)?.r2_key).toBe(`sync-blobs/v1/users/__local__/files/${image}`);

  const transcript = of('transcript');
  const [{ sessionId }, other] = JSON.parse(transcript?.content_text ?? '');
  expect(other.originalText).toBe('The intro');
  // The session gets another prefix but keeps its number, so standard-1700000000000 itself would
  // fail here. The engines must be keyed by the same new id.
  expect(sessionId).toMatch(/^(?!standard).*-1700000000000$/);
  expect(JSON.parse(transcript?.metadata ?? '').transcriptionEngines).toEqual({ [sessionId]: 'device' });

  // A successful restore uses up its entry, so a later attempt finds nothing.
  expect(await listNoteTrash(trashRoot)).toEqual([]);
  await expect(restoreNoteFromTrash(trashRoot, note.id)).rejects.toThrow('note_trash_entry_missing');
});

test('a chat comes back from a channel without what others have put into it', async () => {
  const note = await notes.createLectureNote({ title: 'Shared', lecture_date: '2026-03-02' });
  await notes.components.createNoteComponent({
    note_id: note.id,
    component_type: 'summary',
    title: '',
    content_text: text({ text: 'A summary' }),
  });
  library.database.exec(`
    UPDATE lecture_notes SET channel_id = 'club';
    INSERT INTO chat_sessions (id, note_id, channel_id, title) VALUES ('chat', '${note.id}', 'club', '');
    INSERT INTO chat_messages (id, session_id, channel_id, user_id, role, content)
      VALUES ('1', 'chat', 'club', NULL, 'user', 'Own'), ('2', 'chat', 'club', 'ben', 'assistant', 'Others')`);
  // The copy takes the messages of everybody in the session; leaving out those of others is up to
  // the restore.
  await captureNoteToTrash(library.store, trashRoot, note.id);
  // The note was never deleted, so its messages are still there. Without this the query below
  // would find them next to the restored one.
  library.database.exec('DELETE FROM chat_messages');
  await restoreNoteFromTrash(trashRoot, note.id);
  expect(library.database.prepare('SELECT content, channel_id FROM chat_messages').all()).toEqual([
    { content: 'Own', channel_id: null },
  ]);
});

test('notes whose files had the same name come back at the same time', async () => {
  // As long as a name may be.
  const path = library.path(`slides/${'가'.repeat(83)}.pdf`);
  // Each syllable takes 3 bytes in UTF-8, so the name has 83 × 3 + 4 = 253 bytes. Many file
  // systems stop at 255, which leaves hardly any room for a suffix that tells two files apart.
  const deleted: string[] = [];
  for (const content of ['one', 'two']) {
    const note = await notes.createLectureNote({ title: content, lecture_date: '2026-03-02' });
    // The path is free again in the second round because deleting the first note took its file
    // away.
    writeFileSync(path, content);
    const slides = { note_id: note.id, component_type: 'slides', title: 'Slides' } as const;
    await notes.components.createNoteComponentWithFile(slides, path);
    await notes.deleteLectureNote(note.id);
    deleted.push(note.id);
  }
  // Started together, both restores want the same file name; neither may overwrite the other's
  // content.
  const restored = await Promise.all(deleted.map((id) => restoreNoteFromTrash(trashRoot, id)));
  const contents = restored.map(async ({ noteId }) => {
    const [slides] = await notes.components.getNoteComponentsByNoteId(noteId);
    return readFileSync(slides?.file?.file_path ?? '', 'utf8');
  });
  expect(await Promise.all(contents)).toEqual(['one', 'two']);
});

test('a note that a crash left both among the notes and in the trash leaves the trash', async () => {
  const note = await writeNote();
  // Copying without deleting leaves what a crash between the two steps would leave.
  await captureNoteToTrash(library.store, trashRoot, note.id);
  await removeEntriesOfLivingNotes(trashRoot);
  expect(await listNoteTrash(trashRoot)).toEqual([]);

  await notes.deleteLectureNote(note.id);
  // Now the note is really deleted, so the same cleanup must spare its entry.
  await removeEntriesOfLivingNotes(trashRoot);
  expect(await listNoteTrash(trashRoot)).toHaveLength(1);
  const entry = join(trashRoot, note.id);
  // The restore removes the entry, so a copy is set aside to put back afterwards.
  const copy = library.path('copy');
  cpSync(entry, copy, { recursive: true });
  const { noteId } = await restoreNoteFromTrash(trashRoot, note.id);
  cpSync(copy, entry, { recursive: true });
  // Imitates a crash after the note came back but before its entry went. The old note is still
  // deleted, so only this file, naming the living new note, shows that the entry is done with.
  writeFileSync(join(entry, 'restored-as'), noteId);
  await removeEntriesOfLivingNotes(trashRoot);
  expect(await listNoteTrash(trashRoot)).toEqual([]);
});

test('a restored note keeps its place only where that still exists', async () => {
  const event = { calendar_event_id: 'e', calendar_event_start: 's', calendar_event_end: 't' };
  const note = await notes.createLectureNoteForCalendarEvent({ lecture_date: '2026-03-02', ...event });
  // Some content is needed, since an empty note gets no copy in the trash.
  await notes.components.createNoteComponent({
    note_id: note.id,
    component_type: 'routine_output',
    title: '',
    content_text: 'x',
  });
  library.database.exec(`
    INSERT INTO folders (id, name, path, channel_id) VALUES ('left', '', '/', 'team');
    UPDATE lecture_notes SET folder_id = 'left', channel_id = 'team';
  `);
  await notes.deleteLectureNote(note.id);
  // The successor takes over the calendar event while the first note lies in the trash. The
  // restored note has to come back without the event, or two notes would claim it.
  const successor = await notes.createLectureNoteForCalendarEvent({ lecture_date: '', ...event });
  const restored = await restoreNoteFromTrash(trashRoot, note.id);
  expect(restored).toMatchObject({ channelId: null, folderId: null });
  expect((await notes.getLectureNoteById(restored.noteId))?.calendar_event_id).toBeNull();
  expect((await notes.getLectureNoteByCalendarEventId('e'))?.id).toBe(successor.id);
});

test('a failed restore leaves the entry and no files', async () => {
  const note = await writeNote();
  await notes.deleteLectureNote(note.id);
  // Components can't be inserted any more, so the restore breaks off partway and has to undo its
  // rows as well as the files it has put in place.
  library.database.exec(
    "CREATE TRIGGER refuse BEFORE INSERT ON note_components BEGIN SELECT RAISE(ABORT, 'full'); END",
  );
  await expect(restoreNoteFromTrash(trashRoot, note.id)).rejects.toThrow('full');
  // The deletion had already emptied this folder, so anything found here would be left over from
  // the failed restore.
  expect(readdirSync(library.path('slides'))).toEqual([]);
  expect(await notes.getAllLectureNotesSimple()).toEqual([]);
  expect(await listNoteTrash(trashRoot)).toHaveLength(1);
});

test('a deletion that fails or is cut short takes no text along, and the next one copies what was written since', async () => {
  const note = await writeNote();
  const before = await notes.components.getNoteComponentsByNoteId(note.id);
  // Marking the note as deleted is an update of its row, so the deletion fails there and must
  // leave the components and the slides file as they were.
  library.database.exec(
    "CREATE TRIGGER refuse BEFORE UPDATE ON lecture_notes BEGIN SELECT RAISE(ABORT, 'cut short'); END",
  );
  expect(await notes.deleteLectureNote(note.id)).toBe(false);
  expect(await notes.components.getNoteComponentsByNoteId(note.id)).toEqual(before);
  expect(existsSync(library.path('slides/week 1.pdf'))).toBe(true);

  library.database.exec('DROP TRIGGER refuse');
  const summary = before.find(({ component_type }) => component_type === 'summary');
  // An entry left by the failed attempt would still hold the old summary. The copy is skipped only
  // for a note already marked as deleted, so the next deletion of this living note writes it anew.
  await notes.components.updateNoteComponent(summary?.id ?? '', { content_text: text({ text: 'Later' }) });
  expect(await notes.deleteLectureNote(note.id)).toBe(true);
  expect((await listNoteTrash(trashRoot))[0]?.preview).toBe('Later');
});

test('a file that can’t be copied costs a deleted note nothing but that file', async () => {
  const note = await writeNote();
  const slides = library.path('slides/week 1.pdf');
  rmSync(slides);
  // As on a full disk, the copy fails although the file is there.
  mkdirSync(slides);
  // The directory passes the check for existence but fails to copy, so the slides file is left out
  // and the rest goes on.
  await notes.deleteLectureNote(note.id);
  const restored = await restoreNoteFromTrash(trashRoot, note.id);
  const types = (await notes.components.getNoteComponentsByNoteId(restored.noteId)).map(
    ({ component_type }) => component_type,
  );
  // The slides component doesn't come back without its file, but the memo that referred to it
  // does.
  expect(types.sort()).toEqual(['slide_memo', 'summary', 'transcript']);
});

test('a clock that is wrong for a while empties no trash, one that stays ahead does', async () => {
  const note = await writeNote();
  await notes.deleteLectureNote(note.id);
  const day = 24 * 60 * 60 * 1000;
  // Only the date is faked; timers stay real, so that file and database work still completes.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Each call moves the clock on from where the last one left it, so the steps add up: 1000 days
  // forward and 999 back come to one day.
  const countAfter = async (milliseconds: number) => {
    vi.setSystemTime(Date.now() + milliseconds);
    return (await listNoteTrash(trashRoot)).length;
  };
  // Small steps change nothing. Further down, the entry survives the first look after 60 days and
  // another half a day later, and is gone at the third, one and a half days after the first.
  expect([await countAfter(0), await countAfter(day + 1)]).toEqual([1, 1]);
  // Started with a wrong date, which the network then puts right.
  expect([await countAfter(1000 * day), await countAfter(-999 * day)]).toEqual([1, 1]);
  // Not used for long: the first day only says so.
  expect([await countAfter(60 * day), await countAfter(day / 2), await countAfter(day)]).toEqual([1, 1, 0]);
  // Restoring the mocks after each test doesn't bring back the real clock.
  vi.useRealTimers();
});

test('only what is worth it is kept, and not for ever', async () => {
  const empty = await notes.createLectureNote({ lecture_date: '' });
  await notes.deleteLectureNote(empty.id);
  expect(await listNoteTrash(trashRoot)).toEqual([]);

  // Another device deleted the note; a component was thrown away long before.
  const note = await writeNote();
  // The memo's deletion lies six years before that of the note, far outside the span that counts
  // as deleted together, so it must stay out of the copy.
  library.database.exec(`
    CREATE TABLE IF NOT EXISTS note_trash_tombstones (note_id TEXT PRIMARY KEY);
    UPDATE note_components SET deleted_at = '2020-01-01T00:00:00.000Z' WHERE component_type = 'slide_memo';
  `);
  library.database
    .prepare("UPDATE lecture_notes SET deleted_at = '2026-01-01T00:00:00.000Z' WHERE id = ?")
    .run(note.id);
  library.database.prepare('INSERT INTO note_trash_tombstones VALUES (?)').run(note.id);
  // Goes by the marks in the table rather than by the notes' state, and removes a mark only once
  // its note is copied.
  await captureSyncTombstonedNotes(library.store, trashRoot);
  expect(library.database.prepare('SELECT * FROM note_trash_tombstones').all()).toEqual([]);
  // Reads the stored rows directly, as a restore would hide whether the memo was left out of the
  // copy or only not brought back.
  const { rows } = JSON.parse(readFileSync(join(trashRoot, note.id, 'note.json'), 'utf8'));
  expect(rows.note_components.map((row: { component_type: string }) => row.component_type).sort()).toEqual([
    'slides',
    'summary',
    'transcript',
  ]);

  // One second short of the retention, counted from the copying and not from the note's own
  // deletion date in January. Adding 5000 ms goes past the limit.
  const almost = Date.now() + NOTE_TRASH_RETENTION_MS - 1000;
  await purgeExpiredNoteTrash(trashRoot, almost);
  expect(await listNoteTrash(trashRoot, almost)).toHaveLength(1);
  expect(await listNoteTrash(trashRoot, almost + 5000)).toEqual([]);
  // No purge ran since the entry was last seen, so listing itself has removed the expired folder.
  expect(readdirSync(trashRoot)).toEqual([]);
});

test.each(['..', '../slides', '.', '', 'a/b', '/etc'])('%j is no entry of the trash', async (id) => {
  // The root exists, so a refusal comes from the id and not from a missing folder.
  mkdirSync(trashRoot);
  // A neighbour of the trash folder, which an id like ../slides would reach if it were simply
  // joined to the root.
  writeFileSync(library.path('slides/kept.pdf'), 'x');
  expect(await deleteTrashEntry(trashRoot, id)).toBe(false);
  await expect(restoreNoteFromTrash(trashRoot, id)).rejects.toThrow('note_trash_entry_missing');
  // There is no such note, which alone would end the copy quietly. The error must come from
  // building the entry's path, before anything is read or removed.
  await expect(captureNoteToTrash(library.store, trashRoot, id)).rejects.toThrow();
  expect(existsSync(library.path('slides/kept.pdf'))).toBe(true);
});
