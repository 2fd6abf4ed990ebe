/*
 * Turns markdown into the nested blocks and texts of the editor. The markdown is cut into
 * sections, which are parsed under one shared budget and joined into one tree; mentions, tag pairs
 * and link definitions are settled on that tree before a block is built, as the later steps rely
 * on them. Then readBlocks walks down the tree: containers come back to it for their content,
 * lists become flat runs of indented blocks, and readInline carries the marks down to the texts. A
 * section that can't be parsed is split further and in the end kept as plain lines, so the failure
 * doesn't reach the caller.
 */
import type {
  Definition,
  Image,
  ImageReference,
  List,
  ListItem,
  Nodes,
  Root,
  RootContent,
  Table,
  TableCell,
} from 'mdast';
import { type CommentedBlock, pairBlockComments } from './markdown-block-comments.ts';
import { readChipLink } from './markdown-chips.ts';
import { pairInlineHtmlMarksDeep } from './markdown-inline-html.ts';
import { parseMarkdown, Steps } from './markdown-limit.ts';
import { splitMarkdown } from './markdown-sections.ts';
import { MARKDOWN_READ_OPTIONS } from './markdown-syntax.ts';
import { readCellSpan, withoutCoveredCells } from './markdown-table-spans.ts';
import { linkAtMentions } from './markdown-text-links.ts';
import { withPicturesBeside } from './normalize.ts';
import { withPossibleSpans } from './possible-spans.ts';
import {
  isRichTextLeaf,
  type RichTextElement,
  type RichTextLeaf,
  type RichTextNode,
  type RichTextValue,
  WAVY_UNDERLINE_KEY,
} from './value.ts';

type Marks = Omit<RichTextLeaf, 'text'>;
type Definitions = Map<string, Definition>;

/**
 * Matches only a node that is nothing but the tag, such as `<br>`, `<br/>` or `<BR />`; with
 * attributes it stays text.
 */
const LINE_BREAK_TAG = /^<br\s*\/?>$/i;
/** Stands in markdown for an empty text where it needs one: an empty paragraph, or between two formulas. */
export const EMPTY_TEXT = '\u200B';

/** Marks by the kind of syntax node that carries them. */
const MARK_NODES: Record<string, string> = {
  strong: 'bold',
  emphasis: 'italic',
  delete: 'strikethrough',
  mark: 'highlight',
  u: 'underline',
  wavyUnderline: WAVY_UNDERLINE_KEY,
};

/** `onLetters` hears of parts that keep their letters, as they would take too long to read. */
export function readMarkdown(markdown: string, onLetters?: () => void): RichTextValue {
  // One budget for the whole text, retries included. When early sections have used it up, a later
  // one still has the allowance for its own length.
  const steps = new Steps(markdown);
  const blocks = splitMarkdown(markdown).flatMap((section) => readSection(section, steps, onLetters));
  const tree: Root = { type: 'root', children: blocks };
  linkAtMentions(tree);
  // Changes the tree in place. Without it the tags would reach readInlineNode as raw nodes and
  // show up as letters.
  pairInlineHtmlMarksDeep(tree);
  const definitions: Definitions = new Map();
  // Gathered from the joined tree before reading, so a reference can use a definition from another
  // section or from further down.
  collectDefinitions(tree, definitions);
  return readBlocks(tree.children, definitions);
}

/** What takes too long to read keeps its letters, a paragraph for each line. */
function readSection(section: string, steps: Steps, onLetters?: () => void): RootContent[] {
  try {
    return parseMarkdown(section, MARKDOWN_READ_OPTIONS, steps).children;
  } catch (error) {
    // Tried again in smaller parts, so that one costly piece doesn't take its neighbours along. A
    // single part means that splitting can't help any more, and that ends the recursion.
    const parts = splitMarkdown(section, 1);
    if (parts.length > 1) return parts.flatMap((part) => readSection(part, steps, onLetters));
    console.warn(`[markdown] ${section.length} letters stay as they are written: ${error}`);
    // Called for each piece that is kept this way, so possibly several times for one text.
    onLetters?.();
    return linesOf(section);
  }
}

function linesOf(section: string): RootContent[] {
  // Empty lines are left out: "a\r\n\r\nb" gives two paragraphs, not three.
  const lines = section.split(/\r\n?|\n/).filter((line) => line.trim() !== '');
  return lines.map((value) => ({ type: 'paragraph', children: [{ type: 'text', value }] }));
}

function collectDefinitions(node: Nodes, definitions: Definitions): void {
  // The first of several definitions counts.
  if (node.type === 'definition' && !definitions.has(node.identifier)) definitions.set(node.identifier, node);
  // Goes into quotes and lists too: a definition written there holds for the whole text.
  if ('children' in node) for (const child of node.children) collectDefinitions(child, definitions);
}

