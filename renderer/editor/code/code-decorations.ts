import type { Decorate } from 'platejs/react';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { tokenizeCode } from './highlighting.ts';

/** The coloured pieces of a code block, as ranges of its lines. */
export const decorateCode: Decorate = ({ entry: [node, path] }) => {
  if (node.type !== 'code_block') return [];
  return tokenizeCode(node as unknown as RichTextElement).flatMap((tokens, line) =>
    tokens.map(({ start, end, className }) => ({
      anchor: { path: [...path, line, 0], offset: start },
      focus: { path: [...path, line, 0], offset: end },
      className,
    })),
  );
};
