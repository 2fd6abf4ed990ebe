import type { PlateEditor } from 'platejs/react';

/** As if it were typed here, so that "- " begins a list. */
export function writeTyped(editor: PlateEditor, typed: string): void {
  for (const [index, line] of typed.split('\n').entries()) {
    if (index > 0) editor.tf.insertBreak();
    // Typed singly, these two open a field, which would swallow the letters behind them.
    for (const letters of /[/$]/.test(line) ? [line] : line) editor.tf.insertText(letters);
  }
}
