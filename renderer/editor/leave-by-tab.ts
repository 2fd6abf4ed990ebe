import type { SlateEditor } from 'platejs';
import type { KeyboardEvent } from 'react';

/**
 * Tab indents in a note, which would hold everybody without a mouse in it: after Escape it leads on to the next
 * control, as in other editors, until the caret moves or something is written.
 */
export function leaveByTab(editor: SlateEditor): (event: KeyboardEvent) => void {
  let caretAtEscape: SlateEditor['selection'] = null;
  return (event) => {
    if (event.key === 'Escape') caretAtEscape = editor.selection;
    // The browser moves the focus by itself once the editor doesn't hear of the key.
    else if (event.key === 'Tab' && caretAtEscape && caretAtEscape === editor.selection)
      event.stopPropagation();
  };
}
