/*
 * Turns a rich text value into markdown in two stages: it builds an mdast tree, then has the
 * library serialize it. Blocks are written recursively, with runs of list items nested by their
 * level and tables laid out on a grid. Inline content alternates between elements and runs of
 * leaves, and each run is nested mark by mark until only text, code and breaks are left. The
 * stages have a fixed order: addresses are linked in the finished tree, and character references
 * are undone in the finished string. Nodes are built anew, so the value passed in stays unchanged.
 */
import type { List, ListItem, Paragraph, PhrasingContent, Root, RootContent, Table } from 'mdast';
import { toMarkdown } from 'mdast-util-to-markdown';
import { writeBlockComments } from './markdown-block-comments.ts';
import { writeChipLink } from './markdown-chips.ts';
import { INLINE_HTML_MARK_NODE, WAVY_UNDERLINE_OPEN_TAG } from './markdown-inline-html.ts';
import { rewriteOutsideCode } from './markdown-math.ts';
import { EMPTY_TEXT } from './markdown-read.ts';
import { MARKDOWN_WRITE_OPTIONS } from './markdown-syntax.ts';
import { toGrid, writeCellSpan } from './markdown-table-spans.ts';
import { linkAddresses } from './markdown-text-links.ts';
import { toRaisedText } from './raised-text.ts';
import {
  isBlockElement,
  isRichTextElement,
  isRichTextLeaf,
  lettersOf,
  type RichTextElement,
  type RichTextLeaf,
  type RichTextNode,
  type RichTextValue,
  WAVY_UNDERLINE_KEY,
} from './value.ts';

export function writeMarkdown(value: RichTextValue): string {
  const tree: Root = { type: 'root', children: writeBlocks(value) };
  linkAddresses(tree);
  return withPlainCjk(toMarkdown(tree, MARKDOWN_WRITE_OPTIONS));
}

// Beside an underscore the reader needs it too.
const CJK_REFERENCE = /(?<![\\_])&#x([0-9A-F]+);(?!_)/g;
/**
 * Has no `g` flag, so `test` starts afresh for each letter.
 */
