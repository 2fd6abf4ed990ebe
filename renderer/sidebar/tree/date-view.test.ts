/*
 * Compares the view that remembers with one built from nothing, after a first build, a new title
 * and a new date. All three steps go through the same view, since each depends on what the one
 * before left in its memory.
 */
import { expect, test } from 'vitest';
import { buildDateSortedData, buildFileTree, updateNoteTitleInTree } from '#renderer/notes/tree-model.ts';
import type { Folder } from '#shared/notes/folder.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { createDateView } from './date-view.ts';

const t = (key: string) => key;
const note = (id: string, folder_id: string | null, lecture_date: string) =>
  ({ id, title: id, folder_id, lecture_date, created_at: '2026-01-01 00:00:00' }) as LectureNote;
const forest = buildFileTree(
  [{ id: 'F', name: 'F', parent_id: null } as Folder],
  [note('a', 'F', '2026-01-01'), note('b', null, '2026-01-02'), note('c', null, '2026-01-03')],
  false,
  null,
);

test('whatever changes, the remembered view is what a new one would be', () => {
  const view = createDateView();
  const fresh = (tree: typeof forest) => buildDateSortedData(tree, t, true);
  const first = view(forest, t, true, null);
  expect(first).toEqual(fresh(forest));

  // Also in the second place of a note that shows outside its folder too.
  const retitled = updateNoteTitleInTree(forest, 'a', 'Apples').next;
  const second = view(retitled, t, true, null);
  expect(second).toEqual(fresh(retitled));
  // `toBe` asks for the same object, not an equal one: a day without the retitled note has to be
  // handed on as it was.
  expect(second.dateGroups[0]).toBe(first.dateGroups[0]);

  // A new date can change the order, so this step must build anew: `b` goes from 2 January to 1
  // February.
  const moved = retitled.map((node) =>
    node.type === 'note' && node.originalId === 'b'
      ? { ...node, originalData: { ...node.originalData, lecture_date: '2026-02-01' } }
      : node,
  );
  expect(view(moved, t, true, null)).toEqual(fresh(moved));
});
