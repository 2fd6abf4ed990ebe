/*
 * Runs the operations on notes, folders, sidebar and trash through the registry, as a call from a
 * window would, against one temporary library. The handlers are registered once; the tables are
 * emptied after each test, so tests share the library and the `endShares` mock but not their
 * notes. Most states are made by operations, while transcripts, a trigger and an odd date are put
 * into the database directly.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { OperationArguments, OperationName, OperationResult } from '#bridge/contract/contract.ts';
import type { FirstNotes } from '#bridge/contract/first-notes.ts';
import { windowlessEvent } from '#bridge/server/caller.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import { readFirstNotes } from './library/sidebar-operations.ts';
import { setupNoteOperations } from './operations.ts';
import { createTestLibrary, notesAlone, type TestLibrary } from './test-library.ts';

let library: TestLibrary;
const endShares = vi.fn();

beforeAll(() => {
  library = createTestLibrary();
  setupNoteOperations({ ...notesAlone, endShares });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

// Components go before notes and notes before folders, so that no row is deleted while another
// still refers to it.
afterEach(() => {
  library.database.exec('DELETE FROM note_components; DELETE FROM lecture_notes; DELETE FROM folders');
});

afterAll(() => {
  vi.restoreAllMocks();
  library.remove();
});

/** As a window asks. */
function ask<N extends OperationName>(name: N, ...args: OperationArguments<N>): Promise<OperationResult<N>> {
  return runOperation(windowlessEvent(name), name, args) as Promise<OperationResult<N>>;
}

const create = (title: string, folder_id: string | null = null) =>
  ask('lectureNotes:create', { title, lecture_date: '2026-03-02', folder_id });
/**
 * Inserts the row directly, with the text exactly as given, so that a transcript of '[]' can be
 * stored as well. Its id is derived from the note's: one call per note.
 */
const speak = (noteId: string, content: string) =>
  library.database
    .prepare(
      "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, 'transcript', '', ?)",
    )
    .run(`${noteId} transcript`, noteId, content);
const spoken = JSON.stringify([{ createdAt: 0, originalText: 'hello' }]);

test('the note of a calendar event is made once, on its local day', async () => {
  // Noon in UTC falls on 2 March in time zones from UTC−12 up to just below UTC+12, so the
  // expected day doesn't hang on where the test runs there.
  const event = { eventId: 'e', title: 'Review', start: '2026-03-02T12:00:00Z', end: '2026-03-02T13:00:00Z' };
  // As a double click does.
  const [first, second] = await Promise.all([
    ask('lectureNotes:findOrCreateForCalendarEvent', event),
    ask('lectureNotes:findOrCreateForCalendarEvent', event),
  ]);
  // Both requests are under way before either has answered; still only one may create the note,
  // and the other must get the same id.
  expect([first.created, second.created]).toEqual([true, false]);
  expect(second.note).toMatchObject({ id: first.note.id, title: 'Review', lecture_date: '2026-03-02' });

  // The same `eventId` with other times has to lead to the existing note, whose stored start and
  // end then follow the event.
  const moved = { ...event, start: '2026-03-06T12:00:00Z', end: '2026-03-06T13:00:00Z' };
  const { note } = await ask('lectureNotes:findOrCreateForCalendarEvent', moved);
  expect(await ask('lectureNotes:getById', note.id)).toMatchObject({
    id: first.note.id,
    calendar_event_start: moved.start,
    calendar_event_end: moved.end,
  });
});

test('clean-up deletes what is still empty, and nothing that somebody works on', async () => {
  const [written, empty, recorded] = [await create('a'), await create('b'), await create('c')];
  speak(written.id, spoken);
  const release = acquireNoteWork(undefined, [recorded.id], 'recording');
  // The id given twice must come back once among the skipped ones.
  const ids = [written.id, written.id, empty.id, recorded.id];
  expect(await ask('lectureNotes:deleteEmpty', ids)).toEqual({
    deletedIds: [empty.id],
    skippedIds: [written.id],
    failedIds: [recorded.id],
  });
  // The held note is refused in two ways: `deleteEmpty` lists it under `failedIds` and goes on
  // with the others, while a single delete rejects. After `release` the same delete succeeds, so
  // it was the hold alone that stood in the way.
  await expect(ask('lectureNotes:delete', recorded.id)).rejects.toThrow('note_work_active');
  release();
  expect(await ask('lectureNotes:delete', recorded.id)).toBe(true);
});

