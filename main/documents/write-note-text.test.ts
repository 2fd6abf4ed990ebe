/*
 * Exercises writing into a note's text from outside, through writeNoteText and joinDownloadedText,
 * while a TestWindow may be typing in the same live document. Before each test a new note is made
 * that starts with the three lines of START. The work goes through inAccount, because
 * getMeetingNotesService picks its documents by the running account. Where a test wants to see
 * typed letters in the store, it first waits for window.sent() and then flushes the note, so that
 * they have reached the core and then the row.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { readNoteContentHistory } from '#main/notes/components/content-history.ts';
import { readNoteBody } from '#main/notes/components/note-body.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { setupNoteOperations } from '#main/notes/operations.ts';
import { createTestLibrary, notesAlone, type TestLibrary } from '#main/notes/test-library.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { markdownToRichTextValue } from '#shared/rich-text/markdown.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { lettersOf, type RichTextValue } from '#shared/rich-text/value.ts';
import { MeetingNotesCollabSession } from './collab-session.ts';
import { UNSHOWN_EVICTION_MS } from './constants.ts';
import { openDocuments } from './open-documents.ts';
import { closeAccountMeetingNotes, getMeetingNotesService } from './registry.ts';
import { readDocumentOrigin, withStoredDocument } from './stored-document.ts';
import { serveTestWindows, shownIn, TestWindow } from './test-window.ts';
import { joinDownloadedText, writeNoteText } from './write-note-text.ts';

let library: TestLibrary;
let context: AccountOperationContext;
let noteId: string;
/**
 * Numbers the notes, so that the first test has note-1 and no test meets the text of another.
 */
let notes = 0;

const START: RichTextValue = [
  { type: 'p', id: 'a', align: 'center', children: [{ text: 'mine' }] },
  { type: 'p', id: 'b', children: [{ text: 'theirs' }] },
  { type: 'p', id: 'c', align: 'right', children: [{ text: 'nobody’s' }] },
];

const inAccount = <T>(work: () => T) => runWithAccountOperation(context, work);
const body = () => inAccount(() => readNoteBody(noteId)) as Promise<NoteComponentRow>;
const stored = async () => parseStoredRichText((await body()).content_text);
const linesOf = (text: RichTextValue) => text.map(lettersOf);

beforeAll(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  library = createTestLibrary();
  context = { accountId: 'ann', dataStore: library.store, storageRoot: library.path('ann'), auth: null };
  serveTestWindows();
  setupNoteOperations({ ...notesAlone, openDocuments });
});
beforeEach(async () => {
  noteId = `note-${++notes}`;
  await library.addNote(noteId);
  await DatabaseService.getInstance().noteComponents.createNoteComponent({
    note_id: noteId,
    component_type: 'meeting_notes',
    title: 'Meeting Notes',
    content_text: serializeStoredRichText(START),
  });
});
afterEach(async () => {
  // The windows are dropped without leaving. Closing the account's documents then removes their
  // sessions, so the next test opens its note afresh.
  TestWindow.open.clear();
  await closeAccountMeetingNotes('ann');
});
afterAll(() => {
  connectPages(null);
  vi.restoreAllMocks();
  library.remove();
});

/**
 * Keeps the block's id and alignment and changes only its letters. A new line has to begin with
 * 'theirs' too, or the next round finds nothing to replace.
 */
const withLine = (text: RichTextValue, line: string) =>
  text.map((block) =>
    lettersOf(block).startsWith('theirs') ? { ...block, children: [{ text: line }] } : block,
  );

type Write = (line: string, window: TestWindow) => Promise<unknown>;

