/*
 * Stores each text of HOSTILE_TEXTS in a note of its own, beside one ordinary note, and sends them
 * through search, markdown, the editor, a download, the wiki and the trash. Most checks look for
 * KEPT_WORD, which has to come out again however odd the text around it is. Library and account
 * context are built once and shared by all tests. The order matters: the download test adds
 * further notes that hold the word, so the search test, which expects exactly the notes of ALL,
 * has to run before it.
 */
import { slateNodesToInsertDelta } from '@slate-yjs/core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, XmlText } from 'yjs';
import { connectPages } from '#bridge/server/events.ts';
import { getMessageAttachments } from '#shared/chat/message.ts';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import { lettersOf, serializeRichTextContentIdentity } from '#shared/rich-text/value.ts';
import { HOSTILE_TEXTS, KEPT_WORD } from '#tests/hostile-texts.ts';
import { searchNotes as searchInChat } from './chat/reading/note-search.ts';
import { getUiHistory } from './chat/sessions/messages.ts';
import { createSession } from './chat/sessions/sessions.ts';
import { type AccountOperationContext, runWithAccountOperation } from './database/operation-context.ts';
import { closeAccountMeetingNotes, getMeetingNotesService } from './documents/registry.ts';
import { withStoredDocument } from './documents/stored-document.ts';
import { serveTestWindows } from './documents/test-window.ts';
import { joinDownloadedText } from './documents/write-note-text.ts';
import { loadRichTextMarkdown, storedMarkdown } from './foundation/rich-text-markdown.ts';
import { DatabaseService } from './notes/database-service.ts';
import { searchNotes } from './notes/library/note-search.ts';
import { createTestLibrary, type TestLibrary } from './notes/test-library.ts';
import { captureRemovedNotes } from './notes/trash/note-trash.ts';
import { listNoteTrash } from './notes/trash/note-trash-entries.ts';
import { buildNextBatch } from './wiki/builds/batches.ts';
import type { WikiIngestionJob } from './wiki/builds/job-store.ts';
import { NoteSources } from './wiki/builds/note-sources.ts';

/** All doors through which the core reads what stands in notes, and notes in which anything may stand. */

let library: TestLibrary;
/**
 * Filled in by the setup; `inAccount` reads it when it is called, so it can be defined before
 * there is a value.
 */
let context: AccountOperationContext;
const GOOD = 'like-others';
const NAMES = Object.keys(HOSTILE_TEXTS);
/** By their place in the table: some ids name folders. */
const idOf = (name: string) => `note-${NAMES.indexOf(name)}`;
/**
 * GOOD stands last, at index NAMES.length. The setup relies on this to tell it from the hostile
 * notes.
 */
const ALL = [...NAMES.map(idOf), GOOD];

/**
 * The text goes through JSON.stringify, which adds the quotes and escapes what is inside: `mine`
 * becomes `[{"type":"p","children":[{"text":"mine"}]}]`.
 */
const bodyOf = (text: string) => `[{"type":"p","children":[{"text":${JSON.stringify(text)}}]}]`;
const inAccount = <T>(work: () => Promise<T>) => runWithAccountOperation(context, work);

/** In what this process itself has worked: others on the machine may keep it waiting. */
async function inAMoment<T>(work: () => Promise<T>): Promise<T> {
  // cpuUsage counts microseconds, and with `start` it gives the difference: 1,200,000 user and
  // 300,000 system make 1,500 ms, which passes. The check comes after the work, so it cannot
  // interrupt work that never ends.
  const start = process.cpuUsage();
  const result = await work();
  const { user, system } = process.cpuUsage(start);
  expect((user + system) / 1000).toBeLessThan(3000);
  return result;
}