function readBlocks(nodes: readonly Nodes[], definitions: Definitions): RichTextValue {
  const blocks: RichTextValue = [];
  for (const node of pairBlockComments(nodes)) {
    const previous = blocks.at(-1);
    // Two numbered lists can follow each other directly, as with `1.` and then `1)`. The block
    // before tells the new list whether it must break the numbering. Inside a quote or callout the
    // levels start at 1 again.
    if (node.type === 'list') blocks.push(...readList(node, definitions, 1, isOrderedItem(previous, 1)));
    else blocks.push(...readBlock(node, definitions));
  }
  return blocks;
}

function readBlock(node: Nodes | CommentedBlock, definitions: Definitions): RichTextValue {
  switch (node.type) {
    case 'paragraph':
      return splitAtImages(readInline(node.children, {}, definitions));
    case 'heading':
      return [{ type: `h${node.depth}`, children: orEmpty(readInline(node.children, {}, definitions)) }];
    case 'blockquote':
      return [{ type: 'blockquote', children: orParagraph(readBlocks(node.children, definitions)) }];
    case 'thematicBreak':
      return [{ type: 'hr', children: [{ text: '' }] }];
    // Each line becomes an element of its own; empty code still gets one empty line, as splitting
    // an empty text gives one piece.
    case 'code':
      return [
        {
          type: 'code_block',
          ...(node.lang && { lang: node.lang }),
          children: node.value.split('\n').map((line) => ({ type: 'code_line', children: [{ text: line }] })),
        },
      ];
    case 'math':
      return [{ type: 'equation', texExpression: node.value, children: [{ text: '' }] }];
    case 'table':
      return [readTable(node, definitions)];
    // Other tags, and block comments without a partner, stay visible as the letters they were
    // written with.
    case 'html':
      return [{ type: 'p', children: [{ text: LINE_BREAK_TAG.test(node.value) ? '\n' : node.value }] }];
    case 'commentedBlock':
      return [readCommentedBlock(node, definitions)];
    // Definitions end here, as they were collected before. A list would be lost here, so callers
    // must give it to readList instead.
    default:
      return [];
  }
}

const CONTAINERS = new Set(['callout', 'toggle', 'column_group', 'column']);

function readCommentedBlock(block: CommentedBlock, definitions: Definitions): RichTextElement {
  const { kind: type, properties } = block;
  // The other kinds consist of their properties alone; what stands between their comments is
  // dropped. The type comes after the properties, so none of them can replace it.
  if (!CONTAINERS.has(type)) return { ...properties, type, children: [{ text: '' }] };
  const children = readBlocks(block.children, definitions);
  if (type === 'column_group') {
    // What was written between the columns from outside joins as a column of its own.
    const columns = children.map((child) =>
      child.type === 'column' ? child : { type: 'column', children: [child] },
    );
    return {
      ...properties,
      type,
      children: columns.length > 0 ? columns : [{ type: 'column', children: orParagraph([]) }],
    };
  }
  const only = children[0];
  // A callout and a toggle hold their text directly while it is one paragraph.
  const isText = type !== 'column' && children.length === 1 && only?.type === 'p' && !only.listStyleType;
  // Unwrapping keeps only the texts of the paragraph. A list item therefore stays whole, or its
  // marker and indent would be gone.
  return { ...properties, type, children: isText ? only.children : orParagraph(children) };
}

/**
 * Gives a flat run of blocks: depth is only a number on each. For "3. a" with "- b" nested in it
 * and then "4. c", the result is a with indent 1 and listStart 3, b with indent 2 and a disc, c
 * with indent 1 and listStart 4. Only a carries a restart, the polite one when no numbered item
 * stands before it.
 */
