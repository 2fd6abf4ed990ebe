/*
 * Runs plugin calls through `PluginApi.invoke` as a plugin would make them, against a test library
 * with note operations and open documents set up. The `call` helper puts a call into an account
 * and gives it a caller with all permissions unless told otherwise. What the API reports to the
 * outside lands in arrays that the tests then look at. Tests about typing also join a test window
 * on the same note, so that edits of a user and of a plugin meet. The library and the API are made
 * anew for each test, so numbering of notes starts over.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { openDocuments } from '#main/documents/open-documents.ts';
import { closeAccountMeetingNotes } from '#main/documents/registry.ts';
import { serveTestWindows, TestWindow } from '#main/documents/test-window.ts';
import { writeNoteText } from '#main/documents/write-note-text.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { setupNoteOperations } from '#main/notes/operations.ts';
import { createTestLibrary, notesAlone, type TestLibrary } from '#main/notes/test-library.ts';
import { PLUGIN_PERMISSIONS, type PluginPermission } from '#shared/plugins/manifest.ts';
import { KnownTexts } from './known-texts.ts';
import { PluginApi, type PluginCaller } from './methods.ts';

let library: TestLibrary;
let api: PluginApi;
/**
 * Pairs of event name and data, in the order in which they were told.
 */
const told: unknown[][] = [];
const unshared: string[] = [];

/**
 * The accounts share one data store and differ in their id and storage root, so what keeps them
 * apart in these tests is the account id.
 */
const contextOf = (accountId: string): AccountOperationContext => ({
  accountId,
  dataStore: library.store,
  storageRoot: library.path(accountId),
  auth: null,
});
/** In the main window. */
const shown: string[] = [];
/**
 * Each call makes a caller with empty known texts. A test in which the plugin has to remember what
 * it read or wrote must make one caller and pass it along.
 */
const plugin = (granted: readonly PluginPermission[] = PLUGIN_PERMISSIONS): PluginCaller => ({
  id: 'com.example.all',
  granted: new Set(granted),
  known: new KnownTexts(),
  subscriptions: new Set(),
  closed: new AbortController().signal,
  // Not in use by default, so notes that the tests create don't come on screen unless a test
  // overrides this.
  isInUse: () => false,
});
// biome-ignore lint/suspicious/noExplicitAny: plugins see plain objects.
type Answer = any;
/**
 * Without a caller given, the call comes from a plugin that knows no texts yet, as if its window
 * had just been opened.
 */
const call = (method: string, params?: unknown, caller = plugin(), account = 'ann'): Promise<Answer> =>
  runWithAccountOperation(contextOf(account), () => api.invoke(caller, method, params));

beforeAll(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  serveTestWindows();
  // The real open documents replace the stand-alone ones, as the memo tests need a text that a
  // window and a plugin edit together.
  setupNoteOperations({ ...notesAlone, openDocuments });
});
beforeEach(() => {
  library = createTestLibrary();
  // Emptied in place, because the callbacks given to the API push into these same arrays.
  told.length = 0;
  shown.length = 0;
  api = new PluginApi({
    store: library.store,
    endShares: ({ noteIds }) => void unshared.push(...noteIds),
    tell: (event, data) => told.push([event, data]),
    activeNoteId: () => null,
    selectNote: (noteId) => void shown.push(noteId),
  });
});
afterEach(async () => {
  TestWindow.open.clear();
  // Ann's notes are closed before the library under them is removed.
  await closeAccountMeetingNotes('ann');
  library.remove();
});
afterAll(() => {
  connectPages(null);
  vi.restoreAllMocks();
});

test('numbers name the notes of one account only, and nothing happens without permission', async () => {
  const { id } = await call('notes:create', { title: 'Mine' });
  expect(id).toBe(1);
  // Number 1 was given out in Ann's account. For Bob it fails at the alias, so the call doesn't
  // get as far as a note of hers.
  await expect(call('notes:getContent', { noteId: id }, plugin(), 'bob')).rejects.toThrow(
    'Plugin lecture_note alias 1 does not resolve to an entity',
  );
  const reader = plugin(['notes:read']);
  await expect(call('notes:update', { noteId: id, title: 'Taken' }, reader)).rejects.toThrow('notes:write');
  // `actions:invoke` asks for no permission by itself, so this shows that the action inside it is
  // still checked.
  await expect(
    call('actions:invoke', { action: 'notes.create', payload: { title: 'x' } }, reader),
  ).rejects.toThrow('notes:write');
  expect(await call('notes:list', {}, reader)).toMatchObject([{ id, title: 'Mine' }]);
  // One event, from the first create: the refused update and the refused second create told
  // nothing.
  expect(told.map(([event]) => event)).toEqual(['noteCreated']);
});