beforeAll(async () => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  library = createTestLibrary();
  context = { accountId: 'ann', dataStore: library.store, storageRoot: library.path('ann'), auth: null };
  serveTestWindows();
  const { noteComponents } = DatabaseService.getInstance();
  for (const [at, id] of ALL.entries()) {
    await library.addNote(id);
    // GOOD lies past the end of NAMES, so no hostile text is found for it and it gets a plain
    // paragraph with the word.
    const content_text = HOSTILE_TEXTS[NAMES[at] ?? ''] ?? bodyOf(KEPT_WORD);
    for (const component_type of ['meeting_notes', 'summary'] as const)
      await noteComponents.createNoteComponent({ note_id: id, component_type, title: '', content_text });
  }
  // A date that SQLite keeps as a number, larger than any that JavaScript knows.
  await library.store.execute("UPDATE lecture_notes SET lecture_date = '9007199254740993' WHERE id = ?", [
    GOOD,
  ]);
  // What the first editor and the first conversion load isn't counted.
  await inAccount(async () => (await getMeetingNotesService().openForWriting(GOOD)).collab.value);
  await storedMarkdown(bodyOf('a'));
});
afterAll(async () => {
  // Open notes are closed before the library under them is removed.
  await closeAccountMeetingNotes('ann');
  connectPages(null);
  vi.restoreAllMocks();
  library.remove();
});

test('every search finds all notes, and no list takes one of them for empty', async () => {
  const { lectureNotes } = DatabaseService.getInstance();
  const found = await searchNotes(library.store, KEPT_WORD);
  // Only the set of notes is compared, not their ranking. `toSorted` leaves ALL in its own order,
  // which the wiki test compares with.
  expect(found.map(({ id }) => id).sort()).toEqual(ALL.toSorted());
  const { results } = await inAccount(() => searchInChat({ query: KEPT_WORD, limit: 50 } as never, {}));
  // This search works with a limit, so it is only asked for some hit and not for every note.
  expect(results.length).toBeGreaterThan(0);
  // A note whose odd text were taken for empty would turn up here as a candidate for cleanup.
  expect(await lectureNotes.getEmptyLectureNoteCleanupCandidates()).toEqual([]);
});

test.each(NAMES)('%s: opened, written as markdown and read again', async (name) => {
  const text = HOSTILE_TEXTS[name] as string;
  // Awaited outside `inAMoment`, so that loading the converter is not charged to the first text.
  const { markdownToRichTextValue } = await loadRichTextMarkdown();
  const markdown = await inAMoment(() => storedMarkdown(text));
  expect(markdown).toContain(KEPT_WORD);
  // The conversion is synchronous; the async wrapper only gives `inAMoment` the promise that it
  // expects.
  const value = await inAMoment(async () => markdownToRichTextValue(markdown));
  expect(value.map(lettersOf).join(' ')).toContain(KEPT_WORD);
  await inAccount(async () => {
    // Up to here the text came straight from the table. The editor reads what the setup stored for
    // this note.
    const session = await inAMoment(() => getMeetingNotesService().openForWriting(idOf(name)));
    expect(session.collab.value.map(lettersOf).join(' ')).toContain(KEPT_WORD);
  });
});

test.each(NAMES)('%s: sent by another device into an open note', async (name) => {
  // A separate note, so that the ones in ALL keep the texts that later tests read.
  const id = `open-${idOf(name)}`;
  await library.addNote(id);
  const { noteComponents } = DatabaseService.getInstance();
  await inAccount(async () => {
    const text = bodyOf('mine');
    const component = await noteComponents.createNoteComponent({
      note_id: id,
      component_type: 'meeting_notes',
      title: '',
      content_text: text,
    });
    const { collab } = await getMeetingNotesService().openForWriting(id);
    // The row as it stood before the download: the plain text, with the open note's document in
    // its metadata.
    const before = { text, metadata: withStoredDocument({ text, metadata: null }, collab.stored) };

    // The same document, in which somebody has gone on with this.
    const theirs = HOSTILE_TEXTS[name] as string;
    const doc = new Doc();
    // Starting from the open note's own update gives both sides a common history, which Yjs needs
    // to merge them instead of treating them as unrelated.
    applyUpdate(doc, collab.stored.update);
    let metadata: string | null = null;
    try {
      // Throws for a text that is no JSON. `metadata` is assigned last in this block, so a failure
      // at any step leaves it null.
      const delta = slateNodesToInsertDelta(JSON.parse(theirs));
      // The delta has no retain, so the hostile nodes go in front of `mine`. Without `sanitize:
      // false` Yjs would drop a newline at the end of the delta.
      doc.get(SHARED_ROOT, XmlText).applyDelta(delta, { sanitize: false });
      const document = { origin: collab.stored.origin, update: encodeStateAsUpdate(doc) };
      metadata = withStoredDocument({ text: theirs, metadata: null }, document);
    } catch {
      // Too odd even for a document: the text comes alone.
    }
    const after = { text: theirs, metadata };
    // The row already holds the downloaded state when `joinDownloadedText` is called, and `before`
    // tells that call what it replaced.
    await library.store.execute('UPDATE note_components SET content_text = ?, metadata = ? WHERE id = ?', [
      after.text,
      after.metadata,
      component?.id ?? null,
    ]);
    await inAMoment(() => joinDownloadedText(id, after, before));
    const { value } = (await getMeetingNotesService().openForWriting(id)).collab;
    expect(value.map(lettersOf).join(' ')).toContain(KEPT_WORD);
    // What the editor now holds must already be in normal form: normalizing it once more may not
    // change its content.
    expect(serializeRichTextContentIdentity(normalizeRichTextValue(value))).toBe(
      serializeRichTextContentIdentity(value),
    );
  });
});

