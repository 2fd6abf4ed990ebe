import type { SlateEditor } from 'platejs';
import type { OverrideEditor } from 'platejs/react';

const NO_RULES = { insertBreak: [], insertData: [], insertText: { all: [], byTrigger: {} }, plugins: {} };

/** Whether the caret, or a part of the selection, is in code. */
export function isInCode(editor: SlateEditor): boolean {
  return editor.selection !== null && editor.api.some({ match: { type: 'code_block' } });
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
      insertBreak: () => literally(insertBreak),
    },
  };
};