test('a new note comes on screen only when the user is in the plugin’s window', async () => {
  await call('notes:create', { title: 'By night' });
  expect(shown).toEqual([]);
  await call('notes:create', { title: 'By hand' }, { ...plugin(), isInUse: () => true });
  expect(shown).toHaveLength(1);
});

test('what the user types stays, whatever a plugin writes', async () => {
  const { id } = await call('notes:create', { title: 'Lecture' });
  // The test window joins by stored id, and the number resolves to it only within Ann's account.
  const noteId = await runWithAccountOperation(contextOf('ann'), () =>
    api.aliases.resolve('lecture_note', id),
  );
  // One caller for the writes that follow, so that each can build on what the one before left in
  // its known texts.
  const writer = plugin();
  await call('notes:setMemo', { noteId: id, markdown: 'first' }, writer);
  const window = await runWithAccountOperation(contextOf('ann'), () => TestWindow.join(noteId));
  window.editor.tf.insertNodes({ type: 'p', children: [{ text: 'typed' }] }, { at: [0] });
  // The writer knows `first`, so `second` takes its place. It has not yet seen `typed`, so that
  // line stays.
  await call('notes:setMemo', { noteId: id, markdown: 'second' }, writer);
  const { markdown } = await call('notes:getMemo', { noteId: id }, writer);
  // Sorted, since the test is about which lines are left and not about where they stand.
  expect(markdown.trim().split(/\n+/).toSorted()).toEqual(['second', 'typed']);

  // It has read the line, so it may take it out.
  await call('notes:setMemo', { noteId: id, markdown: 'third' }, writer);
  // Read by another caller, so that looking at the result doesn't add to what the writer knows.
  expect((await call('notes:getContent', { noteId: id })).memo.trim()).toBe('third');

  // After a restart it doesn't know what it wrote, and brings it all again.
  window.editor.tf.insertNodes({ type: 'p', children: [{ text: 'typed again' }] }, { at: [1] });
  // This caller knows nothing, so the blocks that its text shares with the note count as its own.
  // The note holds `third` and `typed again`: `third` is shared and doesn't come twice, `fourth`
  // is added and `typed again` stays.
  await call('notes:setMemo', { noteId: id, markdown: 'third\n\nfourth' }, plugin());
  const { memo } = await call('notes:getContent', { noteId: id });
  expect(memo.trim().split(/\n+/).toSorted()).toEqual(['fourth', 'third', 'typed again']);
});

test('a picture from outside that a plugin writes waits for a click, however often it is written', async () => {
  const writer = plugin();
  const { id: noteId } = await call('notes:create', { title: 'Pictures' });
  const [own, theirs] = ['https://example.com/own.png', 'https://example.com/?notes'];
  const id = await runWithAccountOperation(contextOf('ann'), () =>
    api.aliases.resolve('lecture_note', noteId),
  );
  const picture = { type: 'img', url: own, children: [{ text: '' }] };
  // Written past the plugin API, so this picture is in the note without a mark before the plugin
  // writes.
  await runWithAccountOperation(contextOf('ann'), () => writeNoteText(id, [picture], { base: [] }));
  // In the second round the plugin's picture already stands in the note. It has to keep its mark
  // then, and not pass for a known picture because it was found there.
  for (const text of ['one', 'two']) {
    const { memo } = await call('notes:getContent', { noteId }, writer);
    expect(memo).toContain(own);
    const markdown = `![](${own})\n\n${text}\n\n![](${theirs})`;
    const { componentId } = await call('notes:setMemo', { noteId, markdown }, writer);
    // The mark is looked up in the stored JSON of the component, where the picture is a block with
    // its own fields.
    const { contentText } = await call('notes:getComponent', { componentId });
    const pictures = JSON.parse(contentText).filter(({ type }: Answer) => type === 'img');
    expect(pictures.map(({ url, unreviewed }: Answer) => [url, unreviewed])).toEqual([
      [own, undefined],
      [theirs, true],
    ]);
  }
});

test('texts that come together follow one another, and speakers go by their names', async () => {
  const { id: noteId } = await call('notes:create', { title: 'Together' });
  const caller = plugin();
  // The three writes start together from one caller. Each has to know the text before it to
  // replace it, so only the last may be left.
  await Promise.all(
    ['One', 'Two', 'Three'].map((markdown) => call('notes:setMemo', { noteId, markdown }, caller)),
  );
  expect((await call('notes:getMemo', { noteId })).markdown.trim()).toBe('Three');
  // Text to speaker. The label SPEAKER_01 is expected to come out as Bob, the second name to
  // appear, and the line without a speaker must at least be accepted.
  const said = { Hello: 'Ann', Good: 'Bob', evening: 'Ann', there: 'SPEAKER_01', all: undefined };
  await Promise.all(
    Object.entries(said).map(([text, speaker], index) =>
      call('notes:appendTranscriptLine', { noteId, text, startMs: index * 1000, speaker }),
    ),
  );
  const { transcript } = await call('notes:getContent', { noteId });
  // The classes `[^B]*` and `[^A]*` keep the other name from standing between a speaker and the
  // text, so each text is tied to the right one.
  expect(transcript).toMatch(/Ann[^B]*Hello[\s\S]*Bob[^A]*Good[\s\S]*Ann[^B]*evening[\s\S]*Bob[^A]*there/);
});