function readList(
  list: List,
  definitions: Definitions,
  indent: number,
  followsOrdered: boolean,
): RichTextValue {
  const first = list.start ?? 1;
  return list.children.flatMap((item, index) => {
    const [head, ...others] = item.children;
    // A checkbox wins over a number: such an item gets no listStart, but still takes its place in
    // the count of those after it.
    const ordered = list.ordered && typeof item.checked !== 'boolean';
    const properties = {
      indent,
      ...listStyle(item, ordered === true),
      ...(ordered && { listStart: first + index }),
      // The editor numbers lists through; these two tell it where this one starts.
      ...(ordered && index === 0 && followsOrdered && { listRestart: first }),
      ...(ordered && index === 0 && !followsOrdered && first > 1 && { listRestartPolite: first }),
    };
    // An empty item, or one that begins with a list as in `- - a`, gets an empty paragraph to
    // carry its marker.
    const [block = { type: 'p', children: [{ text: '' }] }, ...rest] =
      head && head.type !== 'list' ? readBlock(head, definitions) : [];
    // A list at the head was not read above, so it must stay among the content here.
    const content = head?.type === 'list' ? item.children : others;
    // A table or rule can't show the marker, so an empty paragraph takes it and the block follows.
    // Further blocks from the same paragraph, as around an image, get the indent without a marker.
    const blocks: RichTextValue = [
      CANNOT_BE_ITEMS.has(block.type)
        ? { type: 'p', children: [{ text: '' }], ...properties }
        : { ...block, ...properties },
      ...(CANNOT_BE_ITEMS.has(block.type) ? [block] : []),
      ...rest.map((more) => ({ ...more, indent })),
    ];
    for (const child of content) {
      if (child.type === 'list') {
        blocks.push(...readList(child, definitions, indent + 1, isOrderedItem(blocks.at(-1), indent + 1)));
      } else {
        // A second paragraph of an item has the indent but no listStyleType, so it stands below
        // the item without counting as a new one.
        blocks.push(
          ...readBlock(child, definitions).map((more) =>
            CANNOT_BE_ITEMS.has(more.type) ? more : { ...more, indent },
          ),
        );
      }
    }
    return blocks;
  });
}

/** Kinds that can't carry a list marker or an indent of their own. */
const CANNOT_BE_ITEMS = new Set([
  'table',
  'hr',
  'equation',
  'callout',
  'column_group',
  'toc',
  'video',
  'audio',
  'file',
  'media_embed',
]);

function listStyle(item: ListItem, ordered: boolean): { listStyleType: string; checked?: boolean } {
  // An item without a checkbox has no boolean here, while an empty box is false; testing for truth
  // would mix up the two.
  if (typeof item.checked === 'boolean') return { listStyleType: 'todo', checked: item.checked };
  return { listStyleType: ordered ? 'decimal' : 'disc' };
}

function isOrderedItem(block: RichTextElement | undefined, indent: number): boolean {
  return block?.listStyleType === 'decimal' && block.indent === indent;
}

/** A wide heading over thousands of short lines would fill the memory. */
const MOST_MISSING_CELLS = 5_000;

/** A line may leave out its last cells; the table has them all the same. */
function readTable(table: Table, definitions: Definitions): RichTextElement {
  const lengths = table.children.map((row) => row.children.length);
  // Spreading the lengths into one Math.max call could exceed the limit for arguments in a very
  // long table.
  const widest = lengths.reduce((most, length) => Math.max(most, length), 0);
  const places = widest * lengths.length;
  // Width 0 means that no row is filled up. A heading of 100 cells over 60 rows of one cell has
  // 6100 places and 160 cells: 5940 are missing, so the rows stay short. Over 50 such rows 4950
  // are missing, and all are filled.
  const width = places - lengths.reduce((sum, length) => sum + length, 0) > MOST_MISSING_CELLS ? 0 : widest;
  const rows = table.children.map((row, index) => {
    const missing = Array.from(
      { length: Math.max(width - row.children.length, 0) },
      (): TableCell => ({ type: 'tableCell', children: [] }),
    );
    // The added cells are syntax nodes like the others, so readCell gives them their type and an
    // empty paragraph.
    const cells = [...row.children, ...missing];
    return {
      type: 'tr',
      children: cells.map((cell) => readCell(cell, index === 0 ? 'th' : 'td', definitions)),
    };
  });
  return { type: 'table', children: withoutCoveredCells(withPossibleSpans(rows) as RichTextElement[]) };
}

function readCell(cell: TableCell, type: string, definitions: Definitions): RichTextElement {
  const { span, content } = readCellSpan(cell.children);
  return { type, ...span, children: orParagraph(splitAtImages(readInline(content, {}, definitions))) };
}

function readInline(nodes: readonly Nodes[], marks: Marks, definitions: Definitions): RichTextNode[] {
  return nodes.flatMap((node, index) => {
    // Source such as "<br>\n" breaks the line once.
    const afterBreak = isLineBreak(nodes[index - 1]);
    return readInlineNode(node, marks, definitions, afterBreak);
  });
}

function isLineBreak(node: Nodes | undefined): boolean {
  return node?.type === 'html' && LINE_BREAK_TAG.test(node.value);
}

