/*
 * Runs the lecture note repository, with its components, search, clean-up, copies and deletion,
 * against a fresh test library for each test. Notes and texts are mostly made through the
 * repository, while rows it would not write itself, such as downloaded times, team members or
 * thousands of notes, go in by SQL. Expectations check what readers get back, above all which
 * titles are found and in which order. One test loads the search module anew under another
 * environment, and one runs as a given account with its own storage folder.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { normalizeNoteMemos } from '../components/memo-normalization.ts';
import { connectSystemTrash } from '../files/file-disposal.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { FoldersRepository } from './folders-repository.ts';
import { LectureNotesRepository } from './lecture-notes-repository.ts';
import { readListedNotes } from './sidebar-operations.ts';

let library: TestLibrary;
let notes: LectureNotesRepository;

beforeEach(() => {
  library = createTestLibrary();
  notes = new LectureNotesRepository();
  // Replaces the system trash with a function that does nothing, so that deletions leave the real
  // one alone.
  connectSystemTrash(async () => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

const paragraph = (text: string) => JSON.stringify([{ type: 'p', children: [{ text }] }]);
/**
 * The extra fields are spread last, so they can also replace the default day.
 */
const newNote = (title: string | null, more = {}) =>
  notes.createLectureNote({ title, lecture_date: '2026-03-02', ...more });
const addText = (note_id: string, component_type: 'summary' | 'transcript', content_text: string) =>
  notes.components.createNoteComponent({ note_id, component_type, title: component_type, content_text });
const titles = (found: { title: string | null }[]) => found.map(({ title }) => title);

test('search looks through titles and readable texts, the latest change first', async () => {
  const spoken = await newNote('Lecture');
  // Transcripts keep their text in segments, not in editor paragraphs; the search has to read both
  // forms. This note matches in both texts but is listed once.
  await addText(spoken.id, 'transcript', JSON.stringify([{ createdAt: 0, originalText: 'see Abc there' }]));
  await addText(spoken.id, 'summary', paragraph('abc again'));
  // The query runs over two pieces of text.
  const split = await newNote('Split');
  // "xa" and "bc" contain "abc" only when the pieces are joined without a gap.
  await addText(split.id, 'summary', '[{"type":"p","children":[{"text":"xa","bold":true},{"text":"bc"}]}]');
  await newNote('xabcx');
  // The word is also a key in the stored JSON of the summaries, so a search over the raw text
  // would find those notes too.
  await newNote('children');
  // Downloaded rows write times in another form, which sorts after every local one as text.
  library.database
    .prepare('UPDATE lecture_notes SET updated_at = ?, updated_hlc = ? WHERE id = ?')
    .run('2020-01-01T00:00:00.000Z', '2020-01-01T00:00:00.000Z-0000', split.id);

  // The query is trimmed and its case ignored. Split comes last because its change lies in 2020,
  // however its time is written.
  expect(titles(await notes.searchLectureNotes(' ABC '))).toEqual(['xabcx', 'Lecture', 'Split']);
  expect(titles(await notes.searchLectureNotes('children'))).toEqual(['children']);
  // A blank query finds nothing, where an empty substring would match every note.
  expect(await notes.searchLectureNotes('  ')).toEqual([]);
  expect(titles(await notes.getRecentLectureNotes(1))).toEqual(['children']);
});

test('a search knows texts as they are now, and each by itself', async () => {
  const [one, two] = [await newNote('One'), await newNote('Two')];
  const text = await addText(one.id, 'summary', paragraph('한국어 warm'));
  await addText(two.id, 'summary', paragraph('water'));
  const find = async (query: string) => titles(await notes.searchLectureNotes(query));
  // One ends in "warm" and Two begins with "water", so "mwater" would match if the texts of
  // different notes ran into each other. A query may start inside a word, as the second one does.
  expect([await find('warm'), await find('국어 w'), await find('mwater'), await find('wa')]).toEqual([
    ['One'],
    ['One'],
    [],
    ['Two', 'One'],
  ]);
  // The earlier searches have already read the old text, so this shows that a change reaches later
  // ones.
  await notes.components.updateNoteComponent(text?.id ?? '', { content_text: paragraph('cold') });
  expect([await find('warm'), await find('cold'), await find('wa')]).toEqual([[], ['One'], ['Two']]);
  // As some systems write the names of files, from which notes get theirs.
  await newNote('강의 Übung'.normalize('NFD'));
  // The titles are stored with letters split into parts, the queries are typed with whole ones.
  // They match, and the title comes back as it was stored.
  expect([await find('강의'), await find('übung')]).toEqual([
    ['강의 Übung'.normalize('NFD')],
    ['강의 Übung'.normalize('NFD')],
  ]);
});