test('parts of notes', async () => {
  const { id: noteId } = await call('notes:create', { title: 'Parts' });
  // An empty memo is a valid text that reads back as empty, but it gives a summary nothing to work
  // from, as the next call shows.
  await call('notes:setMemo', { noteId, markdown: '' });
  expect(await call('notes:getMemo', { noteId })).toEqual({ markdown: '' });
  await expect(call('ai:summarize', { noteId })).rejects.toThrow('has no transcript, memo, or summary');
  await call('notes:setSummary', { noteId, markdown: '# One' });
  // The second summary replaces the first instead of standing beside it, which the list of
  // components at the end confirms.
  const { componentId } = await call('notes:setSummary', { noteId, markdown: '# Two' });
  await expect(
    call('notes:appendTranscriptLine', { noteId, text: '', startMs: 5, endMs: 4 }),
  ).rejects.toThrow('endMs must be >= startMs');
  // Both lines arrive at once while the note has no transcript yet, and still have to end up in
  // one component in order of time.
  await Promise.all(
    ['Hello', 'there'].map((text, index) =>
      call('notes:appendTranscriptLine', { noteId, text, startMs: index * 1000, speaker: 'SPEAKER_00' }),
    ),
  );
  const content = await call('notes:getContent', { noteId });
  expect(content.summary.trim()).toBe('# Two');
  expect(content.transcript).toMatch(/Hello[\s\S]*there/);

  const data = Buffer.from('%PDF-1.4 slides');
  const attached = await call('files:attach', {
    noteId,
    fileName: 'Week.PDF',
    data,
    componentType: 'slides',
  });
  expect(await call('files:read', { fileId: attached.fileId })).toEqual({
    fileName: 'Week.PDF',
    mimeType: 'application/pdf',
    sizeBytes: data.length,
    data,
  });
  // Whoever may delete files may not delete texts.
  await expect(call('files:delete', { componentId })).rejects.toThrow('has no file');
  // The attachment has two numbers: `fileId` is for reading the file and `id` names the component,
  // which is what a delete takes.
  await call('files:delete', { componentId: attached.id });
  const other = await call('notes:create', { title: 'Other' });
  // The component is the summary of the first note, but the request names the second.
  const foreign = { noteId: other.id, componentType: 'summary', title: 'x', contentText: 'x', componentId };
  await expect(call('notes:upsertComponent', foreign)).rejects.toThrow('does not belong to note');
  const left = await call('notes:listComponents', { noteId });
  // The slides are gone, the summary is there once, and the refused calls have changed nothing.
  expect(left.map((part: Answer) => part.componentType).sort()).toEqual(['memo', 'summary', 'transcript']);
});

test('folders are sorted as people count, and nothing is deleted that is being worked on', async () => {
  const { id: parentId } = await call('folders:create', { name: 'Course' });
  // Created with 10 before 2, which is also how plain string order would put them, so the expected
  // result can't come about by chance.
  for (const name of ['Week 10', 'Week 2']) await call('folders:create', { name, parentId });
  const [course] = await call('notes:listFolders');
  expect(course.children.map(({ name }: Answer) => name)).toEqual(['Week 2', 'Week 10']);

  const { id: noteId } = await call('notes:create', { title: 'Live', folderId: parentId });
  // The work lock goes by stored ids, so the note is read from the database instead of through its
  // number.
  const [note] = await DatabaseService.getInstance().lectureNotes.getAllLectureNotesSimple();
  const release = acquireNoteWork('ann', [note?.id ?? ''], 'recording');
  // The folder is refused because of the note inside it, even though the folder itself is not
  // locked.
  await expect(call('folders:delete', { folderId: parentId })).rejects.toThrow('note_work_active');
  await expect(call('notes:delete', { noteId })).rejects.toThrow('note_work_active');
  release();
  await call('folders:delete', { folderId: parentId });
  expect(await call('notes:list', {})).toEqual([]);
  // Only the delete that went through has ended shares, so the note is listed once.
  expect(unshared).toEqual([note?.id]);
});
