import type { Root as HtmlRoot } from 'hast';
import type { Root } from 'mdast';
import rehypeKatex from 'rehype-katex';
import type { Processor } from 'unified';
import { SKIP, visit } from 'unist-util-visit';
import { parseMarkdown } from '#shared/rich-text/markdown-limit.ts';
import type { MARKDOWN_READ_OPTIONS } from '#shared/rich-text/markdown-syntax.ts';
import { isTypesettable, LARGEST_SIZE } from './typesettable.ts';

type ReadOptions = Pick<typeof MARKDOWN_READ_OPTIONS, 'extensions' | 'mdastExtensions'>;

/** For a plugin: has the markdown read with these extensions, and refuses what takes too long or nests without end. */
export function readSoundly(processor: Processor, options: () => ReadOptions): void {
  processor.parser = (text): Root => parseMarkdown(text, options());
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