const CJK_LETTER = /[\p{Script=Hangul}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;

/**
 * The writer follows the plain rules, by which no letter may follow `**'강조'**`, and writes such a letter as a
 * character reference. Our reader takes the letter itself.
 */
function withPlainCjk(markdown: string): string {
  // `search` ignores the `lastIndex` of a global pattern, whereas `test` would move it and could
  // miss a match on a later call.
  if (markdown.search(CJK_REFERENCE) < 0) return markdown;
  return rewriteOutsideCode(markdown, (run) =>
    run.replace(CJK_REFERENCE, (reference, code: string) => {
      // `&#xB294;` gives "는" and is replaced; `&#x20;` gives a blank, which is no CJK letter, so
      // the reference stays and keeps its meaning.
      const letter = String.fromCodePoint(Number.parseInt(code, 16));
      return CJK_LETTER.test(letter) ? letter : reference;
    }),
  );
}

/**
 * Neighbouring list items are handed over as one run, because their nesting and numbering depend
 * on the items before them. Any other block ends the run, so the items after it start a new list.
 */
function writeBlocks(blocks: readonly RichTextNode[]): RootContent[] {
  const output: RootContent[] = [];
  let index = 0;
  while (index < blocks.length) {
    const start = index;
    while (isListItem(blocks[index])) index++;
    if (index > start) {
      output.push(...writeLists(blocks.slice(start, index) as RichTextElement[]));
      continue;
    }
    output.push(...writeBlock(blocks[index] as RichTextNode));
    index++;
  }
  return output;
}

function isListItem(node: RichTextNode | undefined): boolean {
  return node !== undefined && isRichTextElement(node) && Boolean(node.listStyleType);
}

function writeBlock(node: RichTextNode): RootContent[] {
  // A leaf that stands among blocks becomes a paragraph of its own.
  if (isRichTextLeaf(node)) return [writeParagraph([node])];
  const { type, children } = node;
  if (/^h[1-6]$/.test(type)) {
    return [{ type: 'heading', depth: Number(type[1]) as 1, children: writeInline(children) }];
  }
  switch (type) {
    case 'blockquote':
      return [{ type: 'blockquote', children: writeContent(children) as never }];
    case 'hr':
      return [{ type: 'thematicBreak' }];
    case 'code_block':
      return [{ type: 'code', lang: node.lang || null, value: children.map(lettersOf).join('\n') }];
    case 'equation':
      return [{ type: 'math', value: node.texExpression ?? '' }];
    case 'table':
      return [writeTable(node)];
    case 'img':
      return [writeImage(node)];
    case 'placeholder':
      return [];
    case 'callout':
    case 'toggle':
    case 'column_group':
    case 'column':
      return writeBlockComments(type, propertiesOf(node), writeContent(children));
    case 'toc':
      return writeBlockComments(type, propertiesOf(node), []);
    case 'video':
    case 'audio':
    case 'file':
    case 'media_embed':
      return writeBlockComments(type, propertiesOf(node), writeMediaLink(node));
    default:
      // Paragraphs end up here, and so do types without a case above: their content is kept, their
      // own properties are not.
      return hasBlocks(children) ? writeBlocks(children) : [writeParagraph(children)];
  }
}

/** What a container is made of, besides what belongs to this place in this note. */
function propertiesOf(node: RichTextElement): Record<string, unknown> {
  // Whatever is not named here is passed on, so a new property that must stay out of the markdown
  // has to be added to this list.
  const { type: _type, children: _children, id: _id, aiSuggestion: _suggestion, ...properties } = node;
  return properties;
}

function hasBlocks(nodes: readonly RichTextNode[]): boolean {
  // A single block is enough for all the siblings to be written as blocks.
  return nodes.some(isBlockElement);
}

/** Quotes and callouts hold either blocks or text. */
function writeContent(children: readonly RichTextNode[]): RootContent[] {
  return hasBlocks(children) ? writeBlocks(children) : [writeParagraph(children)];
}

function writeParagraph(children: readonly RichTextNode[]): Paragraph {
  const content = writeInline(children);
  const last = content.at(-1);
  // A break at the very end would be read as a backslash.
  if (last?.type === 'break') content.splice(-1, 1, { type: 'html', value: '<br />' });
  // Markdown has no empty paragraph, so a filler keeps its place.
  if (content.length === 0) content.push({ type: 'text', value: EMPTY_TEXT });
  return { type: 'paragraph', children: content };
}

function writeImage(node: RichTextElement): Paragraph {
  // The caption is reduced to its letters, without marks, and serves as both alternative text and
  // title. An empty one leaves the title out.
  const caption = Array.isArray(node.caption) ? node.caption.map(lettersOf).join('') : '';
  return {
    type: 'paragraph',
    children: [{ type: 'image', url: node.url ?? '', alt: caption, title: caption || null }],
  };
}

function writeMediaLink(node: RichTextElement): RootContent[] {
  const url = node.url ?? '';
  // Without a usable name the address is its own label; without an address there is no link at
  // all, and the caller writes the container empty.
  const name = typeof node.name === 'string' && node.name !== '' ? node.name : url;
  return url
    ? [{ type: 'paragraph', children: [{ type: 'link', url, children: [{ type: 'text', value: name }] }] }]
    : [];
}

/** Items carry their level as a number; markdown nests lists in items. */
function writeLists(items: readonly RichTextElement[]): List[] {
  const lists: List[] = [];
  // The lists still open, outermost first, with indents that strictly increase. For indents 1, 3,
  // 2 the third item closes the list at 3 and opens a new one inside the first item.
  const levels: { indent: number; style: string; list: List; next: number }[] = [];
  for (const item of items) {
    const indent = item.indent ?? 1;
    const style = item.listStyleType as string;
    while ((levels.at(-1)?.indent ?? 0) > indent) levels.pop();
    const level = levels.at(-1);
    // A restart takes precedence over a plain start number. Numbers matter to ordered lists only:
    // 1, 2, 5 gives one list of two items and another that starts at 5, while an item without a
    // number just continues.
    const number = (item.listRestart as number | undefined) ?? item.listStart;
    const continues = level?.indent === indent && listKind(level.style) === listKind(style);
    if (continues && (listKind(style) !== 'ordered' || number === undefined || number === level.next)) {
      level.list.children.push(writeItem(item));
      level.next++;
      continue;
    }
    // A list of another kind or number replaces its neighbour on the same level, so that both hang
    // from the same parent item.
    if (level?.indent === indent) levels.pop();
    const start = number ?? 1;
    const ordered = listKind(style) === 'ordered';
    const list: List = {
      type: 'list',
      ordered,
      start: ordered ? start : null,
      spread: false,
      children: [writeItem(item)],
    };
    // An open list has at least one item, so a parent is missing only at the outermost level. A
    // jump from indent 1 to 3 nests just one list deeper.
    const parent = levels.at(-1)?.list.children.at(-1);
    if (parent) parent.children.push(list);
    else lists.push(list);
    levels.push({ indent, style, list, next: start + 1 });
  }
  return lists;
}

/**
 * Bullet styles count as one kind, so a change from one bullet to another does not split the list.
 */
function listKind(style: string): 'ordered' | 'todo' | 'unordered' {
  if (style === 'decimal') return 'ordered';
  return style === 'todo' ? 'todo' : 'unordered';
}

function writeItem(item: RichTextElement): ListItem {
  // `null` means no checkbox; `false` means an empty one.
  const checked = item.listStyleType === 'todo' && typeof item.checked === 'boolean' ? item.checked : null;
  // The list itself now expresses the style. Left in, it would turn up again among the properties
  // of a container such as a callout.
  const { listStyleType: _style, ...block } = item;
  return { type: 'listItem', spread: false, checked, children: writeBlock(block) as never };
}

function writeTable(table: RichTextElement): Table {
  // A cell two columns wide and its neighbour give three cells: the first with `<!-- span 2x1
  // -->`, an empty one, and the neighbour. The comment must come last in its cell, since
  // `readCellSpan` looks only there.
  const grid = toGrid(table.children);
  return {
    type: 'table',
    children: grid.map((row) => ({
      type: 'tableRow',
      children: row.map((cell) => ({
        type: 'tableCell',
        children: cell ? [...writeCell(cell.children), ...writeCellSpan(cell)] : [],
      })),
    })),
  };
}

/**
 * The same object is put into many cells, so nothing may change it in place.
 */
const CELL_BREAK: PhrasingContent = { type: 'html', value: '<br/>' };

/** A cell is one line: its blocks are joined by breaks, whatever they are. */
function writeCell(children: readonly RichTextNode[]): PhrasingContent[] {
  // Bare text is wrapped as a single paragraph, so both kinds of cell take the same path.
  const blocks = hasBlocks(children) ? children : [{ type: 'p', children: [...children] }];
  return blocks
    .flatMap((block, index) => [...(index > 0 ? [CELL_BREAK] : []), ...writeCellBlock(block)])
    .map((node) => (node.type === 'break' ? CELL_BREAK : node));
}

/**
 * Reduces a block to inline content, since a cell can hold nothing else. Formulas become inline
 * ones, lines of code become inline code, and headings or list items keep only their content.
 */
function writeCellBlock(block: RichTextNode): PhrasingContent[] {
  if (isRichTextLeaf(block)) return writeInline([block]);
  if (block.type === 'img') return writeImage(block).children;
  if (block.type === 'equation') return [{ type: 'inlineMath', value: block.texExpression ?? '' }];
  if (block.type === 'code_line') return writeInline([{ text: lettersOf(block), code: true }]);
  return hasBlocks(block.children) ? writeCell(block.children) : writeInline(block.children);
}

/**
 * Leaves are collected up to the next element before their marks are written, so that a mark
 * shared by neighbours gets one pair of markers instead of one pair for each leaf.
 */
function writeInline(nodes: readonly RichTextNode[]): PhrasingContent[] {
  const output: PhrasingContent[] = [];
  let index = 0;
  while (index < nodes.length) {
    const leaves: RichTextLeaf[] = [];
    for (let node = nodes[index]; node && isRichTextLeaf(node); node = nodes[++index])
      leaves.push(...atBreaks(node));
    output.push(...writeMarks(leaves, 0));
    const element = nodes[index];
    if (element) {
      const written = writeInlineElement(element as RichTextElement);
      // "$x$$y$" would be one formula.
      if (written[0]?.type === 'inlineMath' && output.at(-1)?.type === 'inlineMath') {
        output.push({ type: 'text', value: EMPTY_TEXT });
      }
      output.push(...written);
    }
    index++;
  }
  return output;
}

/** Line breaks become leaves of their own. */
function atBreaks(leaf: RichTextLeaf): RichTextLeaf[] {
  const text = toRaisedText(leaf);
  // The group in the pattern keeps the breaks: "a\n\nb" gives "a", "\n", "\n", "b", each with the
  // marks of the leaf. Empty parts are dropped, so an empty leaf between two formulas does not
  // hide that they touch.
  return text.split(/(\n)/).flatMap((part) => (part === '' ? [] : [{ ...leaf, text: part }]));
}

function writeInlineElement(element: RichTextElement): PhrasingContent[] {
  if (element.type === 'inline_equation') return [{ type: 'inlineMath', value: element.texExpression ?? '' }];
  // Chips are tried first; an element that is neither chip nor link dissolves into its content.
  const chip = writeChipLink(element);
  if (chip) return [chip];
  const children = writeInline(element.children);
  return element.type === 'a'
    ? [{ type: 'link', url: element.url ?? '', children: children as never }]
    : children;
}

/** Outermost first. Standard markers enclose the tags of highlights and underlines. */
const MARKS: {
  /**
   * The property of a leaf that switches the mark on. The position in this array is the depth at
   * which `writeMarks` handles it.
   */
  key: string;
  wrap(children: PhrasingContent[], besideLetter: boolean): PhrasingContent;
  keepsBlanks?: boolean;
}[] = [
  { key: 'bold', wrap: (children) => ({ type: 'strong', children }) },
  {
    key: 'italic',
    // `writeEmphasis` reads this flag to prefer asterisks over underscores.
    wrap: (children, besideLetter) => ({ type: 'emphasis', children, data: { besideLetter } }),
  },
  { key: 'strikethrough', wrap: (children) => ({ type: 'delete', children }) },
  { key: 'highlight', wrap: (children) => tagged('<mark>', '</mark>', children), keepsBlanks: true },
  { key: 'underline', wrap: (children) => tagged('<u>', '</u>', children), keepsBlanks: true },
  {
    key: WAVY_UNDERLINE_KEY,
    wrap: (children) => tagged(WAVY_UNDERLINE_OPEN_TAG, '</u>', children),
    keepsBlanks: true,
  },
];

/**
 * The type is unknown to mdast, hence the cast; the write options register a handler for it. Its
 * children are ordinary nodes, so addresses inside are linked as well.
 */
function tagged(open: string, close: string, children: PhrasingContent[]): PhrasingContent {
  return { type: INLINE_HTML_MARK_NODE, open, close, children } as never;
}

/**
 * Handles one mark per depth and leaves the rest to the next. With "a" bold, "b" bold and italic,
 * "c" italic, bold encloses "a" and an italic "b", and "c" gets an italic node of its own.
 */
function writeMarks(leaves: readonly RichTextLeaf[], depth: number): PhrasingContent[] {
  const mark = MARKS[depth];
  if (!mark) return writeLeaves(leaves);
  const output: PhrasingContent[] = [];
  let index = 0;
  while (index < leaves.length) {
    const start = index;
    const marked = Boolean(leaves[start]?.[mark.key]);
    while (index < leaves.length && Boolean(leaves[index]?.[mark.key]) === marked) index++;
    const run = leaves.slice(start, index);
    if (!marked) {
      output.push(...writeMarks(run, depth + 1));
      continue;
    }
    // Blanks that are peeled off lose only this mark; the deeper ones still apply to them.
    const { before, inside, after } = mark.keepsBlanks
      ? { before: [], inside: run, after: [] }
      : peelBlanks(run);
    output.push(...writeMarks(before, depth + 1));
    if (inside.length > 0) {
      // A peeled blank already separates the marker from its neighbour, so only a side without one
      // is checked. `index` points to the first leaf after the run by now.
      const besideLetter =
        (before.length === 0 && /[\p{L}\p{N}]$/u.test(leaves[start - 1]?.text ?? '')) ||
        (after.length === 0 && /^[\p{L}\p{N}]/u.test(leaves[index]?.text ?? ''));
      output.push(mark.wrap(writeMarks(inside, depth + 1), besideLetter));
    }
    output.push(...writeMarks(after, depth + 1));
  }
  return output;
}

/** "**word **" is no bold text in markdown: blanks at the edges move out of the markers. */
function peelBlanks(run: readonly RichTextLeaf[]) {
  // Works on a copy. "  word " splits into "  ", "word" and " ". Line breaks count as blanks, and
  // a run of nothing else ends up entirely in `before`, which leaves `inside` empty and the mark
  // unwritten.
  const inside = [...run];
  const before: RichTextLeaf[] = [];
  const after: RichTextLeaf[] = [];
  for (let leaf = inside[0]; leaf; leaf = inside[0]) {
    const text = leaf.text.trimStart();
    if (text.length < leaf.text.length)
      before.push({ ...leaf, text: leaf.text.slice(0, leaf.text.length - text.length) });
    if (text !== '') {
      inside[0] = { ...leaf, text };
      break;
    }
    inside.shift();
  }
  for (let leaf = inside.at(-1); leaf; leaf = inside.at(-1)) {
    const text = leaf.text.trimEnd();
    // This loop runs backwards, so adding at the front keeps the blanks in their order.
    if (text.length < leaf.text.length) after.unshift({ ...leaf, text: leaf.text.slice(text.length) });
    if (text !== '') {
      inside[inside.length - 1] = { ...leaf, text };
      break;
    }
    inside.pop();
  }
  return { before, inside, after };
}

/**
 * Neighbours of the same type are merged: two pieces of code side by side, "`a``b`", would be read
 * as one piece with backticks in it.
 */
function writeLeaves(leaves: readonly RichTextLeaf[]): PhrasingContent[] {
  const output: PhrasingContent[] = [];
  for (const leaf of leaves) {
    const last = output.at(-1);
    const type = leaf.code ? 'inlineCode' : 'text';
    // Comes before the check for code: a break splits inline code into two pieces.
    if (leaf.text === '\n') output.push({ type: 'break' });
    else if (last?.type === type) last.value += leaf.text;
    else output.push({ type, value: leaf.text });
  }
  return output;
}
