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

/** Colours that took longer to find are looked for again only after a pause in writing. */
const SLOW_MS = 50;
const PAUSE_MS = 500;

interface SlowCode {
  lang: string;
  code: string;
  tokens: CodeToken[][];
  timer?: ReturnType<typeof setTimeout>;
}
let lastSlow: SlowCode | undefined;

/**
 * For code that is being written: where that takes long, only what hasn't changed keeps its colours, and `onPause` is
 * told when it's time to ask again.
 */
export function tokenizeWritten(lang: string, code: string, onPause: () => void): CodeToken[][] {
  const slow = lastSlow;
  const kept = slow?.lang === lang ? keptTokens(slow, code) : undefined;
  if (slow && kept) {
    clearTimeout(slow.timer);
    slow.timer = setTimeout(() => {
      if (lastSlow === slow) lastSlow = undefined;
      onPause();
    }, PAUSE_MS);
    return kept;
  }
  const start = performance.now();
  const tokens = tokenizeText(lang, code);
  if (performance.now() - start > SLOW_MS) lastSlow = { lang, code, tokens };
  return tokens;
}

/** Nothing for other code than before. */
function keptTokens({ code: before, tokens }: SlowCode, code: string): CodeToken[][] | undefined {
  const most = Math.min(before.length, code.length);
  // The end first: the lines below a new one keep theirs, also where they begin alike.
  let end = 0;
  while (end < most && before[before.length - 1 - end] === code[code.length - 1 - end]) end++;
  let start = 0;
  while (start < most - end && before[start] === code[start]) start++;
  if ((start + end) * 2 < Math.max(before.length, code.length)) return undefined;
  const linesBefore = code.slice(0, start).split('\n');
  const line = linesBefore.length - 1;
  const column = linesBefore[line]?.length ?? 0;
  const linesAfter = code.slice(code.length - end).split('\n').length - 1;
  const changed = code.split('\n').length - line - linesAfter;
  return [
    ...tokens.slice(0, line),
    (tokens[line] ?? []).filter((token) => token.end <= column),
    ...Array.from({ length: changed - 1 }, () => []),
    ...tokens.slice(tokens.length - linesAfter),
  ];
}

/**
 * The coloured pieces of each line; none while the grammars are loading or for an unknown language. Whoever draws it while it
 * is written names `onPause`, as for `tokenizeWritten`.
 */
export function tokenizeCode(block: RichTextElement, onPause?: () => void): CodeToken[][] {
  const { lang } = block;
  if (!highlighter || !lang || lang === 'plaintext') return [];
  const known = tokensByBlock.get(block);
  if (known) return known;
  const onBlockPause =
    onPause &&
    (() => {
      tokensByBlock.delete(block);
      onPause();
    });
  const tokens = onBlockPause
    ? tokenizeWritten(lang, codeText(block), onBlockPause)
    : tokenizeText(lang, codeText(block));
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
