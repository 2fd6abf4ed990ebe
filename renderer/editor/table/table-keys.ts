/*
 * Extends Tab in tables: with a collapsed caret in the last cell it adds a row and moves to that
 * row's start, and otherwise the key goes on to the tab it overrides.
 */
import { insertTableRow } from '@platejs/table';
import { type Path, PathApi, type SlateEditor } from 'platejs';
import type { OverrideEditor } from 'platejs/react';

/** Tab leads from cell to cell; out of the last one into a new row. */
export const tabIntoNewRow: OverrideEditor = ({ editor, tf: { tab } }) => ({
  transforms: {
    tab(options) {
      const row = options.reverse ? undefined : rowOfLastCell(editor);
      if (!row) return tab(options);
      insertTableRow(editor);
      // The new row lies right behind the old one: from [2, 1] the caret goes to the start of [2,
      // 2].
      const cell = editor.api.start(PathApi.next(row));
      if (cell) editor.tf.select(cell);
      return true;
    },
  },
});

function rowOfLastCell(editor: SlateEditor): Path | undefined {
  const cell = editor.api.above({ match: { type: ['td', 'th'] } })?.[1];
  const table = editor.api.above({ match: { type: 'table' } })?.[1];
  if (!cell || !table || !editor.api.isCollapsed()) return undefined;
  // The level is taken from the cell's own depth, so that two cell paths are compared.
  const last = editor.api.last(table, { level: cell.length - 1 })?.[1];
  return last && PathApi.equals(last, cell) ? PathApi.parent(cell) : undefined;
}
