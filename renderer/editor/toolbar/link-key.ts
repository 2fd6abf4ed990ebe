import { RangeApi, type SlateEditor } from 'platejs';
import type { KeyboardEvent } from 'react';
import { latinKey } from '#renderer/foundation/keyboard/latin-key.ts';
import { openSearch } from '#renderer/foundation/navigation/open-search.ts';

/**
 * The key that searches in the whole window is also that of links: in a text it makes one of the selected words and
 * changes the one at the caret. Without either it searches here too.
 */
export function searchByLinkKey(editor: SlateEditor, readOnly: boolean, event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, shiftKey, altKey } = event;
  if (latinKey(event) !== 'k' || !(ctrlKey || metaKey) || shiftKey || altKey) return false;
  const { selection } = editor;
  const isForLink =
    selection && (RangeApi.isExpanded(selection) || editor.api.some({ match: { type: 'a' } }));
  if (isForLink && !readOnly) return false;
  event.preventDefault();
  event.stopPropagation();
  openSearch();
  return true;
}