/** Each brings a new second line again and again, from what it knows of the note. */
const writers: Record<string, () => Write> = {
  'another device, whose text is in the store already': () => async (line) => {
    // The store is changed directly, past the open document, and base is what the store held just
    // before. writeNoteText then has to bring the same change into the live document.
    const { id, content_text } = await body();
    const base = parseStoredRichText(content_text);
    const text = withLine(base, line);
    await library.store.execute('UPDATE note_components SET content_text = ? WHERE id = ?', [
      serializeStoredRichText(text),
      id,
    ]);
    await writeNoteText(noteId, text, { base });
  },
  'a plugin that knows only what it wrote itself': () => {
    // Kept from round to round and not read from the note: in round 2 it is 'mine', 'theirs 1',
    // 'nobody’s', though the first line has grown by then. Of the words only the second line
    // differs between base and text, so the typed letters mustn't be taken for deleted.
    let base: RichTextValue = START;
    return async (line) => {
      const text = markdownToRichTextValue(`mine\n\n${line}\n\nnobody’s`);
      await writeNoteText(noteId, text, { base });
      base = text;
    };
  },
  'a program from outside that reads and writes markdown': () => async (line, window) => {
    const { id } = await body();
    // Typing can change the row between reading and writing, and then the revision no longer fits.
    // The loop reads again until a write gets through; any other error fails the expectation and
    // so ends the test.
    for (;;) {
      const { markdown, updated_hlc } = await window.call('noteComponents:getMarkdown', id);
      const text = markdown.replace(/^theirs.*$/m, line);
      try {
        return await window.call('noteComponents:writeMarkdown', id, text, updated_hlc);
      } catch (error) {
        expect((error as Error).message).toBe('SUMMARY_CONTENT_CONFLICT');
      }
    }
  },
  'a program from outside that reads and writes rows': () => async (line, window) => {
    const { id } = await body();
    for (;;) {
      const row = (await window.call('noteComponents:getById', id)) as NoteComponentRow;
      const content_text = serializeStoredRichText(withLine(parseStoredRichText(row.content_text), line));
      try {
        return await window.call('noteComponents:update', id, { content_text }, row.updated_hlc);
      } catch (error) {
        expect((error as Error).message).toBe('SUMMARY_CONTENT_CONFLICT');
      }
    }
  },
};

test.each(Object.entries(writers))('somebody types while %s writes', async (_, start) => {
  await inAccount(async () => {
    const window = await TestWindow.join(noteId);
    let typed = '';
    let isTyping = true;
    const typing = (async () => {
      while (isTyping) {
        // Goes through the alphabet, so that a lost, doubled or misplaced letter shows. After 26
        // letters, 26 % 26 is 0 and 'a' comes again.
        const letter = String.fromCharCode(97 + (typed.length % 26));
        typed += letter;
        window.type(
          letter,
          window.text.findIndex((line) => line.startsWith('mine')),
        );
        await sleep(7);
      }
    })();
    const write = start();
    for (let round = 1; round <= 12; round++) {
      const line = `theirs ${round}`;
      await write(line, window);
      // It is stored when the writer hears so.
      expect(linesOf(await stored())).toContain(line);
      await sleep(60);
    }
    // The order matters: the last letter is typed, then sent to the core, then stored. Reading
    // earlier could miss letters that typed already counts.
    isTyping = false;
    await typing;
    await window.sent();
    await getMeetingNotesService().flushNote(noteId);
    const text = await stored();
    expect(linesOf(text)).toEqual([`mine${typed}`, 'theirs 12', 'nobody’s']);
    // Alignment survives although markdown, which two of the writers bring, says nothing of it.
    expect(text.map(({ align }) => align)).toEqual(['center', undefined, 'right']);
    await vi.waitFor(() => expect(window.text).toEqual(linesOf(text)));
  });
});

/** What a plugin makes of a line, and what becomes of the block. */
const looks: Record<string, [markdown: (line: string) => string, expected: object]> = {
  heading: [(line) => `# ${line}`, { type: 'h1', id: 'b' }],
  'item of a list': [(line) => `- ${line}`, { type: 'p', listStyleType: 'disc', id: 'b' }],
  'line in bold letters': [(line) => `**${line}**`, { type: 'p', id: 'b' }],
  'line with a link': [
    (line) => line.replace('theirs', '[theirs](https://a.example)'),
    { type: 'p', id: 'b' },
  ],
  'line with a new word before bold ones': [(line) => `Now: **${line}**`, { type: 'p', id: 'b' }],
  quote: [(line) => `> ${line}`, { type: 'blockquote', id: 'b' }],
};

