/*
 * Drives the service with simulated windows and the AI's tools, and compares what the windows
 * show, what the live session holds and what is stored. Edits reach the other windows and the
 * store a little later, so many expectations wait with vi.waitFor instead of looking once. All
 * tests share one library and one account, but each gets a new note with the blocks a, "one", and
 * b, "two". After each test the account's notes are closed, so that no session reaches into the
 * next one.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { onLocalStoreWrite } from '#main/database/store/store-changes.ts';
import { readNoteContentHistory } from '#main/notes/components/content-history.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { LectureNotesRepository } from '#main/notes/library/lecture-notes-repository.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { getNoteTrashRoot, readTrashEntry } from '#main/notes/trash/note-trash-entries.ts';
import { restoreNoteFromTrash } from '#main/notes/trash/note-trash-restore.ts';
import { createRecordingTimestamp } from '#shared/rich-text/recording-timestamp.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import type { MeetingNotesSession } from './meeting-notes-session.ts';
import { closeAccountMeetingNotes, getMeetingNotesService, saveOpenDocuments } from './registry.ts';
import { serveTestWindows, shownIn, TestWindow } from './test-window.ts';

let library: TestLibrary;
let context: AccountOperationContext;
let notes = 0;
let noteId: string;

const p = (id: string, text: string): RichTextElement => ({ type: 'p', id, children: [{ text }] });
const inAccount = <T>(work: () => T) => runWithAccountOperation(context, work);
/**
 * Looked up at each call rather than kept, since the account's notes are closed after each test.
 */
const service = () => inAccount(getMeetingNotesService);
const components = () => DatabaseService.getInstance().noteComponents;
const storedRow = async () => (await components().getNoteComponentsByType(noteId, 'meeting_notes'))[0];
/**
 * One string for each top-level block. It suits flat blocks only: a child that is itself a block
 * has no text of its own and would count as empty.
 */
const stored = async () =>
  parseStoredRichText((await storedRow())?.content_text).map(({ children }) =>
    children.map((leaf) => (leaf as { text: string }).text).join(''),
  );
/** As a sync does it. */
const changeStored = async (text: string) =>
  components().updateNoteComponent((await storedRow())?.id as string, {
    content_text: serializeStoredRichText([p('a', text), p('b', 'two')]),
  });
/** The same numbers in every run. */
const seededRandom = (state: number) => () => {
  // The product stays below 2^53, so it is exact. From 7 the first state is 337897, which gives
  // about 0.00016, and pick(2) makes 0 of it: the first window.
  state = (state * 48_271) % 2_147_483_647;
  return state / 2_147_483_647;
};
const join = () => inAccount(() => TestWindow.join(noteId));
/**
 * Each entry is a pair of name and payload, so [0]?.[1] is the payload of the first such event.
 */
const told = (window: TestWindow, event: string) =>
  window.told.filter(([name]) => name === `meetingNotes:${event}`);
/**
 * Only updates fail, with the whole statement undone. Reading and adding rows still work, so a
 * note can be opened while its saves are refused.
 */
