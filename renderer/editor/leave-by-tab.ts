import type { FocusEvent, KeyboardEvent } from 'react';
import { lastInputWasTab } from '#renderer/kit/last-input.ts';

/**
 * Tab indents in a note, which would hold everybody without a mouse in it, and change a text that they only pass. So
 * it leads on to the next control for those who came with it, and after Escape, until they press anything else.
 */
export function leaveByTab() {
  let leaves = false;
  return {
    onFocusCapture({ currentTarget, relatedTarget }: FocusEvent) {
      if (relatedTarget && !currentTarget.contains(relatedTarget)) leaves = lastInputWasTab();
    },
    onKeyDownCapture(event: KeyboardEvent) {
      if (event.key === 'Escape') leaves = true;
      // The browser moves the focus by itself once the editor doesn't hear of the key.
      else if (event.key === 'Tab' && leaves) event.stopPropagation();
      else if (event.key !== 'Shift') leaves = false;
    },
    onPointerDownCapture() {
      leaves = false;
    },
  };
}
