import { YjsEditor } from '@slate-yjs/core';
import type { PlateEditor } from 'platejs/react';
import { flushSync } from 'react-dom';
import type { Editor, Operation } from 'slate';
import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import { onceDrawn } from './once-drawn.ts';

/**
 * Whatever the user does finds the page as it belongs to the text, others' last changes included. Else the browser could
 * put a letter into another line than the document has it in, and there it would stay.
 */
const USER_ACTIONS = ['keydown', 'beforeinput', 'compositionstart', 'pointerdown'] as const;

/**
 * Most letters are put into the page by the browser itself. Drawing their block anew changes nothing that can be seen, and
 * would only keep the letter from the screen: it is done right after the frame that shows the letter, together with what
 * others write meanwhile. The document has the letter before. Answers what ends this.
 */
export function drawLettersFirst(editor: PlateEditor): () => void {
  const slate = editor as unknown as Editor & YjsEditor;
  const { onChange } = slate;
  let waiting: Operation[] = [];
  let cancel = () => {};
  const drawNow = () => {
    if (waiting.length === 0 && !IS_NODE_MAP_DIRTY.get(slate)) return;
    cancel();
    const later = slate.operations;
    slate.operations = waiting;
    waiting = [];
    flushSync(() => onChange());
    slate.operations = later;
  };

  slate.onChange = (change) => {
    // A window that isn't seen draws no frames.
    if (document.hidden) drawNow();
    const isWaiting = waiting.length > 0;
    if (!isWaiting && !isInPage(editor)) {
      onChange(change);
      return;
    }
    YjsEditor.flushLocalChanges(editor as never);
    waiting.push(...slate.operations);
    if (!isWaiting) cancel = onceDrawn(drawNow);
  };
  for (const action of USER_ACTIONS) window.addEventListener(action, drawNow, { capture: true });
  return () => {
    Object.assign(slate, { onChange });
    for (const action of USER_ACTIONS) window.removeEventListener(action, drawNow, { capture: true });
  };
}

/** Whether all that has changed is a letter which the page shows already. */
function isInPage(editor: PlateEditor): boolean {
  const [operation, ...others] = editor.operations;
  if (operation?.type !== 'insert_text' || others.length > 0 || document.hidden) return false;
  const text = editor.api.node(operation.path)?.[0];
  return text !== undefined && editor.api.toDOMNode(text)?.textContent === text.text;
}
