/*
 * Runs the sidebar's note search over one small index, five personal notes and one of a team
 * space, which the tests share and only read. A typed text is parsed into folded words, and the
 * ids of the notes whose path holds every word come back in index order. The expected lists
 * therefore depend on the order of the notes below.
 */
import { expect, test } from 'vitest';
import type { Folder, Teamspace } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import { buildSidebarSearchIndex, findNotes, matchesAllSegments, parseNoteQuery } from './note-search.ts';
import { buildFileTree } from './tree-model.ts';

const folder = (id: string, parent_id: string | null = null) => ({ id, name: id, parent_id }) as Folder;
const note = (id: string, title: string | null, folder_id: string | null = null) =>
  ({ id, title, folder_id }) as ListedNote;

const index = buildSidebarSearchIndex(
  {
    nodes: buildFileTree(
      [folder('Physics'), folder('Waves', 'Physics'), folder('Empty')],
      [
        note('1', 'Week 2', 'Waves'),
        note('2', null, 'Physics'),
        note('3', '회의록 정리'),
        note('4', 'AC/DC'),
        // As files from other systems bring it: each letter by itself.
        note('5', 'Café 강의'.normalize('NFD')),
      ],
    ),
    noteIdsWithTranscript: new Set(['1']),
    noteIdsWithSlides: new Set(['2']),
  },
  [{ nodes: buildFileTree([], [note('6', 'Week 3')]), space: { name: 'Design' } as Teamspace }],
);
const search = (text: string, limit?: number) =>
  findNotes(index, parseNoteQuery(text), limit).map((entry) => entry.node.originalId);

test('every note is listed with its way and its marks, personal ones first', () => {
  // A slash between blanks leaves no words, and without words every entry matches.
  expect(search(' / ')).toEqual(['1', '2', '3', '4', '5', '6']);
  expect(index[0]).toMatchObject({
    folderSegments: ['Physics', 'Waves'],
    hasTranscript: true,
    hasSlides: false,
  });
  expect(index.at(-1)?.folderSegments).toEqual(['Design']);
});

// Words may match different parts of a path: '2 PHYS' finds its 2 in the title and phys in a
// folder.
test.each([
  ['week', ['1', '6']],
  ['2 PHYS', ['1']],
  ['physics/waves', ['1']],
  ['design wee', ['6']],
  ['ac/dc', ['4']],
  ['café', ['5']],
  // Wide digits and letters, as a Japanese input method writes them.
  ['ｗｅｅｋ　２', ['1']],
  ['new note', []],
  ['week 4', []],
])('finds notes by words of their path: %s', (text, expected) => {
  expect(search(text)).toEqual(expected);
});

test('finds a Korean title at every letter on the way to it', () => {
  // In '횡' the ㅇ that will begin 의 still closes the first syllable, so only the comparison letter
  // by letter finds it.
  const typed = [
    'ㅎ',
    '호',
    '회',
    '횡',
    '회으',
    '회의',
    '회의ㄹ',
    '회의로',
    '회의록',
    '회의록 ㅈ',
    '회의록 정리',
  ];
  for (const text of typed) expect(search(text), text).toContain('3');
  expect(search('회사')).toEqual([]);
  expect(matchesAllSegments('녹음 시작', parseNoteQuery('시자'))).toBe(true);
});

test('stops at the most that is wanted', () => {
  // Notes 1 and 6 both match; the limit keeps the earlier one.
  expect(search('week', 1)).toEqual(['1']);
});
