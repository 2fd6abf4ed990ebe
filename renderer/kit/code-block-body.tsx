/*
 * Draws code that is already split into lines and tokens: a block for each line, and in it a span
 * for each token. Both components are memoized, so a new render with the same `tokenized` object
 * draws nothing again. Line numbers come from a CSS counter and aren't part of the text.
 */
import { type CSSProperties, memo, useMemo } from 'react';
import { cn } from './class-names.ts';

export interface CodeToken {
  content: string;
  color?: string;
  /**
   * Spread after `color`, so a `color` in here wins.
   */
  htmlStyle?: Record<string, string>;
}

export interface TokenizedCode {
  bg?: string;
  fg?: string;
  tokens: CodeToken[][];
}

const CodeLine = memo(function CodeLine({
  tokens,
  showLineNumbers,
}: {
  tokens: CodeToken[];
  showLineNumbers: boolean;
}) {
  let offset = 0;
  return (
    <span
      className={cn(
        'block min-h-[1.5em]',
        showLineNumbers &&
          'before:mr-4 before:inline-block before:w-8 before:select-none before:text-right before:opacity-40 before:content-[counter(line)] before:[counter-increment:line]',
      )}
    >
      {tokens.map((token) => {
        // The key is the token's place in its line: `ab` and `c` get 0 and 3. The extra 1 keeps
        // keys apart even after an empty token.
        const key = offset;
        offset += token.content.length + 1;
        return (
          <span
            key={key}
            className="dark:text-(--shiki-dark)"
            style={{ color: token.color, ...token.htmlStyle } as CSSProperties}
          >
            {token.content}
          </span>
        );
      })}
    </span>
  );
});

/** Code that a highlighter has split into lines of coloured tokens. */
export const CodeBlockBody = memo(function CodeBlockBody({
  tokenized,
  showLineNumbers,
  className,
}: {
  tokenized: TokenizedCode;
  showLineNumbers: boolean;
  className?: string;
}) {
  // Numbered by place: a line's text may repeat, its place doesn't.
  const lines = useMemo(
    () => tokenized.tokens.map((tokens, index) => ({ key: `line-${index}`, tokens })),
    [tokenized.tokens],
  );
  // The dark classes need their `!`, or the inline colours would win over them.
  return (
    <pre
      className={cn(
        'select-text overflow-x-auto p-4 font-mono text-sm dark:bg-(--shiki-dark-bg)! dark:text-(--shiki-dark)!',
        className,
      )}
      style={{ backgroundColor: tokenized.bg, color: tokenized.fg }}
    >
      <code className={cn(showLineNumbers && '[counter-reset:line]')}>
        {lines.map((line) => (
          <CodeLine key={line.key} tokens={line.tokens} showLineNumbers={showLineNumbers} />
        ))}
      </code>
    </pre>
  );
});
