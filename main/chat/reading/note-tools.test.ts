/*
 * Tests scoring, snippets and the tools that a model calls, on a small library of three notes in
 * nested folders. `beforeAll` fills the library once, and the tests only read from it, so they
 * don't depend on their order. `call` runs a tool's `execute` directly within an account
 * operation, which skips the input schemas; the last test checks those by themselves.
 */
import { asSchema } from 'ai';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import type { ChatScope } from '../access/chat-access.ts';
import { createSnippet, scorerOf } from './match.ts';
import { createNoteAccessTools } from './note-tools.ts';

let library: TestLibrary;

/**
 * One transcript entry with a single segment of a second; times are in milliseconds. Without a
 * speaker the speaker fields are left out, not set to undefined.
 */
const said = (text: string, start: number, speaker?: string) => ({
  relativeStart: start,
  segments: [{ text, start, end: start + 1000, ...(speaker && { speaker }) }],
  ...(speaker && { hasSpeakerLabels: true, speaker }),
});
/**
 * 51 characters that share no word with the queries. 300 of them push the mitochondrion sentence
 * beyond a first reading, so that `readFrom` has to appear.
 */
const filler = 'And so we come to the next of our questions today. ';

beforeAll(() => {
  library = createTestLibrary();
  const { database } = library;
  // "art" is in lower case on purpose of the order: it comes before "Biology" only if case is
  // ignored.
  database.exec(`
    INSERT INTO folders (id, name, path, parent_id, color_hue) VALUES ('bio', 'Biology', '/', NULL, 1),
      ('week', 'Week 1', '/Week 1', 'bio', 1), ('art', 'art', '/', NULL, 1);
  `);
  const addNote = database.prepare(
    `INSERT INTO lecture_notes (id, title, lecture_date, folder_id, updated_at) VALUES (?, ?, ?, ?, ?)`,
  );
  const addPart = database.prepare(
    `INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, ?, ?, ?)`,
  );
  // Each has id, title, day, folder, time of change and parts. The ids differ in their last group,
  // which the lookup of mistyped ids needs, and their last letter, c, e or f, names the note in
  // the checks.
  const notes: [string, string | null, string, string | null, string, [string, string, string][]][] = [
    [
      '0198a5a0-0000-7000-8000-0000000000c1',
      'Cells',
      '2026-03-02',
      'week',
      '2026-03-02 10:00:00',
      [
        [
          'transcript',
          'Transcript',
          JSON.stringify([
            ...Array.from({ length: 300 }, (_, index) => said(filler, index * 10_000)),
            said('The mitochondrion makes the energy.', 3_723_000, 'SPEAKER_00'),
          ]),
        ],
        [
          'memo',
          'Questions',
          JSON.stringify([
            { type: 'h2', children: [{ text: 'Ask' }] },
            { type: 'p', children: [{ text: 'What is a data base?' }] },
          ]),
        ],
        ['summary', 'Summary', JSON.stringify([{ type: 'p', children: [{ text: '' }] }])],
      ],
    ],
    [
      '0198a5a0-0000-7000-8000-0000000000e2',
      null,
      '2026-03-09',
      null,
      '2026-03-09T10:00:00.000Z',
      [
        [
          'memo',
          'Memo',
          JSON.stringify([{ type: 'p', children: [{ text: 'The exam on energy is in room Kestrel.' }] }]),
        ],
        ['slides', 'Slides', 'Cell walls\n\n-- 1 of 1 --\n\n'],
      ],
    ],
    [
      '0198a5a0-0000-7000-8000-0000000000f3',
      'Moving away',
      '2026-03-10',
      'bio',
      '2026-03-10 10:00:00',
      [['memo', 'Memo', JSON.stringify([{ type: 'p', children: [{ text: 'Kestrel too.' }] }])]],
    ],
  ];
  for (const [id, title, day, folder, changed, parts] of notes) {
    addNote.run(id, title, day, folder, changed);
    for (const [index, [type, name, content]] of parts.entries()) {
      addPart.run(`${id}-${index}`, id, type, name, content);
    }
  }
  // Reserves the note ending in f3, which takes it out of what a chat reads although its row is
  // still there.
  database.exec(`
    CREATE TABLE account_transfer_reservations (kind TEXT, entity_id TEXT, job_id TEXT, side TEXT);
    INSERT INTO account_transfer_reservations VALUES ('note', '0198a5a0-0000-7000-8000-0000000000f3', 'job', 'source');
  `);
});
afterAll(() => library.remove());