test.each(Object.entries(looks))(
  'somebody types in a line that becomes a %s, and goes on in it',
  async (_, [write, expected]) => {
    await inAccount(async () => {
      const window = await TestWindow.join(noteId);
      // The letters go in at the cursor and not at a fixed place, so the cursor has to stay in the
      // line when its block changes.
      window.editor.tf.select(window.editor.api.end([1]) as never);
      const type = async (words: string) => {
        for (const letter of words) {
          window.editor.tf.insertText(letter);
          await sleep(5);
        }
      };
      await type(' and mine');
      await window.sent();
      const base = await getMeetingNotesService().getContent(noteId);
      const text = markdownToRichTextValue(`mine\n\n${write(lettersOf(base[1] as never))}\n\nnobody’s`);
      // Not awaited yet: ', too' is typed while the write is under way, and base knows only
      // 'theirs and mine'. For the heading the text brings '# theirs and mine', and the line must
      // still end as 'theirs and mine, too!'.
      const written = writeNoteText(noteId, text, { base });
      await type(', too');
      await written;
      await type('!');
      await window.sent();
      await getMeetingNotesService().flushNote(noteId);
      const lines = await stored();
      expect(lines[1]).toMatchObject(expected);
      expect(linesOf(lines)).toEqual([
        'mine',
        expect.stringMatching(/^(Now: )?theirs and mine, too!$/),
        'nobody’s',
      ]);
      await vi.waitFor(() => expect(shownIn(window)).toBe(shownIn({ value: lines })));
    });
  },
);

