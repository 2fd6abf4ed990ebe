import { RangeApi, type SlateEditor } from 'platejs';
import type { OverrideEditor } from 'platejs/react';

const NO_RULES = { insertBreak: [], insertData: [], insertText: { all: [], byTrigger: {} }, plugins: {} };

/** Whether the caret, or a part of the selection, is in code. */
export function isInCode(editor: SlateEditor): boolean {
  return editor.selection !== null && editor.api.some({ match: { type: 'code_block' } });
}

/** The next line begins where this one does, as far as the caret has come. */
function breakCodeLine(editor: SlateEditor): void {
  if (!editor.selection) return;
  const [start] = RangeApi.edges(editor.selection);
  const before = editor.api.string(editor.api.range('start', start));
  editor.tf.splitNodes({ always: true });
  const indentation = /^\s+/.exec(before)?.[0];
  if (indentation) editor.tf.insertText(indentation);
}

/** Stars, backticks, dollars and addresses are what they are in code: nothing that is typed there converts. */
export const keepTypedCode: OverrideEditor = ({ editor, tf: { insertText, insertBreak } }) => {
  const literally = (write: () => void) => {
    const { meta } = editor;
    const rules = meta.inputRules;
    if (isInCode(editor)) meta.inputRules = NO_RULES;
    try {
      write();
    } finally {
      meta.inputRules = rules;
    }
  };
  return {
    transforms: {
      insertText: (text, options) => literally(() => insertText(text, options)),
      insertBreak: () => (isInCode(editor) ? breakCodeLine(editor) : insertBreak()),
    },
  };
};