test('among thousands of notes none is passed over, and others have their turn meanwhile', async () => {
  // Padded to four digits, so that ids sort as text in the order of their numbers.
  const ids = Array.from({ length: 4100 }, (_, index) => `note-${String(index).padStart(4, '0')}`);
  // One insert for all rows. Only note-3999 gets a later time, far down the list, where a reader
  // that stopped early would miss it.
  await notes.store.execute(
    `INSERT INTO lecture_notes (id, title, lecture_date, updated_at)
      SELECT value, 'Lecture ' || value, '2026-01-01', CASE value WHEN 'note-3999' THEN '2030-01-01 00:00:00' ELSE '2026-01-01 00:00:00' END
      FROM json_each(?)`,
    [JSON.stringify(ids)],
  );
  let turns = 0;
  // The timer fires only when the search or the read after it gives the event loop a turn. Work
  // done in one go would leave the count at zero.
  const counting = setInterval(() => turns++, 0);
  expect(await notes.searchLectureNotes('lecture note-')).toHaveLength(ids.length);
  expect(await notes.getLatestContentChangeAt()).toBe('2030-01-01T00:00:00.000Z');
  clearInterval(counting);
  expect(turns).toBeGreaterThan(0);
});

test('a search finds texts too where there is no place to keep them', async () => {
  await addText((await newNote('One')).id, 'summary', paragraph('warm'));
  // Modules loaded earlier may hold state made under the old environment. The reset, the changed
  // variable and the import have to come in this order for the search to start without a usable
  // temporary folder.
  vi.resetModules();
  vi.stubEnv('TMPDIR', '/nowhere');
  try {
    const { searchNotes } = await import('./note-search.ts');
    expect(titles(await searchNotes(notes.store, 'warm'))).toEqual(['One']);
  } finally {
    // Undone even when the expectation fails, or later tests would inherit the missing folder.
    vi.unstubAllEnvs();
  }
});

test('a note whose day was stored as a number shows up under the day on which it was made', async () => {
  // The day is given as the number 12, which isn't a date.
  const odd = await newNote('Odd', { lecture_date: 12 });
  // The first ten characters of the time of creation are its day, as in 2026-03-02.
  const today = odd.created_at.slice(0, 10);
  // Each way of reading notes is listed, beginning with what the creation itself returned, so that
  // none shows the raw number. The library holds just this one note.
  const reads: { lecture_date: string }[][] = [
    [odd],
    await notes.getAllLectureNotes(),
    await notes.getAllLectureNotesSimple(),
    await notes.getLectureNotesByFolder(null),
    await notes.getRecentLectureNotes(),
    await notes.searchLectureNotes('odd'),
    await notes.getEmptyLectureNoteCleanupCandidates(),
    await readListedNotes(),
  ];
  for (const read of reads) expect(read.map((note) => note.lecture_date)).toEqual([today]);
});

test('only notes that would lose nothing are offered for clean-up', async () => {
  const folder = await new FoldersRepository().createFolder({ name: 'A' });
  const [empty, written] = [await newNote('empty', { folder_id: folder.id }), await newNote('written')];
  // An empty list of segments counts as no content. Both notes have one, and only the summary
  // keeps the second from being offered.
  await addText(empty.id, 'transcript', '[]');
  await addText(written.id, 'transcript', '[]');
  await addText(written.id, 'summary', paragraph('text'));
  const [candidate, ...others] = await notes.getEmptyLectureNoteCleanupCandidates();
  expect(candidate).toMatchObject({ id: empty.id, folder_id: folder.id, folder_name: 'A', folder_path: '/' });
  expect(others).toEqual([]);
  // An empty list of ids means no notes; leaving the argument out means all of them.
  expect(await notes.getEmptyLectureNoteCleanupCandidates([])).toEqual([]);
  // Ids of notes with content and of notes that don't exist are left out without an error.
  expect(await notes.getEmptyLectureNoteCleanupCandidates([written.id, 'gone'])).toEqual([]);
});

test('a generated title never replaces what the user typed', async () => {
  const [unnamed, named] = [await newNote(null), await newNote('Mine')];
  const setTitle = (id: string, expected: string | null, mayUpdate = () => true) =>
    notes.compareAndSetLectureNoteTitle(id, expected, 'Generated', mayUpdate);
  // The title is set only if it still equals the expected one: null was expected, but the note is
  // called "Mine".
  expect(await setTitle(named.id, null)).toBe(false);
  let asked = 0;
  // Permission is given at the first question and withdrawn at the second. The result is false
  // only because it is asked again before the title is written.
  expect(await setTitle(unnamed.id, null, () => ++asked < 2)).toBe(false);
  expect((await notes.getLectureNoteById(unnamed.id))?.title).toBeNull();
  expect(await setTitle(unnamed.id, null)).toBe(true);

  // The cast gets past the compiler, so that the check at run time is what refuses the id. The
  // valid title beside it doesn't help.
  await expect(notes.updateLectureNote(named.id, { id: 'x', title: 'y' } as never)).rejects.toThrow(
    'Cannot update column: id',
  );
  // A change without any column gives back the note as it is.
  expect((await notes.updateLectureNote(named.id, {}))?.title).toBe('Mine');
});

