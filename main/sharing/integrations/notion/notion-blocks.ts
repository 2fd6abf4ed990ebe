/*
 * Turns the rich text of a note into Notion blocks, within the limits on nesting and list length.
 * `nodesToBlocks` has `unfold` flatten the tree into lines with an indent, turns each line into
 * blocks, and nests these again with a stack of open containers. Inline text comes from the
 * helpers of `notion-text.ts` as a list of pieces, which `textBlocks` spreads over as many blocks
 * as it takes. Lines without text give no blocks, so an empty result means that there is nothing
 * to show.
 */
import { languageLabel, listedLanguage } from '#shared/rich-text/code-languages.ts';
import { toGrid } from '#shared/rich-text/markdown-table-spans.ts';
import { storedContentToRichText } from '#shared/rich-text/stored.ts';
import {
  isBlockElement,
  isRichTextElement,
  isRichTextLeaf,
  type RichTextElement,
  type RichTextNode,
} from '#shared/rich-text/value.ts';
import {
  capRichText,
  captionOf,
  contentOf,
  formula,
  inlineRichText,
  linesOf,
  MEDIA_TYPES,
  mediaText,
  NOTION_ARRAY_LIMIT,
  type NotionText,
  notionRichText,
  trimRichTextEnd,
  webLink,
} from './notion-text.ts';

/** The text of a note as blocks of a Notion page. */

interface BlockBody {
  rich_text?: NotionText[];
  /**
   * Missing until a first child goes in, so readers have to treat a missing list as an empty one.
   */
  children?: NotionBlock[];
  [field: string]: unknown;
}

/** Its body stands in the field that is named after its type. */
export interface NotionBlock {
  object: 'block';
  type: string;
  [type: string]: unknown;
}

/** Notion takes this many levels below a block. */
const NOTION_MAX_DEPTH = 2;

/** What takes others into it. Headings only do when they fold. */
const CONTAINER_TYPES = new Set([
  'paragraph',
  'bulleted_list_item',
  'numbered_list_item',
  'to_do',
  'toggle',
  'quote',
  'callout',
]);

/**
 * Looked up before the list style, so a heading that also has a list style stays a heading. Levels
 * 4 to 6 share one type.
 */
const TEXT_TYPES: Readonly<Record<string, string>> = {
  h1: 'heading_1',
  h2: 'heading_2',
  h3: 'heading_3',
  h4: 'heading_4',
  h5: 'heading_4',
  h6: 'heading_4',
  blockquote: 'quote',
  toggle: 'toggle',
  callout: 'callout',
  li: 'bulleted_list_item',
};

const BULLET_LIST_STYLES = new Set(['disc', 'circle', 'square']);

