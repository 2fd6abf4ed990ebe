import { withPossibleSpans } from './possible-spans.ts';
import { lettersWithin, withSoundProperties } from './sound-properties.ts';
import {
  createEmptyRichTextValue,
  isBlockElement,
  isContentWithoutText,
  isInlineElement,
  isLineOfText,
  isRichTextElement,
  isUnknownType,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
} from './value.ts';

/** Open menus of an editor stand in its document, but are no part of the note. */
const MENU_TYPES = new Set(['slash_input', 'mention_input']);

/**
 * So many levels at most, those of lists included: nobody writes more, and whatever looks through a text calls itself for
 * each of them. As it is stored a text has two levels for each; one with more than 100 could be moved nowhere.
 */
const DEEPEST_LEVEL = 40;

/** What these hold has a fixed kind, and a few levels more. */
const FRAMES = new Set<unknown>(['table', 'tr', 'column_group', 'code_block']);
const CELLS = new Set<unknown>(['td', 'th']);
/** Text alone would be lost from a single column, and takes an editor long to put in order in cells. */
const HOLD_BLOCKS = new Set<unknown>([...CELLS, 'column']);
const PARTS = new Set<unknown>([...CELLS, 'tr', 'code_line', 'column']);

/**
 * Makes any stored or edited value one that every reader of texts and every editor can take, whoever wrote it: blocks at the
 * top level, no element without children, no leaf without text, nothing nested without end, tables of rows of cells, and
 * properties of the kind that their readers expect. No word is lost. What is well-formed comes back as it is, the same
 * objects; the same value always becomes the same, for each device does this for itself.
 */
export function normalizeRichTextValue(value: unknown): RichTextValue {
  if (!Array.isArray(value)) return createEmptyRichTextValue();
  const blocks = soundChildren(value, undefined, 1);
  if (blocks.length === 0) return createEmptyRichTextValue();
  return blocks as RichTextValue;
}

function soundChildren(
  children: readonly unknown[],
  parent: string | undefined,
  level: number,
  isInTable = false,
): RichTextNode[] {
  let nodes = mapChanged(children, readNode);
  if (parent !== undefined && isLineOfText({ type: parent })) nodes = mapChanged(nodes, withPlaceInLine);
  const apart = nodes.flatMap(withPicturesBeside);
  if (apart.length > nodes.length) nodes = apart;
  if (nodes.length === 0 && parent !== undefined) nodes = [{ text: '' }];
  if (level >= DEEPEST_LEVEL && !FRAMES.has(parent)) nodes = toLines(nodes);
  // An editor takes a table out of another one, and may never come to an end with it.
  else if (isInTable && !FRAMES.has(parent)) nodes = toLines(nodes, isOutsideTables);
  return mapChanged(fitInto(parent, nodes), (node) =>
    isRichTextElement(node) ? soundElement(node, level, isInTable || parent === 'table') : node,
  );
}

function soundElement(node: RichTextElement, level: number, isInTable: boolean): RichTextElement {
  const { indent = 0 } = node;
  const highest = Math.max(DEEPEST_LEVEL - level, 1);
  const element = indent > highest ? { ...node, indent: highest } : node;
  const inside = level + 1 + (element.listStyleType ? Math.max(element.indent ?? 0, 0) : 0);
  if (isContentWithoutText(element.type)) return withOneText(element);
  let children = isInlineElement(element)
    ? toInlines(element.children)
    : soundChildren(element.children, element.type, inside, isInTable);
  if (element.type === 'table') children = withPossibleSpans(children);
  if (children.length === 0) children = [{ text: '' }];
  return children === element.children ? element : { ...element, children };
}

/** A line holds no blocks: what a newer version put there stands between its words, and must not break the line in two. */
function withPlaceInLine(node: RichTextNode): RichTextNode {
  if (!isRichTextElement(node) || node.inline === true || !isUnknownType(node.type)) return node;
  return node.children.some(isElement) ? node : { ...node, inline: true };
}

