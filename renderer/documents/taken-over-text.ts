import type { PlateEditor } from 'platejs/react';
import { useCallback, useRef } from 'react';
import { setBlocks } from '#shared/rich-text/block-changes.ts';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import type { WrittenText } from './written-text.ts';

/** Lets an open editor take in what others write, for `onEditorReady`: made anew it would lose the keyboard. */
export function useTakenOverText(text: WrittenText): (editor: PlateEditor | null) => void {
  const stop = useRef<() => void>(null);
  return useCallback(
    (editor) => {
      stop.current?.();
      stop.current =
        editor &&
        text.follow({
          isComposing: () => editor.api.isComposing(),
          takeOver: (value) => takeOver(editor, normalizeRichTextValue(value)),
        });
    },
    [text],
  );
}

function takeOver(editor: PlateEditor, value: ReturnType<typeof normalizeRichTextValue>): void {
  editor.tf.withoutSaving(() => setBlocks(editor as never, value));
  // Its steps fit the text as it was.
  editor.history = { undos: [], redos: [] };
}
