/*
 * Runs the whole import of exported notes against a test library: files go in as bytes through
 * importFiles, and what comes out is read back from the database and the transcript store. All
 * tests share one library, whose note tables are emptied before each of them, while settings and
 * the plan of an unfinished import are not reset. The last test calls the parsers directly, for
 * ways of writing cells, times and dates. Expected times are worked out by hand from the sample
 * texts below, so a change to a sample changes the numbers too.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { strToU8, zipSync } from 'fflate';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { getExistingEntries, getSpeakerNames } from '#main/notes/transcripts/transcript-store.ts';
import { extractPlainTextFromStoredRichText } from '#shared/rich-text/plain-text.ts';
import { createImportTest, type ImportTest } from '../test-import.ts';
import { parseClovaTranscript, preambleDateMs } from './clova.ts';
import { parseCsv, readTranscriptText } from './granola.ts';
import { importFiles } from './import-notes.ts';
import { brokenOffImport } from './unfinished-import.ts';

let imports: ImportTest;
beforeAll(async () => {
  for (const level of ['log', 'warn', 'debug'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  imports = await createImportTest();
});
afterAll(() => imports.remove());
// Tests look notes up by their place, such as `notes()[0]`, so none may be left from the test
// before.
beforeEach(() => imports.library.database.exec('DELETE FROM note_components; DELETE FROM lecture_notes'));

/**
 * Ids are version 7 UUIDs, which begin with the time, so ordering by id lists the notes in the
 * order they were planned.
 */
const notes = () =>
  imports.library.database.prepare('SELECT id, title, lecture_date FROM lecture_notes ORDER BY id').all() as {
    id: string;
    title: string | null;
    lecture_date: string;
  }[];
/**
 * Transcripts are left out because they are checked through getExistingEntries. Stored rich text
 * is reduced to plain text, so that the tests don't depend on its format.
 */
const textsOf = (noteId: string) =>
  imports.library.database
    .prepare(
      `SELECT component_type, content_text FROM note_components
        WHERE note_id = ? AND component_type <> 'transcript' ORDER BY id`,
    )
    .all(noteId)
    .map(({ component_type, content_text }) => [
      component_type,
      extractPlainTextFromStoredRichText(content_text as string),
    ]);
/**
 * Strings become UTF-8 bytes, so that even plain samples pass through the decoding that real files
 * need.
 */
const run = (files: Record<string, string | Uint8Array>) =>
  imports.inNotes(() =>
    importFiles(
      Object.entries(files).map(([name, data]) => ({
        name,
        data: typeof data === 'string' ? strToU8(data) : data,
      })),
    ),
  );

/**
 * "Lee 00:05" stands right under a line of speech and "Lee 00:10" after an empty line: only the
 * second may begin a turn. The byte order mark, the CRLF line ends and the address in the last
 * line belong to the format under test.
 */
const MEETING = `\uFEFF주간 회의\r
2024.01.15 월 오후 3:05 ・ 1분 10초\r
\r
Kim 00:00\r
Good morning.\r
Lee 00:05\r
\r
Lee 00:10\r
Hello\r
everybody!\r
\r
Kim 00:20\r
Let us begin.\r
\r
clovanote.example.com`;

test('a transcript keeps its speakers, times and date', async () => {
  expect(await run({ 'a.TXT': MEETING })).toEqual({ ok: true, imported: 1, skipped: 0, failed: 0 });
  const [note = { id: '' }] = notes();
  expect(note).toMatchObject({ title: '주간 회의', lecture_date: '2024-01-15' });
  expect(await getSpeakerNames(note.id)).toEqual({ SPEAKER_00: 'Kim', SPEAKER_01: 'Lee' });
  const entries = await getExistingEntries(note.id);
  // Each entry is dated by the start of the meeting plus the time of its turn: 15:05:00 plus 10
  // and 20 seconds. Months count from 0 in Date, so January is 0.
  expect(entries.map(({ speaker, createdAt }) => [speaker, createdAt])).toEqual([
    ['SPEAKER_00', new Date(2024, 0, 15, 15, 5).getTime()],
    ['SPEAKER_01', new Date(2024, 0, 15, 15, 5, 10).getTime()],
    ['SPEAKER_00', new Date(2024, 0, 15, 15, 5, 20).getTime()],
  ]);
  const segments = entries.flatMap((entry) => entry.segments ?? []);
  // The lines of a turn share its time by their length. Kim's first turn lasts 10,000 ms and has
  // 13 and 9 characters, so the first line ends at 10,000 * 13 / 22 = 5909. Lee's has 5 and 10,
  // which puts the border at 10,000 + 3333.
  expect(segments.map(({ start, end, text }) => [start, end, text])).toEqual([
    // What looks like a speaker in the middle of a text was said.
    [0, 5909, 'Good morning.'],
    [5909, 10_000, 'Lee 00:05'],
    [10_000, 13_333, 'Hello'],
    [13_333, 20_000, 'everybody!'],
    [20_000, segments[4]?.end, 'Let us begin.'],
  ]);
  // No later turn tells when the last one ends, so its end is an estimate. It has to be longer
  // than the one second that any speech gets at least; 13 characters at 7 a second would make 1857
  // ms.
  expect(segments[4]?.end).toBeGreaterThan(21_000);
});