/** Nobody sees what such an element holds. An editor that finds more than one text there may never come to an end. */
function withOneText(element: RichTextElement): RichTextElement {
  const [only, ...others] = element.children;
  const text = readNode(only);
  if (text && !isRichTextElement(text) && others.length === 0)
    return text === only ? element : { ...element, children: [text] };
  return { ...element, children: [{ text: lettersWithin(element.children) }] };
}

/** The node by itself, without a look at what it holds. */
function readNode(node: unknown): RichTextNode | undefined {
  if (typeof node === 'string') return { text: node.toWellFormed() };
  if (!node || typeof node !== 'object') return undefined;
  if (Array.isArray(node)) return { type: 'p', children: node };
  const record = withSoundProperties(node as Record<string, unknown>);
  const { type, children, text } = record;
  if (!isElement(record)) {
    if (text !== undefined) return record as RichTextNode;
    return 'text' in node ? { ...record, text: '' } : undefined;
  }
  if (MENU_TYPES.has(type as string)) return undefined;
  // Views are looked up by it.
  const isTyped = typeof type === 'string' && type !== '' && !(type in Object.prototype);
  if (isTyped && Array.isArray(children) && text === undefined) return record as RichTextNode;
  const { text: _, ...element } = record;
  const inside = Array.isArray(children) ? children : [children];
  return {
    ...element,
    type: isTyped ? type : 'p',
    children: typeof text === 'string' && text !== '' ? [{ text }, ...inside] : inside,
  } as RichTextNode;
}

/** Puts around each node what its place needs: an editor would throw it away, or not open the note. */
function fitInto(parent: string | undefined, nodes: RichTextNode[]): RichTextNode[] {
  switch (parent) {
    case 'table':
      return wrapRuns(withoutBlanks(nodes), isRow, (run) => rowOf(run.every(isBlank) ? [cellOf(run)] : run));
    case 'tr':
      // One whose places are all taken by higher cells has none of its own.
      return nodes.every(isBlank) ? nodes : wrapRuns(withoutBlanks(nodes), isCell, cellOf);
    case 'column_group':
      return wrapRuns(withoutBlanks(nodes), isColumn, (run) => ({ type: 'column', children: run }));
    case 'code_block':
      if (nodes.every(isCodeLine)) return nodes;
      return inParagraphs(toLines(nodes)).map(({ children }) => ({ type: 'code_line', children }));
  }
  const rows = wrapRuns(nodes, (node) => !isCell(node), rowOf);
  const blocks = wrapRuns(
    rows,
    (node) => !isRow(node),
    (run) => ({ type: 'table', children: run }),
  );
  if (parent !== undefined && !HOLD_BLOCKS.has(parent) && !blocks.some(isBlockElement)) return blocks;
  return inParagraphs(withoutBlanks(blocks));
}

const inParagraphs = (nodes: RichTextNode[]) =>
  wrapRuns(nodes, isBlockElement, (run) => ({ type: 'p', children: run })) as RichTextValue;

const isOfType = (types: ReadonlySet<unknown>) => (node: RichTextNode) =>
  isRichTextElement(node) && types.has(node.type);
const isCell = isOfType(CELLS);
const isPart = isOfType(PARTS);
const isRow = isOfType(new Set(['tr']));
const isColumn = isOfType(new Set(['column']));
const isCodeLine = isOfType(new Set(['code_line']));
const isBlank = (node: RichTextNode) => !isRichTextElement(node) && node.text === '';

const cellOf = (children: RichTextNode[]): RichTextElement => ({ type: 'td', children });
const rowOf = (children: RichTextNode[]): RichTextElement => ({ type: 'tr', children });

function withoutBlanks(nodes: RichTextNode[]): RichTextNode[] {
  if (!nodes.some(isBlank)) return nodes;
  const others = nodes.filter((node) => !isBlank(node));
  return others.length > 0 ? others : [{ text: '' }];
}