type Tools = ReturnType<typeof createNoteAccessTools>;

/** As a model calls them. */
function call<Name extends keyof Tools>(name: Name, input: object, scope: ChatScope = {}) {
  // The cast lets one helper call tools with different inputs; a wrong field in a test is
  // therefore no type error.
  const execute = createNoteAccessTools(scope)[name].execute as (
    input: object,
  ) => ReturnType<Tools[Name]['execute']>;
  // The readers call `getDataStore()` without arguments, so the store of the test comes in through
  // the operation.
  return runWithAccountOperation(
    { accountId: null, dataStore: library.store, storageRoot: '', auth: null },
    () => execute(input),
  );
}

// 12 is for equal letters, 8 for the query as a whole within the text, 7 for both of two words in
// another order (5 + 2), and 1 for one of two. The rows without letters guard the early 0: any
// text includes an empty string, which would otherwise bring 8.
test.each([
  ['Cells', 'cells!', 12],
  ['Stem cells', 'cells', 8],
  ['A database of birds', 'data base', 8],
  ['기말 고사 범위', '기말고사', 8],
  ['Energy of the cell', 'cell energy', 7],
  ['강의 Übung'.normalize('NFD'), '강의', 8],
  ['Energy', 'cell energy', 1],
  ['Energy', 'walls', 0],
  ['...', 'walls', 0],
  ['Energy', '?', 0],
])('"%s" answers "%s" with %i points', (text, query, score) => {
  expect(scorerOf(query)(text)).toBe(score);
});

test('a snippet begins a little before the best passage', () => {
  // The first alpha stands 516 characters before the beta; the second is close to it and wins by
  // having both words around it.
  const text = `${filler.repeat(10)}alpha ${filler.repeat(10)}beta and alpha ${filler.repeat(10)}`;
  const snippet = createSnippet(text, 'alpha beta');
  expect(snippet).toMatch(/^\.\.\..*beta and alpha.*\.\.\.$/);
  // 240 characters and three dots at either end.
  expect(snippet).toHaveLength(246);
  // Without a match the place is -1, and the snippet begins at 0.
  expect(createSnippet('Two\n  lines', 'three')).toBe('Two lines');
  // "coop" isn't in the text as written, only in its letters joined across the hyphen.
  expect(createSnippet('We keep the co-op', 'coop')).toBe('We keep the co-op');
  // The word follows 1020 characters of filler, so the dots in front show that it was found: a
  // miss would begin at 0.
  expect(createSnippet(`${filler.repeat(20)}${'강의'.normalize('NFD')}`, '강의')).toMatch(/^\.\.\./);
});

test('a search finds what was said, written and read, and where', async () => {
  const { results } = await call('searchNotes', { query: 'mitochondrion energy' });
  // The transcript of the first has both words, 7 points; the memo of the second has only
  // "energy", 1 point.
  expect(results.map(({ noteId }) => noteId.at(-2))).toEqual(['c', 'e']);
  const [cells, exam] = results;
  expect(cells).toMatchObject({
    title: 'Cells',
    path: 'Biology/Week 1',
    date: '2026-03-02',
    matchedComponents: ['transcript'],
    passageTimeMs: 3_723_000,
  });
  expect(cells?.snippet).toContain('The mitochondrion makes the energy.');
  expect(exam).toMatchObject({ title: 'New note', matchedComponents: ['memo'] });

  // What the result says about the place is where the model then finds it.
  const { component, start } = cells?.readFrom ?? { component: 'memo', start: 0 };
  // 700 characters reach from the lead before the passage to the end of the transcript, hence no
  // further page.
  const read = await call('readNote', {
    noteId: cells?.noteId,
    components: [component],
    start,
    maxChars: 700,
  });
  expect(read.components[0]?.text).toContain('[1:02:03 | ');
  expect(read.components[0]).toMatchObject({ type: 'transcript', format: 'text', start, hasMore: false });

  // A note that is on its way to another account fails nothing, and isn't found.
  expect((await call('searchNotes', { query: 'Kestrel' })).results).toHaveLength(1);
  // The unknown folder is ignored, so only the kind filters: "Cells" fits the query but has no
  // slides.
  const slides = await call('searchNotesFiltered', {
    query: 'cell',
    filters: { noteType: 'slide', folderId: 'no such' },
  });
  expect(slides.results.map(({ title }) => title)).toEqual(['New note']);
  // The hour doesn't count: a lecture on 2026-03-02 still passes, while the one on 03-09 is too
  // late.
  const early = { dateFrom: '2026-03-02T09:00:00Z', dateTo: '2026-03-08' };
  expect((await call('searchNotesFiltered', { query: 'energy', filters: early })).results).toMatchObject([
    { title: 'Cells' },
  ]);
});