test('other texts are notes, whatever their extension', async () => {
  const plain = 'Shopping\n\nBread 10:30\nMilk';
  // This takes away only the address at the end, and without it the same text no longer counts as
  // a transcript.
  expect(parseClovaTranscript(MEETING.replace(/\S+$/, ''))).toBeNull();
  // "Bread 10:30" looks like a speaker with a time, "# comment" like a heading though it is within
  // a code block, and the last file has nothing but white space, which makes it the skipped one.
  expect(
    await run({
      'List.txt': plain,
      'b.md': '```sh\n# comment\n```\n\n## Plan *B* ##\n\n- one',
      'empty.org': ' \n',
    }),
  ).toEqual({
    ok: true,
    imported: 2,
    skipped: 1,
    failed: 0,
  });
  expect(notes().map(({ title }) => title)).toEqual(['List', 'Plan *B*']);
  expect(textsOf(notes()[0]?.id ?? '')).toEqual([['meeting_notes', expect.stringContaining('Bread 10:30')]]);
});

test.each([
  [
    'of an older Korean editor',
    'ko',
    Buffer.from('bec8b3e7c7cfbcbcbfe42c20bfa9b7afbad0', 'hex'),
    '안녕하세요, 여러분',
  ],
  ['of an older German editor', 'de', Buffer.from('Grüße aus Köln', 'latin1'), 'Grüße aus Köln'],
  ['of a spreadsheet', 'en', Buffer.from('\uFEFF안녕', 'utf16le'), '안녕'],
  ['that was cut off within a letter', 'ko', Buffer.from('안녕').subarray(0, -1), '안\uFFFD'],
] as const)('a text %s can be read', async (_, language, bytes, text) => {
  // Bytes in an older encoding don't name it, so each case sets the language that goes with them.
  // Nothing sets it back, and later tests run with that of the last case.
  settingsStorage.set('settings', 'language', language);
  await run({ 'a.txt': bytes });
  expect(textsOf(notes()[0]?.id ?? '')).toEqual([['meeting_notes', text]]);
});

/**
 * One row for each hard case: quotes and line breaks within cells, a second Title column whose "x"
 * must not win, a row with a title alone, and a transcript with times whose last line has none and
 * belongs to the line above it.
 */
const TABLE = `Title,Created At,Notes,AI Notes,Transcript,Title
"Review, ""Q1""",2024-03-02,"# Points
- one",**Good**,"Me: Hi
Them: Hello",x
Alone,,,,,
Timed,2024-03-03T10:00:00Z,,,"[00:05] Hi
[00:50] Bye
and thanks"`;

test('each row of exported tables becomes a note, also out of an archive', async () => {
  // The second file stands for what macOS adds to archives. Its three bytes are no table, and
  // reading them as one would put the import at risk.
  const archive = zipSync({
    'Export/1.csv': strToU8(TABLE),
    '__MACOSX/Export/._1.csv': new Uint8Array([0, 5, 22]),
  });
  // Review, Timed and Second are imported; Alone has only a title and is skipped.
  expect(await run({ 'export.zip': archive, 'two.csv': 'name,notes\nSecond,Text' })).toEqual({
    ok: true,
    imported: 3,
    skipped: 1,
    failed: 0,
  });
  const [review, timed, second] = notes();
  expect(review).toMatchObject({ title: 'Review, "Q1"', lecture_date: '2024-03-02' });
  expect(textsOf(review?.id ?? '')).toEqual([
    ['meeting_notes', expect.stringMatching(/^Points\s+one$/)],
    ['summary', 'Good'],
  ]);
  // Lines without times become one entry, dated at local midnight of the day in the table.
  expect(await getExistingEntries(review?.id ?? '')).toEqual([
    { createdAt: new Date(2024, 2, 2).getTime(), originalText: 'Me: Hi\nThem: Hello' },
  ]);
  const [first, last] = await getExistingEntries(timed?.id ?? '');
  // The time in the table ends in Z and is read as UTC, whatever the zone of the computer; the 5
  // seconds of the line are added to it.
  expect(first).toMatchObject({ relativeStart: 5000, createdAt: Date.UTC(2024, 2, 3, 10, 0, 5) });
  expect(last?.segments).toMatchObject([{ start: 50_000, text: 'Bye\nand thanks' }]);
  expect(second?.title).toBe('Second');
});

// Where a good "a.md" comes first, it must not be written either: a table or archive that can't be
// read refuses all files together.
test.each<[string, Record<string, string | Uint8Array>]>([
  ['a table without titles', { 'a.md': '# Fine', 'b.csv': 'date,notes\n2024-01-01,Text' }],
  ['a table without rows', { 'b.csv': 'title,notes\n' }],
  ['a broken archive', { 'a.md': '# Fine', 'b.zip': 'PK' }],
  ['an archive of other files', { 'b.zip': zipSync({ 'a.txt': strToU8('Text') }) }],
])('%s stops the import before anything is written', async (_what, files) => {
  expect(await run(files)).toEqual({ ok: false, error: 'invalid_csv' });
  expect(notes()).toEqual([]);
});

