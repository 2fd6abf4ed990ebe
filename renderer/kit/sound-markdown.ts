import type { Root as HtmlRoot } from 'hast';
import type { Root } from 'mdast';
import rehypeKatex from 'rehype-katex';
import type { Processor } from 'unified';
import { SKIP, visit } from 'unist-util-visit';
import { parseMarkdown } from '#shared/rich-text/markdown-limit.ts';
import type { MARKDOWN_READ_OPTIONS } from '#shared/rich-text/markdown-syntax.ts';
import { isTypesettable, LARGEST_SIZE } from './typesettable.ts';

type ReadOptions = Pick<typeof MARKDOWN_READ_OPTIONS, 'extensions' | 'mdastExtensions'>;

/** Each becomes an element or more, and the window has to draw all of them at once. */
const MOST_LINES = 5_000;
const MOST_PICTURES = 500;
const PICTURE = /!\[|<img/gi;
/** Letters between backticks in one line begin no block. */
const FENCE = /^ {0,3}(`{3,}(?!.*`)|~{3,})/;
/** The line between a table's heading and its first row. */
const BELOW_HEADING = /^[ \t>|:-]+$/;
const MOST_COLUMNS = 500;
/** Each row is drawn as wide as the heading: a wide one over thousands of short rows would fill the memory. */
const MOST_CELLS = 100_000;

/** The lines of code don't count: a block of code is one element. */
export function isTooMuchToDraw(markdown: string): boolean {
  if ((markdown.match(PICTURE)?.length ?? 0) > MOST_PICTURES) return true;
  let count = 0;
  let widest = 0;
  let fence = '';
  for (const line of markdown.split('\n')) {
    const mark = FENCE.exec(line)?.[1] ?? '';
    if (fence !== '') {
      if (mark.startsWith(fence)) fence = '';
      continue;
    }
    fence = mark;
    if (line.trim() !== '') count++;
    if (BELOW_HEADING.test(line)) widest = Math.max(widest, line.split('|').length);
  }
  return count > MOST_LINES || widest > MOST_COLUMNS || count * widest > MOST_CELLS;
}

/** For a plugin: has the markdown read with these extensions, and refuses what takes too long or nests without end. */
export function readSoundly(processor: Processor, options: () => ReadOptions): void {
  processor.parser = (text): Root => {
    if (isTooMuchToDraw(text)) throw new Error('The markdown is too much to be drawn');
    return parseMarkdown(text, options());
  };
}

const MATH_CLASSES = new Set<unknown>(['language-math', 'math-inline', 'math-display']);

/** Typesets formulas, and leaves those that would hold the window up as they are written. */
export function typesetFormulas(): (tree: HtmlRoot) => void {
  const typeset = rehypeKatex({ maxSize: LARGEST_SIZE, strict: 'ignore' });
  return (tree) => {
    visit(tree, 'element', ({ properties, children }) => {
      const { className } = properties;
      if (!Array.isArray(className) || !className.some((name) => MATH_CLASSES.has(name))) return;
      const formula = children.map((child) => (child.type === 'text' ? child.value : '')).join('');
      if (!isTypesettable(formula))
        properties.className = className.filter((name) => !MATH_CLASSES.has(name));
      return SKIP;
    });
    typeset(tree, MESSAGES as never);
  };
}

/** A formula that can't be read says so in its place. */
const MESSAGES = { message: () => {} };
