/*
 * Checks the two flat lists made from one nested tree: the rows to draw and the folders to choose
 * from. Both tests read the same `forest` and compare short strings, so a wrong order, depth or
 * count fails in one assertion.
 */
import { expect, test } from 'vitest';
import { buildFileTree } from '#renderer/notes/tree-model.ts';
import type { Folder } from '#shared/notes/folder.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { collectFolderOptions } from '../folders/folder-options.ts';
import { listTreeRows } from './tree-rows.ts';

const folder = (id: string, parent_id: string | null = null) =>
  ({ id, name: id, parent_id, color_hue: null }) as Folder;
const note = (id: string, folder_id: string | null = null) =>
  ({ id, title: id, folder_id, created_at: '' }) as LectureNote;

const forest = buildFileTree(
  [folder('A'), folder('B', 'A'), folder('C')],
  [note('in A', 'A'), note('in B', 'B'), note('top')],
);

test('open folders are followed by what is in them, and by the name being typed', () => {
  // Writes a node as level, name and place, so '1 B 1/2' is B one level down, first of two.
  const shown = (expanded: string[], adding: string | null = null) =>
    listTreeRows(forest, new Set(expanded), adding).map((row) =>
      row.kind === 'node'
        ? `${row.level} ${row.node.name} ${row.position}/${row.siblingCount}`
        : `${'level' in row ? row.level : ''} ${row.kind}`,
    );
  expect(shown([])).toEqual(['0 A 1/3', '0 C 2/3', '0 top 3/3']);
  // An open folder inside a closed one doesn't show.
  expect(shown(['folder-B'])).toHaveLength(3);
  // The field comes before the children and isn't counted among them: B stays 1/2, not 2/3.
  expect(shown(['folder-A', 'folder-B'], 'folder-A')).toEqual([
    '0 A 1/3',
    '1 newFolder',
    '1 B 1/2',
    '2 in B 1/1',
    '1 in A 2/2',
    '0 C 2/3',
    '0 top 3/3',
  ]);
});

test('the folders to choose from come in the order of the tree', () => {
  // Closed folders count here too: B is listed although nothing was expanded.
  expect(collectFolderOptions(forest).map(({ id, depth }) => `${depth} ${id}`)).toEqual([
    '0 A',
    '1 B',
    '0 C',
  ]);
  expect(collectFolderOptions([])).toEqual([]);
});
