import { LinkPlugin, triggerFloatingLink } from '@platejs/link/react';
import { RangeApi } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import type { KeyboardEvent } from 'react';
import { latinKey } from '#renderer/foundation/keyboard/latin-key.ts';
import { openSearch } from '#renderer/foundation/navigation/open-search.ts';

/**
 * The key that searches in the whole window is also that of links: in a text it makes one of the selected words and
 * changes the one at the caret. Without either it searches here too.
 */
export function searchByLinkKey(editor: PlateEditor, readOnly: boolean, event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, shiftKey, altKey } = event;
  if (latinKey(event) !== 'k' || !(ctrlKey || metaKey) || shiftKey || altKey) return false;
  const { selection } = editor;
  const isForLink =
    selection && (RangeApi.isExpanded(selection) || editor.api.some({ match: { type: 'a' } }));
  if (isForLink && !readOnly) {
    // The editor's own key does nothing yet in a text that has just got the keyboard back, and the window would search.
    triggerFloatingLink(editor, { focused: true });
    if (!editor.getOption(LinkPlugin, 'mode')) return false;
  } else {
    openSearch();
  }
  event.preventDefault();
  event.stopPropagation();
  return true;
}