test('the sidebar reads everything at once; a deleted folder takes its notes along', async () => {
  const folder = await ask('folders:create', { name: 'F' });
  const note = await create('b', folder.id);
  const other = await create('A');
  speak(note.id, spoken);
  // A transcript without entries: the component exists, yet the note must not appear in
  // `noteIdsWithTranscript`.
  speak(other.id, '[]');
  const tree = await ask('sidebar:getTree');
  expect(tree).toMatchObject({
    folders: [{ id: folder.id }],
    noteIdsWithTranscript: [note.id],
    teamspaces: [],
  });
  // 'A' comes first although 'b' was created before it, and although a capital and a small letter
  // are compared.
  expect(tree.notes.map(({ title }) => title)).toEqual(['A', 'b']);

  expect(await ask('folders:delete', folder.id)).toBe(true);
  expect((await ask('sidebar:getTree')).notes.map(({ id }) => id)).toEqual([other.id]);
  const [deleted] = await ask('noteTrash:list');
  expect(deleted?.id).toBe(note.id);
  // The folder it lay in is gone, so the note comes back outside of folders.
  expect((await ask('noteTrash:restore', note.id)).folderId).toBeNull();
});

test('what went before the deletion of a folder broke off is off the web, too', async () => {
  const folder = await ask('folders:create', { name: 'F' });
  const [first, second] = [await create('a', folder.id), await create('b', folder.id)];
  // Makes the deletion break off halfway: the trigger aborts an update of note b, while a can
  // still be changed.
  await library.store.exec(`CREATE TRIGGER held BEFORE UPDATE ON lecture_notes WHEN NEW.title = 'b'
    BEGIN SELECT RAISE(ABORT, 'transfer_in_progress'); END`);
  // The mock is shared by all tests and would still hold calls from earlier ones.
  endShares.mockClear();
  expect(await ask('folders:delete', folder.id)).toBe(false);
  await library.store.exec('DROP TRIGGER held');
  // The order in which the two notes are handed over is left open; both have to be there, even the
  // one whose update failed.
  const noteIds = expect.arrayContaining([first.id, second.id]);
  expect(endShares).toHaveBeenCalledWith({ noteIds, folderIds: [folder.id] });
});

test('what joins the texts of several writers stays in the core', async () => {
  const { id } = await create('a');
  // A recognizable value in the metadata, to be looked for in each answer below.
  const metadata = JSON.stringify({ document: 'AAAA' });
  const summary = {
    note_id: id,
    component_type: 'summary',
    title: '',
    content_text: '[]',
    metadata,
  } as const;
  const component = await ask('noteComponents:create', summary);
  const componentId = component?.id ?? '';
  const answers = [
    component,
    await ask('noteComponents:duplicate', componentId),
    await ask('noteComponents:writeMarkdown', componentId, '# Heat', component?.updated_hlc ?? ''),
    await ask('noteComponents:getByNoteId', id),
    await ask('lectureNotes:getWithComponents', id),
  ];
  // Searching the whole answer as JSON finds the value at whatever depth it sits, also within a
  // metadata string.
  for (const answer of answers) expect(JSON.stringify(answer)).not.toContain('AAAA');
});

test('the notes with which a page starts are known to be old once windows were told of a change', async () => {
  const account = { accountId: null, dataStore: library.store, storageRoot: '', auth: null };
  // The quotation marks have to survive the JSON that `readFirstNotes` returns as text.
  await create('a "quoted" title');
  await create('b');
  // As a program that took the day for a number once left it.
  library.database.exec("UPDATE lecture_notes SET lecture_date = 2026 WHERE title = 'b'");
  const read = async (): Promise<FirstNotes> =>
    JSON.parse(await runWithAccountOperation(account, readFirstNotes));
  const { notes, changes } = await read();
  const { notes: rows } = await ask('sidebar:getLists');
  expect(rows).toHaveLength(2);
  // `notes` holds one array per column instead of one object per note, so each array is compared
  // with that column taken from the listed rows, in the same order.
  for (const [name, values] of Object.entries(notes)) {
    expect(values).toEqual(rows.map((row) => row[name as keyof ListedNote]));
  }
  expect(await ask('sidebar:isUnchanged', changes)).toBe(true);
  // Nothing in the database changes here; the message alone must make the `changes` value read
  // above count as outdated.
  safeBroadcast('desktopSync:storeChanged', { accountId: null, tables: ['lecture_notes'] });
  expect(await ask('sidebar:isUnchanged', changes)).toBe(false);
});

test('without storage of its own an account has no trash', async () => {
  const context = { accountId: 'ann', dataStore: library.store, storageRoot: '', auth: null };
  await runWithAccountOperation(context, async () => {
    // Listing gives an empty answer, while restoring and deleting reject. The id 'x' belongs to no
    // entry, so the error tells that the missing trash was noticed, not a missing entry.
    expect(await ask('noteTrash:list')).toEqual([]);
    await expect(ask('noteTrash:restore', 'x')).rejects.toThrow('note_trash_unavailable');
    await expect(ask('noteTrash:deletePermanently', 'x')).rejects.toThrow('note_trash_unavailable');
  });
});
