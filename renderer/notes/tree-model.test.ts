/*
 * Checks how rows of folders and notes become the sidebar's forest, by name or by date, and how
 * that forest is then searched and changed. The tests make their rows with folder and note, run
 * them through buildFileTree and mostly compare the outcome as one line of text from shape, which
 * shows order and nesting together. Ids and object identity are checked apart, since shape gives
 * only names.
 */
import { expect, test } from 'vitest';
import type { Folder } from '#shared/notes/folder.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import {
  buildDateSortedData,
  buildFileTree,
  canonicalNoteNodeId,
  findFolderPathIds,
  findNoteTitleInTree,
  resolveFolderPath,
  type SidebarTreeNode,
  updateNoteTitleInTree,
} from './tree-model.ts';

const folder = (id: string, parent_id: string | null = null, name = id) =>
  ({ id, name, parent_id, channel_id: null }) as Folder;

/**
 * The other fields are spread last, so that even a null title replaces the one taken from the id.
 */
const note = (id: string, folder_id: string | null = null, other: Partial<LectureNote> = {}) =>
  ({
    id,
    title: id,
    folder_id,
    channel_id: null,
    lecture_date: '2024-05-01',
    created_at: '2024-05-01 10:00:00',
    ...other,
  }) as LectureNote;

/** A forest as text: `Math(Week 2 Week 10) File 1`. */
const shape = (nodes: readonly SidebarTreeNode[]): string =>
  nodes
    .map((node) => (node.type === 'folder' ? `${node.name}(${shape(node.children)})` : node.name || '-'))
    .join(' ');

const t = (key: string) => key;

test('folders come first, names by the value of their numbers, what has lost its folder at the top', () => {
  // Loop and pool lie in each other. The way up from loop meets no id that sorts before its own,
  // so loop stands at the top; the way up from pool meets loop, which sorts first, so pool stays
  // inside it.
  const folders = [
    folder('b', null, 'Week 10'),
    folder('c', null, 'Week 2'),
    folder('d', 'c', 'Inside'),
    folder('lost', 'gone', 'Lost'),
    folder('loop', 'pool'),
    folder('pool', 'loop'),
  ];
  const notes = [
    note('File 10'),
    note('File 2'),
    note('untitled', null, { title: null }),
    note('deep', 'd'),
    note('strayed', 'gone'),
    note('caught', 'pool'),
  ];
  expect(shape(buildFileTree(folders, notes))).toBe(
    'loop(pool(caught)) Lost() Week 2(Inside(deep)) Week 10() - File 2 File 10 strayed',
  );
});

test('a note in a folder can show a second time, and both copies follow its title', () => {
  const tree = buildFileTree([folder('f'), folder('other')], [note('a', 'f'), note('b')], true);
  expect(shape(tree)).toBe('f(a) other() a b');
  const ids = [tree[0]?.children[0]?.id, tree[2]?.id];
  expect(ids).toEqual(['note-a', 'note-a-flat']);
  expect(ids.map((id) => canonicalNoteNodeId(id ?? ''))).toEqual(['note-a', 'note-a']);

  const { next, changed } = updateNoteTitleInTree(tree, 'a', 'new');
  expect([shape(next), changed, next[0]?.children[0]?.originalData]).toMatchObject([
    'f(new) other() new b',
    true,
    { title: 'new' },
  ]);
  expect([next[1], next[3]]).toEqual([tree[1], tree[3]]);
  // The very same object, not just an equal one: a folder without the note must not be drawn
  // again.
  expect(next[1]).toBe(tree[1]);
  expect(updateNoteTitleInTree(next, 'a', 'new').next).toBe(next);
});

test('by date, notes come newest first, inside folders and day by day', () => {
  const at = (lecture_date: string, created_at = '') => ({ lecture_date, created_at });
  const folders = [folder('f'), folder('sub', 'f')];
  // Evening was made at 11:00 UTC, written in a form that has to be read as a time, not compared
  // as text. A created_at that can't be read counts as 0, so unknown ends its day.
  const notes = [
    note('old', 'f', at('2024-05-01')),
    note('new', 'f', at('2024-05-02T09:30:00.000Z')),
    note('morning', null, at('2024-05-01', '2024-05-01 08:00:00')),
    note('evening', null, at('2024-05-01T20:00:00Z', '2024-05-01T20:00:00+09:00')),
    note('unknown', null, at('2024-05-01', 'yesterday')),
    note('late', 'f', at('2024-05-01', 'yesterday')),
    note('strayed', 'gone', at('2024-04-30')),
  ];
  const shown = (flatten: boolean) => {
    const { folders: tree, dateGroups } = buildDateSortedData(buildFileTree(folders, notes), t, flatten);
    return [shape(tree), ...dateGroups.map((group) => `${group.label}: ${shape(group.notes)}`)];
  };
  expect(shown(false)).toEqual([
    'f(sub() new late old)',
    '2024. 5. 1: evening morning unknown',
    '2024. 4. 30: strayed',
  ]);
  // Late, old and unknown all count as 0, so the sorting by name before the grouping decides
  // between them.
  expect(shown(true)).toEqual([
    'f(sub() new late old)',
    '2024. 5. 2: new',
    '2024. 5. 1: evening morning late old unknown',
    '2024. 4. 30: strayed',
  ]);
});

test('forests of several accounts keep apart rows with the same ids', () => {
  const rows = [[folder('f')], [note('a', 'f')], false] as const;
  // Null is an account of its own here: only an undefined one leaves the ids without a prefix.
  const [own, anna] = [buildFileTree(...rows, null), buildFileTree(...rows, 'anna')];
  expect(own[0]).toMatchObject({ id: 'account:null:folder-f', accountId: null, parentId: null });
  expect(anna[0]?.children[0]).toMatchObject({
    id: 'account:"anna":note-a',
    parentId: 'account:"anna":folder-f',
    accountId: 'anna',
  });
});

test('a path leads as far as its folders exist', () => {
  const tree = buildFileTree([folder('a'), folder('b', 'a')], [note('n', 'b', { title: null })]);
  expect(findFolderPathIds(tree, 'folder-b')).toEqual(['folder-a', 'folder-b']);
  expect(findFolderPathIds(tree, 'note-n')).toBeNull();
  const follow = (...path: string[]) => {
    const { chain, children } = resolveFolderPath(tree, path);
    return [shape(chain), shape(children)];
  };
  expect(follow()).toEqual(['', 'a(b(-))']);
  // The walk ends at folder-gone; folder-b is not tried, although it lies in the last folder
  // found.
  expect(follow('folder-a', 'folder-gone', 'folder-b')).toEqual(['a(b(-))', 'b(-)']);
  // An empty title means the note is there, undefined that it isn't.
  expect([findNoteTitleInTree(tree, 'n'), findNoteTitleInTree(tree, 'm')]).toEqual(['', undefined]);
});