test('a note is read as text, page by page, also under a mistyped id', async () => {
  // The first group has 0189 for 0198; the length and the last group are right, and that suffices.
  const { noteId, components } = await call('readNote', {
    noteId: '0189a5a0-0000-7000-8000-0000000000c1',
    maxChars: 100,
  });
  expect(noteId).toBe('0198a5a0-0000-7000-8000-0000000000c1');
  // The summary holds only an empty paragraph and is left out.
  expect(components.map(({ type, hasMore, nextStart }) => [type, hasMore, nextStart])).toEqual([
    ['transcript', true, 100],
    ['memo', false, undefined],
  ]);
  // "Ask" is the memo's own heading. The component's title, "Questions", would be added only if
  // there were several memos with text.
  expect(components[1]?.text).toBe('## Ask\n\nWhat is a data base?');
  await expect(call('readNote', { noteId: '0198a5a0-0000-7000-8000-0000000000f3' })).rejects.toThrow(
    'not found',
  );
  // A note outside the scope gives the same error as one that doesn't exist.
  const elsewhere: ChatScope = { sourceScope: { kind: 'folder', folderId: 'art' } };
  await expect(call('readNote', { noteId }, elsewhere)).rejects.toThrow(`Note ${noteId} not found`);
});

test('a model walks through the folders', async () => {
  // Biology counts 0: its only direct note is reserved, and "Cells" lies a level deeper.
  const top = await call('listNoteTree', {});
  expect(top.folder).toEqual({ id: null, name: 'Root', path: '' });
  expect(top.children.map((one) => (one.type === 'folder' ? [one.name, one.noteCount] : one.title))).toEqual([
    ['art', 0],
    ['Biology', 0],
    'New note',
  ]);
  const deep = await call('listNoteTree', { folderId: 'bio', recursive: true, maxDepth: 2 });
  expect(deep.children.map(({ path }) => path)).toEqual(['Biology/Week 1', 'Biology/Week 1/Cells']);
  // The path starts at "Week 1", since this chat can't see the folder above.
  const inScope = await call('listNoteTree', {}, { sourceScope: { kind: 'folder', folderId: 'week' } });
  expect(inScope.folder).toEqual({ id: 'week', name: 'Week 1', path: 'Week 1' });
  await expect(call('listNoteTree', { folderId: 'gone' })).rejects.toThrow('Folder gone not found');
});

test('calls that don’t fit a tool never get there', async () => {
  const { searchNotes, readNote } = createNoteAccessTools({});
  const isTaken = async ({ inputSchema }: { inputSchema: Parameters<typeof asSchema>[0] }, input: object) =>
    (await asSchema(inputSchema).validate?.(input))?.success;
  // 25 is the highest limit taken. Unknown fields and unknown kinds of component are refused too,
  // not dropped.
  expect(await isTaken(searchNotes, { query: 'a', limit: 25 })).toBe(true);
  expect(await isTaken(searchNotes, { query: 'a', limit: 26 })).toBe(false);
  expect(await isTaken(searchNotes, { query: 'a', folder: 'b' })).toBe(false);
  expect(await isTaken(readNote, { noteId: 'a', components: ['video'] })).toBe(false);
  expect(await asSchema(searchNotes.inputSchema).jsonSchema).toMatchObject({
    required: ['query'],
    additionalProperties: false,
    properties: { query: { minLength: 1, description: expect.stringContaining('Keyword') } },
  });
});