const refuseWrites = () =>
  library.database.exec(
    "CREATE TEMP TRIGGER refuse BEFORE UPDATE ON note_components BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );
const takeWrites = () => library.database.exec('DROP TRIGGER IF EXISTS temp.refuse');

beforeAll(() => {
  // Some tests provoke failures that the service logs.
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  library = createTestLibrary();
  context = { accountId: 'ann', dataStore: library.store, storageRoot: library.path('ann'), auth: null };
  serveTestWindows();
  // Stands in for the notice that the store has changed. The service ignores it while no session
  // is open, and otherwise waits for a quiet moment before it compares.
  onLocalStoreWrite(() => service().onStoredNoteComponentsChanged());
});
beforeEach(async () => {
  // The library outlives the test, so a new id keeps rows of earlier tests out of this one.
  noteId = `note-${++notes}`;
  await library.addNote(noteId);
  await components().createNoteComponent({
    note_id: noteId,
    component_type: 'meeting_notes',
    title: 'Meeting Notes',
    content_text: serializeStoredRichText([p('a', 'one'), p('b', 'two')]),
  });
});
afterEach(async () => {
  // Must come before the closing: while a text can't be stored, closing fails and leaves every
  // session open.
  takeWrites();
  TestWindow.open.clear();
  await closeAccountMeetingNotes('ann');
});
afterAll(() => {
  connectPages(null);
  vi.restoreAllMocks();
  library.remove();
});

test('windows and the AI write in one document, which is stored by itself', async () => {
  // Both ask at the same time. Whoever comes second waits for the opening that is under way, so
  // there is one session and not two documents with the same text.
  const [one, two] = await Promise.all([join(), join()]);
  expect(service().sessions.size).toBe(1);
  one.type(' by one');
  two.type(' by two');
  two.type('!', 1);
  const session = service().sessions.get(noteId);
  session?.collab.tools.richTextEdit([{ type: 'insertAfter', target: 'a', content: 'by the AI' }], {
    mode: 'review',
  });
  session?.collab.flushEditorChanges();
  await vi.waitFor(() => expect(shownIn(one)).toBe(shownIn(two)));
  // An earlier save may hold the typed words alone, so this waits for the AI's block as well.
  await vi.waitFor(async () => expect(await stored()).toHaveLength(3));
  expect((await stored()).slice(1)).toEqual(['by the AI', 'two!']);
  // Both typed at the same place, behind "one". Which comes first is left to the merge, but
  // neither text may be lost or torn apart.
  expect((await stored())[0]).toMatch(/^one( by one by two| by two by one)$/);
  await vi.waitFor(() => expect(told(one, 'saved')[0]?.[1]).toMatchObject({ noteId, accountId: 'ann' }));
  expect(told(one, 'suggestionsChanged').at(-1)?.[1]).toMatchObject({ suggestions: [{ status: 'active' }] });
  // Each hears of the others' changes alone: the other window's and the AI's.
  expect(told(one, 'collabUpdate').length).toBeLessThanOrEqual(3);

  // Nothing is doubled when the note is opened again, and nothing marked that nobody can decide on any more.
  await one.leave();
  await two.leave();
  // With 0 no time has to pass, but a session that a window shows would still stay open. That is
  // why both windows leave first.
  await service().cleanupInactiveSessions(0);
  expect(service().hasSession(noteId)).toBe(false);
  const again = await join();
  expect(again.text).toEqual(await stored());
  expect(again.value[1]?.aiSuggestion).toBeUndefined();
});

test('whatever windows and the AI do at once, all end with the same text', async () => {
  // In old notes the text of a quote stands outside any paragraph; each window used to put it into one.
  const quote = { type: 'blockquote', id: 'q', children: [{ text: 'quote' }] };
  await components().updateNoteComponent((await storedRow())?.id as string, {
    content_text: serializeStoredRichText([p('a', 'one'), quote, p('b', 'two')]),
  });
  const windows = [await join(), await join()];
  const session = service().sessions.get(noteId) as MeetingNotesSession;
  // The seed fixes the numbers, not the whole run: how many blocks there are to pick from still
  // depends on when updates arrive.
  const random = seededRandom(7);
  const pick = (count: number) => Math.floor(random() * count);
  const edits: ((window: TestWindow, block: number) => void)[] = [
    (window, block) => window.type('typed', block),
    ({ editor }, block) => editor.tf.insertText('x', { at: editor.api.start([block]) as never }),
    ({ editor }, block) => {
      editor.tf.select(editor.api.end([block]) as never);
      editor.tf.insertBreak();
    },
    ({ editor }, block) => {
      // From the very start of a block, so that the deletion concerns the border to the block
      // before it and not a letter.
      editor.tf.select(editor.api.start([block]) as never);
      editor.tf.deleteBackward('character');
    },
    ({ editor }, block) => void (editor.children.length > 3 && editor.tf.removeNodes({ at: [block] })),
  ];
  for (let step = 0; step < 150; step++) {
    const window = windows[pick(2)] as TestWindow;
    edits[pick(edits.length)]?.(window, pick(window.value.length));
    // The AI writes in 30 of the 150 steps, at 0, 5, 10 and on to 145. In six of them, from 0 to
    // 125, all is rejected at once, which may take away blocks in which a window is just typing.
    if (step % 5 === 0) {
      const { collab } = session;
      const target = collab.value[pick(collab.value.length)]?.id as string;
      // The cast is for the type checker alone; all three kinds do occur.
      const type = (['replace', 'insertBefore', 'insertAfter'] as const)[pick(3)] as 'replace';
      collab.tools.richTextEdit([{ type, target, content: '<p>by the</p><p>AI</p>' }], { mode: 'review' });
      if (step % 25 === 0) collab.tools.suggestions.reject();
      collab.flushEditorChanges();
    }
    // The loop waits nowhere else. Without these pauses no update could arrive between two edits;
    // with one after every step, fewer edits would cross each other.
    if (pick(3) === 0) await sleep(pick(3));
  }
  await Promise.all(windows.map((window) => window.sent()));
  const shown = () => windows.map(shownIn);
  // The session's own document is compared too, since two windows could agree with each other and
  // still differ from what gets stored.
  await vi.waitFor(() => expect(new Set([...shown(), shownIn(session.collab)]).size).toBe(1));
  // The random edits may have removed or changed the quote, so none is fine as well. Two would
  // mean that its text was doubled.
  expect(shown()[0]?.match(/"quote/g)?.length ?? 0).toBeLessThan(2);
});

test('a lost update heals once it comes after all', async () => {
  const [one, two] = [await join(), await join()];
  // From here on the window's updates pile up in this list, and the test decides when and in which
  // order they go out.
  one.held = [];
  one.type(' first');
  await one.sent();
  // Empties the list, so that the next update stands in it alone.
  const lost = one.held.splice(0);
  one.type(' second');
  await one.sent();
  const [later] = one.held;
  const send = (update?: Uint8Array) =>
    one.call('meetingNotes:collabSendUpdate', { noteId, update: update as Uint8Array });
  await send(later);
  const collab = service().sessions.get(noteId)?.collab;
  // The second update builds on the first. Until that one comes, the session knows that something
  // is missing and its text stays as it was.
  expect([collab?.isMissingUpdates, await service().getContent(noteId)]).toEqual([
    true,
    [p('a', 'one'), p('b', 'two')],
  ]);
  await send(lost[0]);
  expect(collab?.isMissingUpdates).toBe(false);
  await vi.waitFor(() => expect(two.text[0]).toBe('one first second'));
});

test('a failed save loses nothing: not to another device, not when the account is left, not when the program quits', async () => {
  const window = await join();
  refuseWrites();
  window.type(' more');
  await window.sent();
  await vi.waitFor(() => expect(told(window, 'saveFailed')).toHaveLength(1));
  // A strict closing that fails closes nothing and lets the notes go on, which is what allows the
  // typing further down.
  await expect(closeAccountMeetingNotes('ann')).rejects.toThrow('Could not save all account editor sessions');
  expect(await saveOpenDocuments()).toEqual([{ title: noteId, markdown: 'one more\n\ntwo\n' }]);

  // Has to come first, because the change from elsewhere is itself an update that the trigger
  // would refuse.
  takeWrites();
  await changeStored('from elsewhere');
  window.type(' and more');
  await window.sent();
  // The words that never got stored win over the text from the other device, so "from elsewhere"
  // must not be left.
  await vi.waitFor(async () => expect(await stored()).toEqual(['one more and more', 'two']), {
    timeout: 2000,
  });
  expect(window.text[0]).toBe('one more and more');
});

test('what another device wrote comes into an open note, and is not written back', async () => {
  const window = await join();
  await changeStored('from elsewhere');
  // Read after the foreign change, so that only a further write could alter it.
  const revision = (await storedRow())?.updated_hlc;
  await vi.waitFor(() => expect(window.text).toEqual(['from elsewhere', 'two']));
  // Gives a save that shouldn't happen the time to happen.
  await sleep(1000);
  expect((await storedRow())?.updated_hlc).toBe(revision);
});

test('whoever is writing when the note goes loses no word, whether it was just begun or not', async () => {
  const trashed = () =>
    inAccount(async () => {
      const entry = await readTrashEntry(getNoteTrashRoot() ?? '', noteId);
      return entry?.rows.note_components.map(({ content_text }) => content_text).join();
    });
  const notes = () => new LectureNotesRepository();
  // An empty block is the note just begun. The expected texts are " two three" in the first round
  // and "one two three" in the second.
  for (const before of ['', 'one']) {
    await components().updateNoteComponent((await storedRow())?.id as string, {
      content_text: serializeStoredRichText([p('a', before)]),
    });
    const window = await join();
    window.type(' two');
    // The update with " two" isn't awaited, so it may still be on its way when the note goes. "
    // three" is typed afterwards for certain: the service then writes into the session that is
    // still open, and the refused save puts the text into the trash.
    await inAccount(() => notes().deleteLectureNote(noteId));
    window.type(' three');
    await window.sent();
    await vi.waitFor(async () => expect(await trashed()).toContain(`${before} two three`));
    window.type(' four');
    await window.leave();
    await vi.waitFor(async () => expect(await trashed()).toContain(`${before} two three four`));
    const { noteId: restored } = await inAccount(() =>
      restoreNoteFromTrash(getNoteTrashRoot() ?? '', noteId),
    );
    // The restored note may have another id, and the next round as well as the helpers go by this
    // variable.
    noteId = restored;
  }
});

test('words that come after a channel was closed are in the history of their text', async () => {
  const window = await join();
  const id = (await storedRow())?.id as string;
  // Set behind the back of the open window, so the words that follow are for a note that could
  // still be written when it was opened.
  await library.store.execute("UPDATE lecture_notes SET channel_id = 'closed' WHERE id = ?", [noteId]);
  window.type(' late');
  await window.leave();
  await vi.waitFor(async () =>
    expect(JSON.stringify(await inAccount(() => readNoteContentHistory(id)))).toContain('one late'),
  );
});

test('a whole text from outside leaves alone what somebody types meanwhile', async () => {
  const window = await join();
  window.type(' and mine');
  // This content knows nothing of " and mine". Put in as a whole it would drop those words; what
  // is expected is "One" from here with the typed end kept, and the new block between the two old
  // ones.
  await window.call('meetingNotes:userEdit', {
    noteId,
    content: [{ ...p('a', 'One'), type: 'h2' }, p('c', 'new'), p('b', 'two')],
  });
  await window.sent();
  // The rule has an empty text, which is the fourth entry in the expected list. It is put in
  // because the note already has blocks.
  await inAccount(() =>
    getMeetingNotesService().appendUserContent(noteId, [p('d', 'end')], {
      separator: [{ type: 'hr', children: [{ text: '' }] }],
    }),
  );
  await vi.waitFor(() => expect(window.text).toEqual(['One and mine', 'new', 'two', '', 'end']));
  await inAccount(() => getMeetingNotesService().flushNote(noteId));
  expect(await stored()).toEqual(window.text);
});

test('timestamps stay with their sound when a stretch of the recording is cut out', async () => {
  const chips = [5000, 20_000, 65_000].map(createRecordingTimestamp);
  await inAccount(() =>
    getMeetingNotesService().appendUserContent(noteId, [
      { ...p('c', ''), children: [...chips, { text: '' }] },
    ]),
  );
  // The cut takes 20 seconds out. 5000 lies before it and stays, 20,000 lies within it and moves
  // to its start at 10,000, and 65,000 lies behind it and becomes 45,000.
  await inAccount(() => getMeetingNotesService().moveTimestamps(noteId, { startMs: 10_000, endMs: 30_000 }));
  const text = (await storedRow())?.content_text ?? '';
  expect([...text.matchAll(/"ms":(\d+)/g)].map(([, ms]) => Number(ms))).toEqual([5000, 10_000, 45_000]);
});

test('a note on its way to another account can be read, but not changed', async () => {
  const window = await join();
  const release = await service().prepareForTransfer([noteId]);
  // All ids are checked before the first one is reserved, so this failure must not leave "other"
  // blocked. The last line of the test relies on that.
  await expect(service().prepareForTransfer(['other', noteId])).rejects.toThrow('transfer_in_progress');
  expect((await join()).text).toEqual(['one', 'two']);
  window.type('x');
  await expect(window.sent()).rejects.toThrow('transfer_in_progress');
  release();
  // Releases at once what it has just reserved.
  await (await service().prepareForTransfer(['other']))();
});

test('the user decides on suggestions, and one that they changed stays', async () => {
  const window = await join();
  const collab = service().sessions.get(noteId)?.collab;
  collab?.tools.richTextEdit(
    [
      { type: 'insertAfter', target: 'a', content: 'x' },
      { type: 'insertAfter', target: 'b', content: 'y' },
    ],
    { mode: 'review' },
  );
  collab?.flushEditorChanges();
  await vi.waitFor(() => expect(window.text).toEqual(['one', 'x', 'two', 'y']));
  // Block 1 is the AI's "x". Its content no longer equals what was recorded for the suggestion,
  // which makes it "conflicted".
  window.type(' changed', 1);
  await window.sent();
  const suggestions = await window.call('meetingNotes:getSuggestions', noteId);
  expect(suggestions.map(({ status }) => status)).toEqual(['conflicted', 'active']);
  const suggestionId = suggestions[0]?.id as string;
  // An empty answer means that nothing was taken back. Rejecting all then answers for "y" alone.
  expect(await window.call('meetingNotes:rejectSuggestion', { noteId, suggestionId })).toEqual([]);
  expect(await window.call('meetingNotes:rejectAllSuggestions', noteId)).toHaveLength(1);
  await vi.waitFor(() => expect(window.text).toEqual(['one', 'x changed', 'two']));
  // Accepting works for a changed suggestion too: the text stays, and only the marker goes.
  expect(await window.call('meetingNotes:acceptSuggestion', { noteId, suggestionId })).toMatchObject({
    decision: 'accepted',
  });
  await vi.waitFor(() => expect(window.value.filter(({ aiSuggestion }) => aiSuggestion)).toEqual([]));
});