test('nothing is left of a note that can’t be written', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { database } = imports.library;
  // The memo is inserted before the summary, so the note and its memo are already there when this
  // fails. ABORT undoes only the statement itself; that the rest goes too is up to the transaction
  // around the note.
  database.exec(`CREATE TEMP TRIGGER full BEFORE INSERT ON note_components WHEN NEW.component_type = 'summary'
    BEGIN SELECT RAISE(ABORT, 'full'); END`);
  const table = 'title,notes,summary\nFine,Text,\nBroken,Text,Text';
  expect(await run({ 'a.csv': table })).toEqual({ ok: true, imported: 1, skipped: 0, failed: 1 });
  database.exec('DROP TRIGGER full');
  expect(notes().map(({ title }) => title)).toEqual(['Fine']);
  // The next try brings only that one.
  expect(await run({ 'again.csv': table })).toMatchObject({ imported: 2, failed: 0 });
  // The answer counted 2, since a note that is already there counts as imported, yet "Fine" stands
  // here only once.
  expect(notes().map(({ title }) => title)).toEqual(['Fine', 'Broken']);
});

test('an import that Orvo’s end broke off is told of once, and goes on where it was', async () => {
  const plan = imports.library.path('unfinished-notes-import.json');
  // The two equal rows must stay two notes. Their keys share a hash and differ in the count behind
  // it, ":0" and ":1".
  const table = 'title,notes\nWeekly,Same\nWeekly,Same\nWeekly,Other';
  const { promise: begun, resolve } = Promise.withResolvers<string>();
  const whole = run({ 'a.csv': table, 'b.md': '# Last' });
  // The plan exists only while the import runs, so it is looked for every millisecond. A promise
  // settles once, so `begun` keeps the first plan that was seen.
  const look = setInterval(() => existsSync(plan) && resolve(readFileSync(plan, 'utf8')), 1);
  await Promise.all([begun, whole]);
  clearInterval(look);
  // A whole import takes its keys out of the plan, and a plan without keys is deleted.
  expect(existsSync(plan)).toBe(false);
  expect(await imports.inNotes(brokenOffImport)).toEqual([]);

  // As if it had been killed after the second note.
  writeFileSync(plan, await begun);
  // Texts are collected before tables, so "Last" was written first although its file came second.
  // The third and fourth notes are the second "Same" and "Other".
  const [, , third = { id: '' }, last = { id: '' }] = notes();
  for (const rows of ['note_components WHERE note_id', 'lecture_notes WHERE id'])
    imports.library.database.prepare(`DELETE FROM ${rows} IN (?, ?)`).run(third.id, last.id);
  // The first call marks the plan as told, which is why the second finds nothing to tell. The plan
  // itself stays for the next import.
  expect(await imports.inNotes(brokenOffImport)).toEqual(['a.csv', 'b.md']);
  expect(await imports.inNotes(brokenOffImport)).toEqual([]);
  // This note is still there, so nothing is written. Only its own key leaves the plan, and those
  // of the table remain for the next line.
  await run({ 'b.md': '# Last' });
  await run({ 'a.csv': table });
  expect(notes().map(({ title }) => title)).toEqual(['Last', 'Weekly', 'Weekly', 'Weekly']);
  // Somebody wants them twice.
  await run({ 'a.csv': table });
  // The import before was whole and left no keys, so the three rows are new again: 4 + 3 = 7.
  expect(notes()).toHaveLength(7);
});

test('cells, times and dates as people and programs write them', () => {
  // A quote may open in the middle of a cell, a lone carriage return ends a row, line breaks
  // within quotes are kept as they are, and a row of blank cells is dropped.
  expect(parseCsv('a,b"c,d"e\r"x\r\ny",\n , \nlast')).toEqual([['a', 'bc,de'], ['x\r\ny', ''], ['last']]);
  // 1 * 3600 + 2 * 60 + 3 = 3723 seconds.
  expect(readTranscriptText('1:02:03 - Hi').at(0)).toMatchObject({ start: 3_723_000, text: 'Hi' });
  const hourOf = (line: string) => new Date(preambleDateMs(['Talk', line]) ?? Number.NaN).getHours();
  // 12 in the morning is hour 0 and 12 in the afternoon stays 12. A line with a weekday but no
  // time gives midnight.
  const hours = ['오전 12:10', '오후 12:30', 'Mon PM 3:05', '16:00', '월'].map((time) =>
    hourOf(`2024.01.15 ${time}`),
  );
  expect(hours).toEqual([0, 12, 15, 16, 0]);
  // Date alone would roll this over to the first of March.
  expect(preambleDateMs(['2024년 2월 30일'])).toBeNull();
});