function wrapRuns(
  nodes: RichTextNode[],
  fits: (node: RichTextNode) => boolean,
  wrap: (run: RichTextNode[]) => RichTextElement,
): RichTextNode[] {
  if (nodes.every(fits)) return nodes;
  const output: RichTextNode[] = [];
  let run: RichTextNode[] = [];
  const endRun = () => {
    if (run.length > 0) output.push(wrap(run));
    run = [];
  };
  for (const node of nodes) {
    if (!fits(node)) run.push(node);
    else {
      endRun();
      output.push(node);
    }
  }
  endRun();
  return output;
}

/** Also of what nobody has read yet. */
const isElement = (node: unknown): boolean =>
  typeof node === 'object' && node !== null && (Array.isArray(node) || 'children' in node || 'type' in node);

const isLine = (node: RichTextNode) =>
  !isBlockElement(node) ||
  (!isPart(node) &&
    !FRAMES.has(node.type) &&
    node.children.every((child) => !isElement(child) || isInlineElement(child as RichTextElement)));

const isInsideTables = isOfType(new Set([...CELLS, 'table', 'tr']));
const isOutsideTables = (node: RichTextNode) => !isInsideTables(node);

/** What is left when nothing stands any more in what isn't whole: without more, the lines of text. */
function toLines(nodes: RichTextNode[], isWhole: (node: RichTextNode) => boolean = isLine): RichTextNode[] {
  if (nodes.every(isWhole)) return nodes;
  const END = Symbol('end');
  const lines: RichTextNode[] = [];
  let run: RichTextNode[] = [];
  const endRun = () => {
    if (run.length > 0) lines.push({ type: 'p', children: run });
    run = [];
  };
  const waiting: unknown[] = nodes.toReversed();
  while (waiting.length > 0) {
    const next = waiting.pop();
    if (next === END) endRun();
    const node = readNode(next);
    if (!node) continue;
    if (!isBlockElement(node)) {
      run.push(node);
      continue;
    }
    endRun();
    if (isWhole(node)) {
      lines.push(node);
      continue;
    }
    waiting.push(END);
    for (const child of node.children.toReversed()) waiting.push(child);
  }
  endRun();
  return lines.length > 0 ? lines : [{ text: '' }];
}

/** No link can hold a picture, a film or a file: they go before it. One that held nothing else shows its address. */
export function withPicturesBeside(node: RichTextNode): RichTextNode[] {
  if (!isRichTextElement(node) || node.type !== 'a') return [node];
  const pictures: RichTextNode[] = [];
  const children = toInlines(node.children, pictures);
  if (pictures.length === 0) return [node];
  const isBare = children.every((child) => !isRichTextElement(child) && child.text.trim() === '');
  return [...pictures, { ...node, children: isBare ? [{ text: node.url ?? '' }] : children }];
}

/** Texts and chips: no link stands in another one. */
function toInlines(children: readonly unknown[], pictures?: RichTextNode[]): RichTextNode[] {
  const inlines: RichTextNode[] = [];
  const waiting: unknown[] = children.toReversed();
  while (waiting.length > 0) {
    const node = readNode(waiting.pop());
    if (!node) continue;
    if (!isRichTextElement(node)) inlines.push(node);
    else if (pictures && isBlockElement(node) && isContentWithoutText(node.type)) pictures.push(node);
    else if (!isInlineElement(node) || node.type === 'a')
      for (const child of node.children.toReversed()) waiting.push(child);
    else inlines.push(withOneText(node));
  }
  const isSame = inlines.length === children.length && inlines.every((node, at) => node === children[at]);
  return isSame ? (children as RichTextNode[]) : inlines;
}

/** The same list when nothing in it has changed. */
function mapChanged<In, Out>(list: readonly In[], change: (item: In) => Out | undefined): Out[] {
  let changed: Out[] | undefined;
  for (const [index, item] of list.entries()) {
    const next = change(item);
    if (!changed && next !== undefined && (next as unknown) === item) continue;
    changed ??= list.slice(0, index) as unknown as Out[];
    if (next !== undefined) changed.push(next);
  }
  return changed ?? (list as unknown as Out[]);
}