test('a chat opens whatever a message names as attached', async () => {
  // The first message mixes null, a number and an object in its list of attachments; the second
  // has a string in place of the list, and parts that are null or lack their text.
  const messages = [
    { parts: [{ type: 'text', text: KEPT_WORD }], metadata: { attachments: [null, 5, { noteId: 7 }] } },
    { parts: [null, { type: 'text' }, { type: 'text', text: KEPT_WORD }], metadata: { attachments: 'all' } },
  ];
  await inAccount(async () => {
    const { id } = await createSession(null, 'Chat', { availableContexts: [] });
    for (const [at, message] of messages.entries())
      await library.store.execute(
        `INSERT INTO chat_messages (id, session_id, role, content, message_json, message_status)
          VALUES (?, ?, 'user', '', ?, 'complete')`,
        [`message-${at}`, id, JSON.stringify(message)],
      );
    const history = await getUiHistory(id);
    // Both messages come back with the one usable text part; the null part and the part without
    // text are gone.
    expect(history.messages.map(({ parts }) => parts)).toEqual(
      messages.map(() => [{ type: 'text', text: KEPT_WORD }]),
    );
    // Of all entries only the object is left, although its `noteId` is a number; the string yields
    // nothing.
    expect(history.messages.flatMap(getMessageAttachments)).toEqual([{ noteId: 7 }]);
  });
});

test('the wiki takes in every note', async () => {
  const job = { queuedNoteIds: ALL, completedNoteIds: [], skippedNoteIds: [], failedNotes: [] };
  const read: string[] = [];
  await inAccount(async () => {
    const sources = await NoteSources.open();
    // Each round reports what has been read so far as completed, so the next batch has to bring
    // other notes. An empty batch ends the loop.
    for (;;) {
      const { notes } = await buildNextBatch(
        { ...job, completedNoteIds: read } as unknown as WikiIngestionJob,
        sources,
        {},
        new AbortController().signal,
      );
      if (notes.length === 0) break;
      read.push(...notes.map(({ id }) => id));
    }
  });
  // Compared in order and with repeats, so each note must be read exactly once, in the order of
  // the queue.
  expect(read).toEqual(ALL);
  // The spread in the loop copies the job but not its lists, so a note that was pushed to the
  // skipped or failed ones would show up here.
  expect(job).toMatchObject({ skippedNoteIds: [], failedNotes: [] });
});

test('each goes into the trash, and is listed there', async () => {
  const trash = library.path('note-trash');
  await captureRemovedNotes(library.store, trash, ALL);
  const listed = await listNoteTrash(trash);
  expect(listed.map(({ id }) => id).sort()).toEqual(ALL.toSorted());
  // A hostile text must still yield some preview, or its note would be listed here.
  expect(listed.filter(({ preview }) => !preview)).toEqual([]);
});
