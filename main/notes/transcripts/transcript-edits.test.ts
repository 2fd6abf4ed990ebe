/*
 * Checks how a window's copy of a transcript keeps up with the stored one, and how edits find
 * their place in entries that changed meanwhile. The first two tests go through a test library:
 * they write entries, read with an earlier answer as `held`, and apply the returned change to what
 * that answer showed. The other two call the shared edit functions on plain arrays and need no
 * stored note.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { TranscriptAnswer } from '#bridge/contract/transcripts.ts';
import {
  deleteTranscriptLine,
  editTranscriptLine,
  lineIsGone,
  listReplacedTexts,
  replaceInTranscriptEntries,
  restoreReplacedTexts,
} from '#shared/transcript/edits.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { applyTranscriptTextChange, type TranscriptTextChange } from '#shared/transcript/text-changes.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { readTranscriptSince } from './transcript-reading.ts';
import {
  appendEntries,
  getExistingEntries,
  setSpeakerDisplayName,
  updateEntries,
} from './transcript-store.ts';

let library: TestLibrary;
beforeEach(async () => {
  library = createTestLibrary();
  await library.addNote('note');
});
afterEach(() => library.remove());

/**
 * An entry whose times all follow from `second`, with segments of one second each. `line(1, 'one',
 * 'two')` has segments at 1000–2000 and 2000–3000. Without texts it has no segments, and serves
 * below to point at a stored line by its times alone.
 */
const line = (second: number, ...texts: string[]): TranscriptEntry => ({
  createdAt: second * 1000,
  relativeStart: second * 1000,
  segments: texts.map((text, index) => ({
    start: (second + index) * 1000,
    end: (second + index + 1) * 1000,
    text,
  })),
});
const textsOf = (entries: readonly TranscriptEntry[]) =>
  entries.flatMap(({ segments = [] }) => segments.map(({ text }) => text));

test('a window is told only what changed since it read last, whatever another window has read', async () => {
  expect(await readTranscriptSince('note')).toBeNull();
  await appendEntries('note', [line(1, 'one'), line(2, 'two')]);
  const first = (await readTranscriptSince('note')) as TranscriptAnswer;
  let shown = JSON.parse(first.content as string) as TranscriptEntry[];
  expect(await readTranscriptSince('note', first)).toBe('unchanged');

  await appendEntries('note', [line(3, 'three')]);
  const other = (await readTranscriptSince('note', first)) as TranscriptAnswer;
  await updateEntries('note', (entries) => deleteTranscriptLine(entries, line(1)));
  // `first` was read with two lines and `other` with three. Both must get a change rather than the
  // whole text, although they start from different states.
  for (const held of [first, other]) {
    const { content } = (await readTranscriptSince('note', held)) as TranscriptAnswer;
    if (typeof content === 'string') throw new Error('The whole transcript was sent again');
    if (held === first) shown = applyTranscriptTextChange(shown, content);
  }
  expect(shown).toEqual(await getExistingEntries('note'));

  const latest = (await readTranscriptSince('note')) as TranscriptAnswer;
  await setSpeakerDisplayName('note', 'SPEAKER_00', 'Ann');
  const renamed = (await readTranscriptSince('note', latest)) as TranscriptAnswer;
  expect(renamed.metadata).toContain('Ann');
  // Two lines are left after the deletion, so a change from index 2 that removes and adds nothing
  // leaves the text alone. The rename still made a new revision, which is why the answer isn't
  // "unchanged".
  expect(renamed.content).toEqual({ from: 2, removed: 0, added: '[]' });
});

test('of a long transcript the first lines come first, and the others next', async () => {
  // Each text is 20 characters ten times over, so 2000 lines hold at least 400,000 characters.
  // That is above both limits, 200,000 characters and 200 entries, at which a first read is split.
  const lines = Array.from({ length: 2000 }, (_, second) => line(second, 'What was said here. '.repeat(10)));
  await appendEntries('note', lines);
  const first = (await readTranscriptSince('note')) as TranscriptAnswer;
  expect(first.isPart).toBe(true);
  // Written between the two reads: the second answer has to bring the remaining old lines as well
  // as this one.
  await appendEntries('note', [line(3000, 'said meanwhile')]);
  const rest = (await readTranscriptSince('note', first)) as TranscriptAnswer;
  expect(rest.isPart).toBeUndefined();
  const shown = JSON.parse(first.content as string) as TranscriptEntry[];
  expect(shown).toEqual(lines.slice(0, shown.length));
  expect(applyTranscriptTextChange(shown, rest.content as TranscriptTextChange)).toEqual(
    await getExistingEntries('note'),
  );
  expect(await readTranscriptSince('note', rest)).toBe('unchanged');
});

test('an edit changes only its own words, also when the line has grown or moved meanwhile', () => {
  // The edit names its segment by start and end. That keeps it on "two" when a line was put before
  // it, when its own line got more segments, and when "two" has moved into the next entry.
  const edit = [{ start: 2000, end: 3000, text: 'TWO' }];
  const grown = [line(0, 'new'), line(1, 'one', 'two', 'three')];
  expect(textsOf(editTranscriptLine(grown, line(1), edit))).toEqual(['new', 'one', 'TWO', 'three']);
  const split = [line(1, 'one'), line(2, 'two', 'three')];
  expect(textsOf(editTranscriptLine(split, line(1), edit))).toEqual(['one', 'TWO', 'three']);
  // No segment stands at 2000–3000 here, so the edit must fail rather than land on other words.
  expect(() => editTranscriptLine([line(1, 'one')], line(1), edit)).toThrow(lineIsGone());
  // As other programs wrote it, without its start.
  const { relativeStart: _, ...unplaced } = line(1, 'one');
  expect(deleteTranscriptLine([unplaced, line(2, 'two')], line(1))).toEqual([line(2, 'two')]);
});

test('a replacement is taken back only where the transcript still reads as it left it', () => {
  const before: TranscriptEntry[] = [
    { ...line(1, 'A.b and a.B', 'axb'), translatedText: 'cached' },
    { createdAt: 5, originalText: 'a.b' },
    line(7, 'a.b'),
  ];
  // The query is plain text in any case: "A.b" and "a.B" match, "axb" doesn't. With two in the
  // first entry and one in each of the others, that makes 4. `$&` would stand for the match in a
  // JavaScript replacement pattern, and has to arrive as it is.
  const { entries, replacedCount } = replaceInTranscriptEntries(before, 'a.b', '$&');
  expect(replacedCount).toBe(4);
  expect(textsOf(entries)).toEqual(['$& and $&', 'axb', '$&']);
  expect(entries[0]).not.toHaveProperty('translatedText');
  expect(entries[1]?.originalText).toBe('$&');

  const replaced = listReplacedTexts(before, entries);
  // Two things happen after the replacement: the user rewrites one replaced line, and a new line
  // happens to read like the replacement. Taking it back must leave both as they are.
  const since = [
    ...editTranscriptLine(entries, line(7), [{ start: 7000, end: 8000, text: 'mine' }]),
    line(9, '$&'),
  ];
  const restored = restoreReplacedTexts(since, replaced);
  expect(textsOf(restored)).toEqual(['A.b and a.B', 'axb', 'mine', '$&']);
  expect(restored[1]?.originalText).toBe('a.b');

  // Without a match the very same array comes back, not an equal copy.
  expect(replaceInTranscriptEntries(before, 'nowhere', 'x').entries).toBe(before);
});