test('of two programs that read the same text and write while somebody types, the second one hears of the first', async () => {
  await inAccount(async () => {
    const window = await TestWindow.join(noteId);
    window.type('!', 1);
    await window.sent();
    await getMeetingNotesService().flushNote(noteId);
    const { updated_hlc: revision } = await body();
    const write = () =>
      writeNoteText(noteId, markdownToRichTextValue('mine\n\n> theirs!\n\nnobody’s\n\nnew'), { revision });
    // Both carry the revision read above. The first write moves the note on, so the second is
    // refused and 'new' stands there once.
    const written = await Promise.allSettled([write(), write()]);
    expect(written.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
    expect(linesOf(await stored())).toEqual(['mine', 'theirs!', 'nobody’s', 'new']);
  });
});

test('what the user wrote a moment ago can be read back after others wrote over it', async () => {
  await inAccount(async () => {
    const window = await TestWindow.join(noteId);
    const { id } = await body();
    const kept = async () =>
      (await readNoteContentHistory(id)).map(
        ({ contentText }) => linesOf(parseStoredRichText(contentText))[1],
      );
    const overwrite = async (line: string) => {
      const base = await stored();
      await writeNoteText(noteId, withLine(base, line), { base });
    };
    const type = async (letters: string) => {
      window.type(letters, 1);
      await window.sent();
      await getMeetingNotesService().flushNote(noteId);
    };
    await type('!');
    await type('?');
    // The user's 'theirs!?' has to be kept at this point; the two writes after it only replace
    // what others wrote.
    await overwrite('theirs 1');
    for (const line of ['theirs 2', 'theirs 3']) await overwrite(line);
    await type('!!');
    await overwrite('theirs 4');
    // Newest first. The steps between, such as 'theirs!' or 'theirs 1', get no entry: there is
    // only the user's text as it stood before others wrote over it, and the text from the start.
    expect(await kept()).toEqual([expect.stringContaining('!!'), 'theirs!?', 'theirs']);
  });
});

test('what others wrote while a note is being opened stands in the document that all write in', async () => {
  // Made outside the service, so it stands for the document of another device that began with the
  // same START.
  const elsewhere = await MeetingNotesCollabSession.create(noteId, START, () => {});
  elsewhere.setContent(withLine(START, 'theirs, too'));
  const text = serializeStoredRichText(elsewhere.value);
  const now = { text, metadata: withStoredDocument({ text, metadata: null }, elsewhere.stored) };
  await inAccount(async () => {
    const { id, content_text, metadata } = await body();
    // Not awaited: the download has to arrive while the window is still joining. The interval of 0
    // below catches the note as soon as the service counts it as open.
    const opening = TestWindow.join(noteId);
    await vi.waitFor(() => expect(getMeetingNotesService().isOpen(noteId)).toBe(true), { interval: 0 });
    await library.store.execute('UPDATE note_components SET content_text = ?, metadata = ? WHERE id = ?', [
      text,
      now.metadata,
      id,
    ]);
    // Gets the row as it was before the download, read above, next to the one that has come.
    await joinDownloadedText(noteId, now, { text: content_text, metadata });
    const window = await opening;
    window.type('!');
    await window.sent();
    await getMeetingNotesService().flushNote(noteId);
    expect(linesOf(await stored())).toEqual(['mine!', 'theirs, too', 'nobody’s']);
    // The stored document now has the downloaded one's origin, so it can still be joined with that
    // device's.
    expect(readDocumentOrigin((await body()).metadata)).toBe(elsewhere.stored.origin);
  });
});

test.each(['beside', 'in place of'])(
  'the empty text that another device has made for the same new note, %s this one’s, takes nothing away',
  async (place) => {
    const id = `new ${place}`;
    await library.addNote(id);
    await inAccount(async () => {
      const window = await TestWindow.join(id);
      window.type('mine');
      await window.sent();
      await getMeetingNotesService().flushNote(id);
      const own = (await readNoteBody(id)) as NoteComponentRow;
      if (place === 'in place of')
        await library.store.execute('DELETE FROM note_components WHERE id = ?', [own.id]);
      // Has no metadata, hence no document, and its text is one empty paragraph. Taken at its word
      // it would delete 'mine'.
      await library.store.execute(
        `INSERT INTO note_components (id, note_id, component_type, title, content_text)
          VALUES (?, ?, 'meeting_notes', 'Meeting Notes', ?)`,
        [`0 ${place}`, id, serializeStoredRichText([{ type: 'p', children: [{ text: '' }] }])],
      );
      // The row was put in by plain SQL, so the service has to be told.
      getMeetingNotesService().onStoredNoteComponentsChanged();
      const { content_text } = own;
      await vi.waitFor(async () =>
        expect(await readNoteBody(id)).toMatchObject({ id: `0 ${place}`, content_text }),
      );
      expect(window.text).toEqual(['mine']);
      const shown = (await readNoteBody(id)) as NoteComponentRow;
      // The same origin means that the document moved into the new row and wasn't begun again.
      expect(readDocumentOrigin(shown.metadata)).toBe(readDocumentOrigin(own.metadata));
    });
  },
);

test('what is stored already isn’t written again, and an old revision is refused', async () => {
  await inAccount(async () => {
    await TestWindow.join(noteId);
    const { id, updated_hlc: revision } = await body();
    const text = withLine(START, 'theirs, from elsewhere');
    await library.store.execute('UPDATE note_components SET content_text = ? WHERE id = ?', [
      serializeStoredRichText(text),
      id,
    ]);
    const { updated_hlc: downloaded } = await body();
    // The unchanged updated_hlc shows that no row was written, while getContent below shows that
    // the open document took the text.
    expect((await writeNoteText(noteId, text, { base: START })).updated_hlc).toBe(downloaded);
    await expect(writeNoteText(noteId, START, { revision })).rejects.toThrow('SUMMARY_CONTENT_CONFLICT');
    expect(linesOf(await getMeetingNotesService().getContent(noteId))).toEqual(linesOf(text));
  });
});

test('a note that was opened only to be written into is closed again, one that a window shows is not', async () => {
  // Only these are faked. setImmediate stays real, since TestWindow relies on it to take in what
  // the core sends.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  try {
    const isOpen = () => inAccount(() => getMeetingNotesService().hasSession(noteId));
    // The line is the one already there, so what counts is only that writing opens the note.
    const write = () => inAccount(() => writeNoteText(noteId, withLine(START, 'theirs'), { base: START }));
    await write();
    expect(isOpen()).toBe(true);
    await vi.advanceTimersByTimeAsync(2 * UNSHOWN_EVICTION_MS);
    expect(isOpen()).toBe(false);
    await write();
    await inAccount(() => TestWindow.join(noteId));
    await vi.advanceTimersByTimeAsync(2 * UNSHOWN_EVICTION_MS);
    expect(isOpen()).toBe(true);
  } finally {
    vi.useRealTimers();
  }
});
