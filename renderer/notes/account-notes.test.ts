/*
 * Feeds made-up answers of the core to the functions that hold an account's notes, and compares
 * the results with one shared starting state. Those functions leave their input as it was, so each
 * test can begin from that state. Identity is checked as well as content, since an unchanged part
 * must come back as the same object.
 */
import { expect, test } from 'vitest';
import type { Folder, SidebarTree, Teamspace } from '#shared/notes/folder.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { emptyAccountNotes, withNoteTitle, withoutTypedTitle, withRead } from './account-notes.ts';

/** A new answer of the core each time: equal, but no object is the same. */
function answer(change: (tree: SidebarTree) => void = () => {}): SidebarTree {
  // The third note names a space that teamspaces lacks, so no forest is built for it and its title
  // must not turn up.
  const tree = {
    folders: [{ id: 'f', name: 'Folder', parent_id: null, channel_id: null }] as Folder[],
    notes: [
      { id: 'mine', title: 'Mine', folder_id: 'f', channel_id: null },
      { id: 'ours', title: 'Ours', folder_id: null, channel_id: 'team' },
      { id: 'hidden', title: 'Of a space not listed', folder_id: null, channel_id: 'other' },
    ] as LectureNote[],
    noteIdsWithTranscript: ['mine'],
    noteIdsWithSlides: [],
    teamspaces: [{ id: 'team', name: 'Team', members: [{ id: 'm', role: 'owner' }] }] as Teamspace[],
    transferLockedNoteIds: [],
    transcriptGapNoteIds: [],
  };
  change(tree);
  return tree;
}

const first = withRead(emptyAccountNotes('anna'), answer());
const titles = ({ treeData, teamspaceTrees }: typeof first) => [
  treeData.map((node) => [node.name, ...node.children.map((child) => child.name)]),
  teamspaceTrees.map((tree) => tree.nodes.map((node) => node.name)),
];

test('each space has its own forest, and an answer that says the same changes nothing', () => {
  expect(titles(first)).toEqual([[['Folder', 'Mine']], [['Ours']]]);
  // A read groups its rows into a new map, so rows differs even when nothing else does.
  const { rows: _rows, ...again } = withRead(first, answer());
  for (const [key, value] of Object.entries(again)) expect(value, key).toBe(first[key as keyof typeof again]);
});

test('only what changed is made anew', () => {
  // The last entry of a case names the fields that must become new objects. A lost member, for
  // one, keeps the nodes but needs a new tree entry around them.
  const cases: [string, (tree: SidebarTree) => void, (keyof typeof first)[]][] = [
    ['a personal note', ({ notes }) => Object.assign(notes[0] as object, { is_favorite: 1 }), ['treeData']],
    [
      'a note of the team',
      ({ notes }) => Object.assign(notes[1] as object, { title: 'New' }),
      ['teamspaceTrees'],
    ],
    ['a member', ({ teamspaces }) => teamspaces[0]?.members.pop(), ['teamspaceTrees']],
    ['a space that went', ({ teamspaces }) => teamspaces.pop(), ['teamspaceTrees']],
    ['a gap', (tree) => tree.transcriptGapNoteIds.push('mine'), ['transcriptGapNoteIds']],
    ['the last personal row', ({ folders, notes }) => [folders.pop(), notes.shift()], ['treeData']],
  ];
  for (const [name, change, changed] of cases) {
    const { rows: _rows, ...next } = withRead(first, answer(change));
    const differing = Object.entries(next).filter(
      ([key, value]) => value !== first[key as keyof typeof next],
    );
    expect(
      differing.map(([key]) => key),
      name,
    ).toEqual(changed);
  }
});

test('a title shows while it is typed, until the core tells what was saved', () => {
  // The typed title is now 'Min', with 'Mine' and 'Mi' as its earlier ones.
  const typed = withNoteTitle(withNoteTitle(first, 'mine', 'Mi'), 'mine', 'Min');
  expect(titles(typed)).toEqual([[['Folder', 'Min']], [['Ours']]]);
  expect(typed.teamspaceTrees).toBe(first.teamspaceTrees);
  expect(withNoteTitle(typed, 'mine', 'Min')).toBe(typed);
  const told = (title: string) =>
    answer(({ notes }) => {
      Object.assign(notes[0] as object, { title });
    });
  // Answers from before the last letters, then one with them, then another window's title.
  let next = typed;
  for (const [title, shown] of [
    ['Mine', 'Min'],
    ['Mi', 'Min'],
    ['Min', 'Min'],
    ['Mi', 'Mi'],
  ] as const) {
    // The third answer equals the typed title and ends the wait for it, so 'Mi', held back as
    // older the second time, is taken the fourth time.
    next = withRead(next, told(title));
    expect(titles(next)).toEqual([[['Folder', shown]], [['Ours']]]);
  }
  // 'Theirs' is neither the typed title nor an earlier one, so it wins at once.
  expect(titles(withRead(typed, told('Theirs')))).toEqual([[['Folder', 'Theirs']], [['Ours']]]);
  // Saving failed: the core answers as before the typing.
  for (const lost of [typed, withNoteTitle(first, 'ours', '')]) {
    // Without dropping the typed title first, 'Mine' and 'Ours' would count as earlier titles and
    // be held back.
    expect(titles(withRead(withoutTypedTitle(lost), answer()))).toEqual(titles(first));
  }
});
