import { visit } from 'unist-util-visit';
import { parseMarkdown, Steps } from './markdown-limit.ts';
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
  const steps = new Steps(text);
  for (const section of splitMarkdown(text)) {
    for (const [start, end] of codeIn(section, steps)) {
      runs.push(
        text.slice(position, sectionStart + start),
        text.slice(sectionStart + start, sectionStart + end),
      );
      position = sectionStart + end;
    }
    sectionStart += section.length;
  }
  runs.push(text.slice(position));
  return runs;
}

/** Where code starts and ends. What takes too long to read is left alone like code. */
function codeIn(section: string, steps: Steps): [number, number][] {
  const places: [number, number][] = [];
  try {
    visit(parseMarkdown(section, {}, steps), (node) => {
      if (node.type !== 'code' && node.type !== 'inlineCode') return;
      const { start, end } = node.position ?? {};
      if (start?.offset !== undefined && end?.offset !== undefined) places.push([start.offset, end.offset]);
    });
    return places;
  } catch {
    return [[0, section.length]];
  }
}

export function rewriteOutsideCode(text: string, rewrite: (run: string) => string): string {
  return splitCode(text)
    .map((run, index) => (index % 2 === 0 ? rewrite(run) : run))
    .join('');
}

const BRACKET_MATH = /\\[[(]/;

// A backslash before the delimiter makes it another sign: `\\[4pt]` is a line break with spacing inside a formula.
// One that is never closed takes the rest of the text along, or each of thousands would be looked up to there.
const DISPLAY_BRACKETS = /(?<!\\)\\\[((?:\\[\s\S]|[^\\])*?)(?:\\\]|(\\?$))/g;
const INLINE_BRACKETS = /(?<!\\)\\\(((?:\\[\s\S]|[^\\])*?)(?:\\\)|(\\?$))/g;

function replaceFormulas(text: string, brackets: RegExp, write: (formula: string) => string): string {
  return text.replace(brackets, (found, formula: string, rest?: string) =>
    rest === undefined ? write(formula) : found,
  );
}

/** Turns `\[…\]` and `\(…\)` into dollar math. */
export function preprocessMath(markdown: string): string {
  if (!BRACKET_MATH.test(markdown)) return markdown;
  return rewriteOutsideCode(markdown, (run) => {
    const withDisplay = replaceFormulas(run, DISPLAY_BRACKETS, (formula) => `$$${formula}$$`);
    return replaceFormulas(withDisplay, INLINE_BRACKETS, (formula) => `$${formula}$`);
  });
}

/** The same for the chat's renderer, which wants inline math in double dollars and display math on its own lines. */
export function preprocessChatMath(markdown: string): string {
  if (!BRACKET_MATH.test(markdown) && !markdown.includes('$$')) return markdown;
  return rewriteOutsideCode(markdown, (run) => {
    const withDisplay = replaceFormulas(run, DISPLAY_BRACKETS, (formula) => `\n$$\n${formula.trim()}\n$$\n`);
    return replaceFormulas(withDisplay, INLINE_BRACKETS, (formula) => `$$${formula}$$`).replace(
      /^[ \t]*\$\$([^$\n]+)\$\$[ \t]*$/gm,
      (_, formula: string) => `$$\n${formula.trim()}\n$$`,
    );
  });
}

const DOLLAR_MATH = /\$\$[\s\S]+?\$\$|\$[^\s$](?:[^$\n]*[^\s$])?\$/g;

/** How many formulas stand outside code. */
export function countMathDelimiters(markdown: string): number {
  if (!/[\\$]/.test(markdown)) return 0;
  let count = 0;
  const counted = () => {
    count++;
    return ' ';
  };
  for (const run of splitCode(markdown).filter((_, index) => index % 2 === 0)) {
    const others = replaceFormulas(replaceFormulas(run, DISPLAY_BRACKETS, counted), INLINE_BRACKETS, counted);
    count += others.match(DOLLAR_MATH)?.length ?? 0;
  }
  return count;
}

export function countEquationNodes(value: unknown): number {
  if (!Array.isArray(value)) return 0;
  return (value as RichTextNode[]).reduce((count, node) => {
    if (!isRichTextElement(node)) return count;
    const own = node.type === 'equation' || node.type === 'inline_equation' ? 1 : 0;
    return count + own + countEquationNodes(node.children);
  }, 0);
}
