import type { Emphasis } from 'mdast';
import type { Options as ReadOptions } from 'mdast-util-from-markdown';
import { gfmAutolinkLiteralFromMarkdown } from 'mdast-util-gfm-autolink-literal';
import { gfmStrikethroughFromMarkdown, gfmStrikethroughToMarkdown } from 'mdast-util-gfm-strikethrough';
import { gfmTableFromMarkdown, gfmTableToMarkdown } from 'mdast-util-gfm-table';
import { gfmTaskListItemFromMarkdown, gfmTaskListItemToMarkdown } from 'mdast-util-gfm-task-list-item';
import { type InlineMath, mathFromMarkdown, mathToMarkdown } from 'mdast-util-math';
import {
  type Attention,
  defaultHandlers,
  type Handle,
  type Options as WriteOptions,
} from 'mdast-util-to-markdown';
import { cjkFriendlyExtension } from 'micromark-extension-cjk-friendly';
import { gfmStrikethroughCjkFriendly } from 'micromark-extension-cjk-friendly-gfm-strikethrough';
import { gfmAutolinkLiteral } from 'micromark-extension-gfm-autolink-literal';
import { gfmTable } from 'micromark-extension-gfm-table';
import { gfmTaskListItem } from 'micromark-extension-gfm-task-list-item';
import { math } from 'micromark-extension-math';
import type { Construct, Extension, State, TokenizeContext } from 'micromark-util-types';
import { INLINE_HTML_MARK_NODE, stringifyInlineHtmlMark } from './markdown-inline-html.ts';

declare module 'mdast' {
  interface EmphasisData {
    besideLetter?: boolean;
  }
}

const DOLLAR = 36;

/** Dollar math that leaves prices alone: "from $5 to $10" holds no formula. */
export function dollarMath(): Extension {
  const syntax = math();
  const text = syntax.text?.[DOLLAR] as Construct;
  return { ...syntax, text: { [DOLLAR]: { ...text, tokenize } } };

  function tokenize(this: TokenizeContext, ...[effects, ok, nok]: Parameters<Construct['tokenize']>): State {
    const start = this.now();
    const accept: State = (code) => {
      const source = this.sliceSerialize({ start, end: this.now() });
      return isFormula(source, code) ? ok(code) : nok(code);
    };
    return text.tokenize.call(this, effects, accept, nok);
  }
}

/** Between single dollars a formula neither begins nor ends with a blank, and no digit follows it. */
function isFormula(source: string, next: number | null): boolean {
  if (source.startsWith('$$')) return true;
  const digitFollows = next !== null && next >= 48 && next <= 57;
  return /^\$\S(?:[\s\S]*\S)?\$$/.test(source) && !digitFollows;
}

export const MARKDOWN_READ_OPTIONS: ReadOptions = {
  extensions: [
    dollarMath(),
    gfmTable(),
    gfmTaskListItem(),
    gfmAutolinkLiteral(),
    // Without it "**'강조'**는" stays literal: the plain rules want a blank after a mark that ends in punctuation.
    cjkFriendlyExtension(),
    // Only `~~` strikes through: a single tilde stands in ranges such as 1~2.
    gfmStrikethroughCjkFriendly({ singleTilde: false }),
  ],
  mdastExtensions: [
    mathFromMarkdown(),
    gfmTableFromMarkdown(),
    gfmTaskListItemFromMarkdown(),
    gfmAutolinkLiteralFromMarkdown(),
    gfmStrikethroughFromMarkdown(),
  ],
};

const writeMath = mathToMarkdown().handlers?.inlineMath as Handle;

const writeInlineMath: Handle = (node: InlineMath, parent, state, info) => {
  const value = node.value.trim().replace(/(?<!\s)\s*\n\s*/g, ' ');
  const inCell = state.stack.includes('tableCell');
  // A cell ends at the next pipe, also inside a formula.
  const safe = inCell ? value.replaceAll('\\|', '\\Vert ').replaceAll('|', '\\vert ').trimEnd() : value;
  if (safe === '') return '$$ $$';
  const written = writeMath({ ...node, value: safe }, parent, state, info);
  // Single dollars before a digit read as a price.
  return !written.startsWith('$$') && /^\d/.test(info.after) ? `$${written}$` : written;
};
(writeInlineMath as Handle & { peek: () => string }).peek = () => '$';

/** Underscores mark nothing beside a letter: "강조" in "강조는" takes asterisks. */
const writeEmphasis = Object.assign<Handle, { attention: Attention; peek: unknown }>(
  (...parameters) => defaultHandlers.emphasis(...parameters),
  {
    attention: (node: Emphasis) => ({
      construct: 'emphasis',
      markers: node.data?.besideLetter ? ['*', '_'] : ['_', '*'],
      sizes: [1],
    }),
    peek: defaultHandlers.emphasis.peek,
  },
);

// Private-use characters, which no address holds.
const PLACEHOLDERS = { '(': '\uE028', ')': '\uE029' };

/** An escaped parenthesis in an address would be read as the beginning of a formula. */
function withPlainParentheses(write: Handle): Handle {
  const wrapped: Handle = (node: { url: string }, parent, state, info) => {
    if (!/[()]/.test(node.url)) return write(node, parent, state, info);
    const url = node.url.replace(/[()]/g, (bracket) => PLACEHOLDERS[bracket as '(']);
    const written = write({ ...node, url }, parent, state, info);
    return written.replaceAll(PLACEHOLDERS['('], '&#x28;').replaceAll(PLACEHOLDERS[')'], '&#x29;');
  };
  return Object.assign(wrapped, write);
}

/** So would brackets in the text of a link, and in the caption of an image. */
function withPlainBrackets(write: Handle): Handle {
  const wrapped: Handle = (node, parent, state, info) =>
    write(node, parent, state, info).replace(/\\[\s\S]/g, (escaped) =>
      escaped === '\\]' ? '&#x5D;' : escaped,
    );
  return Object.assign(wrapped, write);
}

/**
 * The autolink extension has no writing half here: it would break up every plain address ("https\://…") to keep
 * it from becoming a link.
 */
export const MARKDOWN_WRITE_OPTIONS: WriteOptions = {
  bullet: '-',
  bulletOther: '*',
  emphasis: '_',
  rule: '-',
  fences: true,
  listItemIndent: 'one',
  extensions: [
    mathToMarkdown(),
    gfmTableToMarkdown({ tablePipeAlign: false }),
    gfmTaskListItemToMarkdown(),
    {
      ...gfmStrikethroughToMarkdown(),
      unsafe: [
        { character: '~', after: '~', inConstruct: 'phrasing', notInConstruct: 'autolink' },
        { before: '~', character: '~', inConstruct: 'phrasing', notInConstruct: 'autolink' },
      ],
    },
    {
      handlers: {
        emphasis: writeEmphasis,
        inlineMath: writeInlineMath,
        link: withPlainParentheses(defaultHandlers.link),
        image: withPlainBrackets(withPlainParentheses(defaultHandlers.image)),
        text: withPlainBrackets(defaultHandlers.text),
        [INLINE_HTML_MARK_NODE]: stringifyInlineHtmlMark,
      } as never,
    },
  ],
};
