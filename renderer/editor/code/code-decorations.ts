/*
 * Turns the highlighter's tokens into Slate ranges with a class name, and has the editor decorate
 * again when slow code is due for new colours.
 */
import type { Decorate } from 'platejs/react';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { tokenizeCode } from './highlighting.ts';

/** The coloured pieces of a code block, as ranges of its lines. */
export const decorateCode: Decorate = ({ editor, entry: [node, path] }) => {
  if (node.type !== 'code_block') return [];
  const coloured = tokenizeCode(node as unknown as RichTextElement, () => editor.api.redecorate());
  // The index of a token list is that of the line in the block, and offsets count within the
  // line's first text. In a block at [4], a token from 0 to 3 on the second line becomes path [4,
  // 1, 0], offsets 0 to 3.
  return coloured.flatMap((tokens, line) =>
    tokens.map(({ start, end, className }) => ({
      anchor: { path: [...path, line, 0], offset: start },
      focus: { path: [...path, line, 0], offset: end },
      className,
    })),
  );
};
