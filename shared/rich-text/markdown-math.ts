import { fromMarkdown } from 'mdast-util-from-markdown';
import { visit } from 'unist-util-visit';
import { splitMarkdown } from './markdown-sections.ts';
import { isRichTextElement, type RichTextNode } from './value.ts';

/** Code is possible only where one of these stands, so other text is never parsed. */
const MAY_HOLD_CODE = /[`~\t]| {4}/;

/** Cuts the text into runs, alternately outside and inside code; joined they give it back. */
export function splitCode(text: string): string[] {
  if (!MAY_HOLD_CODE.test(text)) return [text];
  const runs: string[] = [];
  let position = 0;
  let sectionStart = 0;
  for (const section of splitMarkdown(text)) {
    visit(fromMarkdown(section), (node) => {
      if (node.type !== 'code' && node.type !== 'inlineCode') return;
      const start = node.position?.start.offset;
      const end = node.position?.end.offset;
      if (start === undefined || end === undefined) return;
      runs.push(
        text.slice(position, sectionStart + start),
        text.slice(sectionStart + start, sectionStart + end),
      );
      position = sectionStart + end;
    });
    sectionStart += section.length;
  }
  runs.push(text.slice(position));
  return runs;
}

export function rewriteOutsideCode(text: string, rewrite: (run: string) => string): string {
  return splitCode(text)
    .map((run, index) => (index % 2 === 0 ? rewrite(run) : run))
    .join('');
}

const BRACKET_MATH = /\\[[(]/;

// A backslash before the delimiter makes it another sign: `\\[4pt]` is a line break with spacing inside a formula.
const DISPLAY_BRACKETS = /(?<!\\)\\\[((?:\\[\s\S]|[^\\])*?)\\\]/g;
const INLINE_BRACKETS = /(?<!\\)\\\(((?:\\[\s\S]|[^\\])*?)\\\)/g;

/** Turns `\[…\]` and `\(…\)` into dollar math. */
export function preprocessMath(markdown: string): string {
  if (!BRACKET_MATH.test(markdown)) return markdown;
  return rewriteOutsideCode(markdown, (run) =>
    run
      .replace(DISPLAY_BRACKETS, (_, formula: string) => `$$${formula}$$`)
      .replace(INLINE_BRACKETS, (_, formula: string) => `$${formula}$`),
  );
}

/** The same for the chat's renderer, which wants inline math in double dollars and display math on its own lines. */
export function preprocessChatMath(markdown: string): string {
  if (!BRACKET_MATH.test(markdown) && !markdown.includes('$$')) return markdown;
  return rewriteOutsideCode(markdown, (run) =>
    run
      .replace(DISPLAY_BRACKETS, (_, formula: string) => `\n$$\n${formula.trim()}\n$$\n`)
      .replace(INLINE_BRACKETS, (_, formula: string) => `$$${formula}$$`)
      .replace(/^[ \t]*\$\$([^$\n]+)\$\$[ \t]*$/gm, (_, formula: string) => `$$\n${formula.trim()}\n$$`),
  );
}

const DOLLAR_MATH = /\$\$[\s\S]+?\$\$|\$[^\s$](?:[^$\n]*[^\s$])?\$/;
const MATH_SPAN = new RegExp(
  [DISPLAY_BRACKETS, INLINE_BRACKETS, DOLLAR_MATH].map(({ source }) => source).join('|'),
  'g',
);

/** How many formulas stand outside code. */
export function countMathDelimiters(markdown: string): number {
  if (!/[\\$]/.test(markdown)) return 0;
  return splitCode(markdown)
    .filter((_, index) => index % 2 === 0)
    .reduce((count, run) => count + (run.match(MATH_SPAN)?.length ?? 0), 0);
}

export function countEquationNodes(value: unknown): number {
  if (!Array.isArray(value)) return 0;
  return (value as RichTextNode[]).reduce((count, node) => {
    if (!isRichTextElement(node)) return count;
    const own = node.type === 'equation' || node.type === 'inline_equation' ? 1 : 0;
    return count + own + countEquationNodes(node.children);
  }, 0);
}