/** Pictures that Notion shows; at all other addresses it would show a broken one. */
const NOTION_IMAGE_URL = /^https?:\/\/[^?#]+\.(?:png|jpe?g|gif|webp|svg|bmp|tiff?|heic|ico)(?:[?#].*)?$/i;

const DEFAULT_CALLOUT_ICON = '💡';

/**
 * `block('divider')` gives `{ object: 'block', type: 'divider', divider: {} }`. The body is there
 * even when it is empty, and `bodyOf` relies on finding it under the name of the type.
 */
export const block = (type: string, body: BlockBody = {}): NotionBlock => ({
  object: 'block',
  type,
  [type]: body,
});

const bodyOf = (one: NotionBlock) => one[one.type] as BlockBody;

/** As many blocks as the texts need; none for an empty line. */
export function textBlocks(type: string, texts: readonly NotionText[], extra: object = {}): NotionBlock[] {
  const blocks: NotionBlock[] = [];
  // Each piece repeats the `extra` fields, so a to-do that has to be split keeps its check mark on
  // all of its blocks.
  for (let start = 0; start < texts.length; start += NOTION_ARRAY_LIMIT) {
    blocks.push(block(type, { rich_text: texts.slice(start, start + NOTION_ARRAY_LIMIT), ...extra }));
  }
  return blocks;
}

export const paragraph = (text: string) => textBlocks('paragraph', notionRichText(text));

export const storedTextToBlocks = (text: string) => nodesToBlocks(storedContentToRichText(text));

/**
 * A container that can still take blocks. `indent` is where its line stood in the note, `depth` is
 * how far below the top it really landed; the two part when a block had to be placed further out.
 * Lines are matched by `indent`, the limit is checked by `depth`.
 */
interface OpenBlock {
  readonly block: NotionBlock;
  readonly depth: number;
  readonly indent: number;
}

/** Blocks that are indented go into those before them, as deep as Notion lets them, and always in their order. */
export function nodesToBlocks(nodes: readonly RichTextNode[]): NotionBlock[] {
  const top: NotionBlock[] = [];
  // Outermost container first. Indents grow strictly towards the end, because a line first closes
  // whatever is indented as far as itself or further.
  const open: OpenBlock[] = [];
  for (const { node, indent } of nodes.flatMap((one) => unfold(one))) {
    while ((open.at(-1)?.indent ?? -1) >= indent) open.pop();
    let last: OpenBlock | undefined;
    for (const one of nodeToBlocks(node)) {
      // The innermost container with room wins. Of bullets at indents 0, 1, 2 and 3, the first
      // three land at depths 0, 1 and 2; the fourth would reach 3, over the limit of 2, so it
      // joins the third inside the bullet at depth 1. If nothing fits, the index is -1, which
      // closes all containers and puts the block at the top.
      const place = open.findLastIndex((parent) => fits(one, parent));
      // What follows mustn't get into a block that stands before this one.
      open.length = place + 1;
      const parent = open.at(-1);
      if (parent) {
        const body = bodyOf(parent.block);
        body.children ??= [];
        body.children.push(one);
      } else top.push(one);
      last = { block: one, depth: parent ? parent.depth + 1 : 0, indent };
    }
    // Only the last block of a line can take what is indented below it; an earlier one would break
    // the order. After a heading or divider, indented lines go to the next container further out.
    if (last && CONTAINER_TYPES.has(last.block.type)) open.push(last);
  }
  return top;
}

function fits(one: NotionBlock, { block: parent, depth }: OpenBlock): boolean {
  const siblings = bodyOf(parent).children?.length ?? 0;
  // The block's own children count too: a table with its rows has height 1, so it fits into a
  // container at depth 0 (0 + 1 + 1 = 2) but not into one at depth 1.
  return depth + 1 + heightOf(one) <= NOTION_MAX_DEPTH && siblings < NOTION_ARRAY_LIMIT;
}

/**
 * The leading 0 is the height of a block without children, for which `Math.max` would otherwise
 * give -Infinity.
 */
const heightOf = (one: NotionBlock): number =>
  Math.max(0, ...(bodyOf(one).children ?? []).map((child) => heightOf(child) + 1));

interface Line {
  readonly node: RichTextNode;
  readonly indent: number;
}

/**
 * Columns follow each other. A callout, toggle or quote that holds blocks keeps the text of the first; the others stand
 * below it as if they were indented.
 */
function unfold(node: RichTextNode, outer = 0): Line[] {
  // Indents add up on the way down: a child with indent 1 in a column with indent 2 stands at 3. A
  // value that isn't a number counts as 0.
  const indent = outer + (isRichTextElement(node) ? Number(node.indent) || 0 : 0);
  if (isRichTextLeaf(node)) return [{ node, indent }];
  const { type, children } = node;
  if (type === 'column_group' || type === 'column') return children.flatMap((child) => unfold(child, indent));
  const holdsBlocks = ['callout', 'toggle', 'blockquote'].includes(type) && children.some(isBlockElement);
  if (!holdsBlocks) return [{ node, indent }];
  const [first, ...others] = children as [RichTextNode, ...RichTextNode[]];
  // A plain paragraph or bare text can become the container's own text. A list item, heading or
  // other block goes below with the rest, so that it keeps its type. A callout at indent 0 with
  // the paragraphs A and B gives the callout A at 0 and B at 1, which `nodesToBlocks` then puts
  // into it.
  const isLine = isRichTextLeaf(first) || (first.type === 'p' && !first.listStyleType);
  const below = isLine ? others : children;
  return [
    { node: { ...node, children: isLine ? [first] : [] }, indent },
    ...below.flatMap((child) => unfold(child, indent + 1)),
  ];
}

function nodeToBlocks(node: RichTextNode): NotionBlock[] {
  if (isRichTextLeaf(node)) return paragraph(String(node.text ?? '').trim());
  if (MEDIA_TYPES.has(node.type)) return mediaToBlocks(node);
  switch (node.type) {
    case 'table':
      return tableToBlocks(node);
    case 'hr':
      return [block('divider')];
    case 'toc':
      return [block('table_of_contents')];
    case 'equation': {
      // Only a first piece that really is an equation gets a block of its own; whatever else
      // `formula` returns is shown as a paragraph.
      const texts = formula(node.texExpression);
      const [text] = texts;
      return text?.type === 'equation' ? [block('equation', text.equation)] : textBlocks('paragraph', texts);
    }
    case 'code_block':
    case 'codeBlock': {
      const code = linesOf(node);
      // Blank code is dropped, but other code isn't trimmed here, since its leading spaces carry
      // meaning.
      if (code.trim() === '') return [];
      return textBlocks('code', notionRichText(code), { language: codeLanguage(node.lang ?? node.language) });
    }
    default:
      return lineToBlocks(node);
  }
}

function lineToBlocks(node: RichTextElement): NotionBlock[] {
  const { type, listStyleType: style, checked, icon } = node;
  const texts = trimRichTextEnd(inlineRichText(node.children));
  if (type === 'callout') {
    const emoji = (typeof icon === 'string' && icon.trim()) || DEFAULT_CALLOUT_ICON;
    return textBlocks('callout', texts, { icon: { type: 'emoji', emoji } });
  }
  const own = TEXT_TYPES[type];
  if (own) return textBlocks(own, texts);
  if (style === 'todo') return textBlocks('to_do', texts, { checked: checked === true });
  if (style)
    return textBlocks(BULLET_LIST_STYLES.has(style) ? 'bulleted_list_item' : 'numbered_list_item', texts);
  return textBlocks('paragraph', texts);
}

/** The editor names languages as Notion does, but for two. */
function codeLanguage(name: unknown): string {
  const label = languageLabel(typeof name === 'string' ? listedLanguage(name) : undefined).toLowerCase();
  if (label === 'auto') return 'plain text';
  return label === 'protocol buffers' ? 'protobuf' : label;
}

function mediaToBlocks(element: RichTextElement): NotionBlock[] {
  const url = webLink(element.url);
  // A picture at an address that Notion wouldn't show falls through to the text at the end, as
  // does media without a usable link.
  if (url && element.type === 'img' && NOTION_IMAGE_URL.test(url)) {
    return [
      block('image', { type: 'external', external: { url }, caption: capRichText(captionOf(element)) }),
    ];
  }
  if (url && element.type === 'media_embed') return [block('bookmark', { url })];
  return textBlocks('paragraph', mediaText(element));
}

/** What spans several cells stands in the first of them. */
function tableToBlocks(table: RichTextElement): NotionBlock[] {
  const grid = toGrid(table.children);
  // Cells covered by a span are holes in the grid; as empty cells they keep the columns in line.
  const rows = grid.map((row) => row.map((cell) => (cell ? cellRichText(cell) : [])));
  if (rows.every((row) => row.every((cell) => cell.length === 0))) return [];
  const width = Math.max(...rows.map((row) => row.length));
  // A table can be cut between rows but not between columns, so one that is too wide becomes a
  // paragraph per row.
  if (width > NOTION_ARRAY_LIMIT)
    return rows.flatMap((row) => paragraph(row.map((cell) => cell.map(contentOf).join('')).join(' | ')));
  // Holes don't speak against a header. The length is checked because `every` is true for an empty
  // row.
  const hasHeader =
    (grid[0]?.length ?? 0) > 0 && grid[0]?.every((cell) => !cell || cell.type === 'th') === true;
  const blocks: NotionBlock[] = [];
  // A long table becomes several of the same width, and only the first is marked as having a
  // header.
  for (let start = 0; start < rows.length; start += NOTION_ARRAY_LIMIT) {
    const children = rows.slice(start, start + NOTION_ARRAY_LIMIT).map((row) => {
      // Each row needs as many cells as `table_width` says, so a row of 3 in a table of width 4
      // gets one empty cell.
      const missing = Array.from({ length: width - row.length }, () => []);
      return block('table_row', { cells: [...row, ...missing] });
    });
    blocks.push(
      block('table', {
        table_width: width,
        has_column_header: start === 0 && hasHeader,
        has_row_header: false,
        children,
      }),
    );
  }
  return blocks;
}

const cellRichText = (cell: RichTextElement) => capRichText(trimRichTextEnd(inlineRichText(cell.children)));