function readInlineNode(
  node: Nodes,
  marks: Marks,
  definitions: Definitions,
  afterBreak: boolean,
): RichTextNode[] {
  const mark = MARK_NODES[node.type];
  // Marks are nested in markdown but lie side by side on a text: `**a *b***` becomes "a " in bold
  // and "b" in bold and italic.
  if (mark && 'children' in node) return readInline(node.children, { ...marks, [mark]: true }, definitions);
  switch (node.type) {
    case 'text':
      // Only when it stands alone; within a longer text the sign is kept.
      if (node.value === EMPTY_TEXT) return [{ text: '', ...marks }];
      return [{ text: afterBreak ? node.value.replace(/^\n/, '') : node.value, ...marks }];
    case 'inlineCode':
      return [{ text: node.value, ...marks, code: true }];
    case 'break':
      return [{ text: '\n', ...marks }];
    case 'html':
      return [{ text: LINE_BREAK_TAG.test(node.value) ? '\n' : node.value, ...marks }];
    case 'inlineMath': {
      // An empty formula is written around a blank.
      const texExpression = node.value.trim() === '' ? '' : node.value;
      return [{ type: 'inline_equation', texExpression, children: [{ text: '' }] }];
    }
    case 'link': {
      const children = orEmpty(readInline(node.children, marks, definitions));
      // Chips take their label from this plain text and drop the children: `[Team](mention:t1)`
      // becomes a mention with value "Team" and key "t1".
      const text = children.map((child) => (isRichTextLeaf(child) ? child.text : '')).join('');
      return withPicturesBeside(readChipLink(node, text) ?? { type: 'a', url: node.url, children });
    }
    case 'linkReference': {
      const definition = definitions.get(node.identifier);
      const children = orEmpty(readInline(node.children, marks, definitions));
      if (definition) return withPicturesBeside({ type: 'a', url: definition.url, children });
      // Without a definition the brackets are put back as letters around the content, which keeps
      // its own marks.
      return [{ text: '[', ...marks }, ...children, { text: referenceEnd(node), ...marks }];
    }
    case 'image':
      return [createImage(node, node.url)];
    case 'imageReference': {
      const definition = definitions.get(node.identifier);
      if (definition) return [createImage(node, definition.url)];
      return [{ text: `![${node.alt ?? ''}${referenceEnd(node)}`, ...marks }];
    }
    default:
      return [];
  }
}

function referenceEnd(node: { referenceType: string; label?: string | null; identifier: string }): string {
  // The label keeps the spelling of the source, while the identifier is normalized for the lookup.
  if (node.referenceType === 'full') return `][${node.label ?? node.identifier}]`;
  return node.referenceType === 'collapsed' ? '][]' : ']';
}

function createImage(node: Image | ImageReference, url: string): RichTextElement {
  return { type: 'img', url, ...(node.alt && { caption: [{ text: node.alt }] }), children: [{ text: '' }] };
}

/** An image is a block: the text around it becomes paragraphs of its own. */
function splitAtImages(nodes: readonly RichTextNode[]): RichTextValue {
  const blocks: RichTextValue = [];
  let text: RichTextNode[] = [];
  const endParagraph = () => {
    const children = trimEdges(text);
    if (children.length > 0) blocks.push({ type: 'p', children });
    text = [];
  };
  // Text without an image keeps its blanks at the edges, and even no text gives a paragraph. Only
  // nodes of this level are looked at, so an image still inside a link element isn't found.
  if (!nodes.some(isImage)) return [{ type: 'p', children: orEmpty([...nodes]) }];
  for (const node of nodes) {
    if (!isImage(node)) {
      text.push(node);
      continue;
    }
    endParagraph();
    blocks.push(node as RichTextElement);
  }
  endParagraph();
  return blocks;
}

/**
 * An element is never blank, so a formula at the edge protects the blanks behind it. Blank texts
 * in the middle stay; if all are blank, nothing is left and no paragraph arises.
 */
function trimEdges(nodes: readonly RichTextNode[]): RichTextNode[] {
  const isBlank = (node: RichTextNode) => isRichTextLeaf(node) && node.text.trim() === '';
  const start = nodes.findIndex((node) => !isBlank(node));
  if (start < 0) return [];
  const trimmed = nodes.slice(start, nodes.findLastIndex((node) => !isBlank(node)) + 1);
  const [first, last] = [trimmed[0], trimmed.at(-1)];
  if (first && isRichTextLeaf(first)) trimmed[0] = { ...first, text: first.text.trimStart() };
  if (last && isRichTextLeaf(last)) {
    // Read again from the array, as first and last may be the same text: " a " is "a " by now, and
    // `last` would bring the leading blank back.
    const text = (trimmed.at(-1) as typeof last).text.trimEnd();
    trimmed[trimmed.length - 1] = { ...last, text };
  }
  return trimmed;
}

function isImage(node: RichTextNode): boolean {
  return !isRichTextLeaf(node) && node.type === 'img';
}

function orEmpty(nodes: RichTextNode[]): RichTextNode[] {
  return nodes.length > 0 ? nodes : [{ text: '' }];
}

function orParagraph(blocks: RichTextValue): RichTextValue {
  return blocks.length > 0 ? blocks : [{ type: 'p', children: [{ text: '' }] }];
}
