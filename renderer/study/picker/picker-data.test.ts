/*
 * Checks the picker's data against a small sidebar tree: the folder Cells inside Biology, Art
 * beside it, and three notes. The first test covers the order of notes, paths, rows and notes in
 * nested folders; the second covers the search. Both share the same data and folders, which the
 * tests only read.
 */
import { expect, test } from 'vitest';
import { buildFileTree } from '#renderer/notes/tree-model.ts';
import type { Folder } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import { createPickerSearch, PickerFolders, pickerDataFromTree } from './picker-data.ts';

/**
 * Only the fields that the picker needs are filled in; the cast hides the others.
 */
const folder = (id: string, parent_id: string | null = null) => ({ id, name: id, parent_id }) as Folder;
const note = (id: string, folder_id: string | null, lecture_date: string, created_at = '') =>
  ({ id, title: id, folder_id, lecture_date, created_at }) as ListedNote;

/**
 * Two notes share the lecture date 2026-01-03, so the time of creation has to decide between them.
 */
const data = pickerDataFromTree(
  buildFileTree(
    [folder('Biology'), folder('Cells', 'Biology'), folder('Art')],
    [
      note('Walls', 'Cells', '2026-01-02'),
      note('Leaves', 'Biology', '2026-01-03'),
      note('학교', null, '2026-01-03', '2026-01-04'),
    ],
    true,
  ),
);
const folders = new PickerFolders(data);

test('notes and folders of the sidebar, each once', () => {
  expect(data.notes.map(({ id }) => id)).toEqual(['학교', 'Leaves', 'Walls']);
  expect(folders.notesIn('Biology').map(({ id }) => id)).toEqual(['Leaves', 'Walls']);
  expect(folders.pathOf('Cells')).toBe('Biology / Cells');
  const shown = (open: string[]) => folders.rows(new Set(open)).map((row) => [row.folder.id, row.depth]);
  expect(shown([])).toEqual([
    ['Art', 0],
    ['Biology', 0],
  ]);
  expect(shown(['Biology']).at(-1)).toEqual(['Cells', 1]);
  // Two folders that are each other's parent: the path must end instead of running round for ever.
  const loop = [folder('a', 'b'), folder('b', 'a')].map(({ id, name, parent_id: parentId }) => ({
    ...{ id, name, parentId },
  }));
  expect(new PickerFolders({ folders: loop, notes: [] }).pathOf('a')).toBe('b / a');
});

test('a search finds names while they are typed', () => {
  const search = createPickerSearch(data, folders, ({ title }) => title);
  const find = (query: string) => {
    const found = search.find(query);
    return found && [...found.folders, ...found.notes].map(({ id }) => id);
  };
  expect(find(' ')).toBeUndefined();
  expect(find('WALL')).toEqual(['Walls']);
  expect(find('e')).toEqual(['Cells', 'Leaves']);
  // 하 is 학 before its last consonant has been typed.
  expect(find('하')).toEqual(['학교']);
});