test('a copy has its own slides, and the memos on them follow', async () => {
  const original = await newNote('Lecture');
  const pdf = library.path('slides/a.pdf');
  writeFileSync(pdf, '%PDF-');
  const slides = await notes.components.createNoteComponentWithFile(
    { note_id: original.id, component_type: 'slides', title: 'A' },
    pdf,
  );
  // Each memo names its slides by component id inside the metadata JSON, so a copy that took the
  // JSON over unchanged would still point at the original's slides.
  for (const slideIndex of [1, 2]) {
    await notes.components.createNoteComponent({
      note_id: original.id,
      component_type: 'slide_memo',
      title: '',
      metadata: JSON.stringify({ slidesComponentId: slides?.id, slideIndex }),
    });
  }
  const copy = await notes.duplicateLectureNote(original.id);
  expect(copy).toMatchObject({ title: 'Lecture (복사본)', status: 'draft', type: 'note' });
  const components = await notes.components.getNoteComponentsByNoteId(copy?.id ?? '');
  const copiedSlides = components.find(({ component_type }) => component_type === 'slides');
  const memos = components.filter(({ component_type }) => component_type === 'slide_memo');
  // Both memos of the copy have to name the copied slides; the check further down makes sure that
  // these aren't the original ones.
  expect(memos.map(({ metadata }) => JSON.parse(metadata ?? '').slidesComponentId)).toEqual([
    copiedSlides?.id,
    copiedSlides?.id,
  ]);
  expect(copiedSlides?.id).not.toBe(slides?.id);
  expect(await notes.duplicateLectureNote('gone')).toBeNull();
});

test('a deleted personal note leaves its chats behind, those of a team space stay with it', async () => {
  // The account of this test has to be a member of the space to make and delete notes in it.
  library.database.exec(`
    INSERT INTO channels (id, name) VALUES ('team', 'Team');
    INSERT INTO channel_members (id, channel_id, user_id, email) VALUES ('1', 'team', 'ann', '');
  `);
  // Gives the account a storage folder of its own, which the last two expectations tell apart from
  // the library's root.
  const context = {
    accountId: 'ann',
    dataStore: library.store,
    storageRoot: library.path('ann'),
    auth: null,
  };
  await runWithAccountOperation(context, async () => {
    const [personal, shared] = [await newNote('mine'), await newNote('ours', { channel_id: 'team' })];
    // The chats are inserted directly, one for each note, with the same channel as their note.
    const addChat = library.database.prepare(
      "INSERT INTO chat_sessions (id, note_id, channel_id, title) VALUES (?, ?, ?, '')",
    );
    addChat.run('c1', personal.id, null);
    addChat.run('c2', shared.id, 'team');
    expect(await notes.deleteLectureNote(personal.id)).toBe(true);
    expect(await notes.deleteLectureNote(shared.id)).toBe(true);
    // Deleting a second time finds nothing to delete and says so with false.
    expect(await notes.deleteLectureNote(shared.id)).toBe(false);
    const chats = library.database.prepare('SELECT note_id FROM chat_sessions ORDER BY id').all();
    // The personal chat loses its link and lives on; the one of the team keeps the id of its
    // deleted note.
    expect(chats.map(({ note_id }) => note_id)).toEqual([null, shared.id]);
  });
  // The note in the team space was copied into this account's trash, the empty one wasn't.
  expect(existsSync(library.path('note-trash'))).toBe(false);
  expect(existsSync(library.path('ann/note-trash'))).toBe(true);
});

test('legacy memos of a note become one body', async () => {
  const { id: note_id } = await newNote('old');
  const add = (content_text: string, component_type: 'memo' | 'meeting_notes' = 'memo') =>
    notes.components.createNoteComponent({ note_id, component_type, title: 'Memo', content_text });
  const first = await add(paragraph('one'));
  await add(paragraph('two'));
  // A skipped note is counted but left untouched, so the next run still finds both memos.
  const skipped = await normalizeNoteMemos(library.store, { shouldSkipNote: () => true });
  expect(skipped).toEqual({ memos: 0, mergedNotes: 0, failedNotes: 0, skippedNotes: 1 });
  expect(await normalizeNoteMemos(library.store)).toMatchObject({ memos: 2, mergedNotes: 1 });

  const [body, ...others] = await notes.components.getNoteComponentsByNoteId(note_id);
  expect(others).toEqual([]);
  // The first memo's row becomes the body under its old id, with a new type and title; the second
  // memo is gone as a component.
  expect(body).toMatchObject({ id: first?.id, component_type: 'meeting_notes', title: 'Meeting Notes' });
  // One paragraph from each memo.
  expect(JSON.parse(body?.content_text ?? '')).toHaveLength(2);
  // Nothing is left to merge, so the run can be repeated without harm to the body.
  expect(await normalizeNoteMemos(library.store)).toMatchObject({ memos: 0 });
});
