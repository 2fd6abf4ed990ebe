import { YjsEditor } from '@slate-yjs/core';
import type { Operation } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { flushSync } from 'react-dom';
import type { Editor } from 'slate';
import { onceDrawn } from './once-drawn.ts';

/** Whatever the user does next finds the editor's views as they belong to the text. */
const USER_ACTIONS = ['keydown', 'beforeinput', 'compositionstart', 'pointerdown'] as const;

/**
 * Most letters are put into the page by the browser itself. Drawing their block anew changes nothing that can be seen, and
 * would only keep the letter from the screen: it is done right after the frame that shows the letter. The document has the
 * letter before. Answers what ends this.
 */
export function drawLettersFirst(editor: PlateEditor): () => void {
  const slate = editor as unknown as Editor;
  const { onChange } = slate;
  let drawWaiting: (() => void) | undefined;
  const drawNow = () => drawWaiting?.();

  slate.onChange = (change) => {
    drawNow();
    if (!isInPage(editor)) {
      onChange(change);
      return;
    }
    YjsEditor.flushLocalChanges(editor as never);
    const { operations } = editor;
    const cancel = onceDrawn(drawNow);
    drawWaiting = () => {
      drawWaiting = undefined;
      cancel();
      const later = editor.operations;
      editor.operations = operations;
      flushSync(() => onChange(change));
      editor.operations = later;
    };
  };
  for (const action of USER_ACTIONS) window.addEventListener(action, drawNow, { capture: true });
  return () => {
    slate.onChange = onChange;
    for (const action of USER_ACTIONS) window.removeEventListener(action, drawNow, { capture: true });
  };
}

/** Whether all that has changed is a letter which the page shows already. */
function isInPage(editor: PlateEditor): boolean {
  const [operation, ...others] = editor.operations as Operation[];
  if (operation?.type !== 'insert_text' || others.length > 0) return false;
  const text = editor.api.node(operation.path)?.[0];
  return text !== undefined && editor.api.toDOMNode(text)?.textContent === text.text;
}
