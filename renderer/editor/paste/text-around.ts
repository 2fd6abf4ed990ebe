/*
 * Reads the text before and behind the selection in its lines, leaving out what is selected;
 * without a selection both are empty.
 */
import { RangeApi, type SlateEditor } from 'platejs';

/** In the lines where the selection begins and ends. */
export function textAround(editor: SlateEditor): { before: string; after: string } {
  if (!editor.selection) return { before: '', after: '' };
  // A selection made backwards has its anchor last; edges puts both ends in document order.
  const [start, end] = RangeApi.edges(editor.selection);
  const blockEnd = editor.api.end(editor.api.block({ at: end })?.[1] ?? []) ?? end;
  return {
    before: editor.api.string(editor.api.range('start', start)),
    after: editor.api.string({ anchor: end, focus: blockEnd }),
  };
}
