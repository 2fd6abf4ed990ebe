import type { createLowlight } from 'lowlight';
import { lettersOf, type RichTextElement, type RichTextNode } from '#shared/rich-text/value.ts';

type Highlighter = ReturnType<typeof createLowlight>;

export interface CodeToken {
  start: number;
  end: number;
  className: string;
}

/** Beyond this many characters colours would hold up typing. */
const LONGEST_COLOURED_CODE = 50_000;
/** Beyond these few, the grammars of some languages need seconds, and those of all for a line without end. */
const LONG_CODE = 10_000;
const SLOW_GRAMMARS = new Set(['c', 'cpp', 'arduino']);
const LONGEST_LINE = 1000;
/** The beginning tells which language it is: it is read by the grammars of all. */
const GUESSED_FROM = 2000;

function isSlow(lang: string, code: string): boolean {
  if (code.length <= LONG_CODE) return false;
  return SLOW_GRAMMARS.has(lang) || code.split('\n').some((line) => line.length > LONGEST_LINE);
}

let highlighter: Highlighter | undefined;
let loading: Promise<void> | undefined;

/** The grammars of all languages are large: they come with the first code block that names a language. */
export function loadHighlighter(): Promise<void> {
  loading ??= import('lowlight').then(({ all, createLowlight }) => {
    highlighter = createLowlight(all);
  });
  return loading;
}

export function hasHighlighter(): boolean {
  return highlighter !== undefined;
}

/** By block: an edited block is a new object. */
const tokensByBlock = new WeakMap<RichTextElement, CodeToken[][]>();

/** The coloured pieces of each line; none while the grammars are loading or for an unknown language. */
export function tokenizeCode(block: RichTextElement): CodeToken[][] {
  const { lang } = block;
  if (!highlighter || !lang || lang === 'plaintext') return [];
  const known = tokensByBlock.get(block);
  if (known) return known;
  const tokens = highlight(highlighter, lang, codeText(block));
  tokensByBlock.set(block, tokens);
  return tokens;
}

/** The same for code that stands in no block of a note. */
export function tokenizeText(lang: string, code: string): CodeToken[][] {
  return highlighter ? highlight(highlighter, lang, code) : [];
}

export function codeText(block: { children: readonly RichTextNode[] }): string {
  return block.children.map(lettersOf).join('\n');
}

function guessLanguage(lowlight: Highlighter, code: string): string | undefined {
  return lowlight.highlightAuto(code.slice(0, GUESSED_FROM)).data?.language;
}

function highlight(lowlight: Highlighter, lang: string, code: string): CodeToken[][] {
  if (code.length > LONGEST_COLOURED_CODE || (lang !== 'auto' && !lowlight.registered(lang))) return [];
  const found = lang === 'auto' ? guessLanguage(lowlight, code) : lang;
  if (!found || isSlow(found, code)) return [];
  const tree = lowlight.highlight(found, code);
  const lines: CodeToken[][] = [[]];
  let column = 0;
  const add = (text: string, className: string) => {
    for (const [index, part] of text.split('\n').entries()) {
      if (index > 0) {
        lines.push([]);
        column = 0;
      }
      if (part !== '' && className !== '')
        lines.at(-1)?.push({ start: column, end: column + part.length, className });
      column += part.length;
    }
  };
  const walk = (nodes: typeof tree.children, className: string) => {
    for (const node of nodes) {
      if (node.type === 'text') add(node.value, className);
      if (node.type !== 'element') continue;
      const own = Array.isArray(node.properties.className) ? node.properties.className.join(' ') : '';
      walk(node.children as typeof tree.children, `${className} ${own}`.trim());
    }
  };
  walk(tree.children, '');
  return lines;
}
