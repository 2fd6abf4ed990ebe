import { NodeIdPlugin, type SlateEditor } from 'platejs';
import { alignWords, type Word, wordsOf } from './align-letters.ts';
import { alignLists } from './align-lists.ts';
import {
  isBlockElement,
  isRichTextElement,
  isRichTextLeaf,
  type RichTextElement,
  type RichTextLeaf,
  type RichTextNode,
  type RichTextValue,
  serializeRichTextContentIdentity,
} from './value.ts';

/**
 * Gives a document another text by changing only what differs. Others type into the same document meanwhile: a block
 * that is taken out and put in again would lose their letters.
 */

type Path = number[];

export function setBlocks(editor: SlateEditor, next: RichTextValue): void {
  editor.tf.withoutNormalizing(() =>
    changeBlocks(editor, [], editor.children as unknown as RichTextValue, next),
  );
}

/** The first of the new blocks takes the place and the id of the old one. */
export function replaceBlock(editor: SlateEditor, path: Path, nodes: RichTextValue): void {
  const now = editor.api.node(path)?.[0] as unknown as RichTextElement;
  const [first, ...others] = nodes;
  editor.tf.withoutNormalizing(() => {
    if (first) changeBlock(editor, path, now, { ...first, id: now.id });
    else editor.tf.removeNodes({ at: path });
    const after = [...path.slice(0, -1), (path.at(-1) ?? 0) + (first ? 1 : 0)];
    if (others.length > 0) insertBlocks(editor, after, others);
  });
}

export function insertBlocks(editor: SlateEditor, path: Path, nodes: readonly RichTextNode[]): void {
  const own = structuredClone(nodes) as RichTextNode[];
  const insert = () => editor.tf.insertNodes(own as never, { at: path });
  const { allow, filter, idCreator } = editor.getOptions(NodeIdPlugin);
  const givesIds = idCreator && filter?.([own[0] as never, path]) !== false;
  if (own.length < MANY_BLOCKS || !givesIds) {
    insert();
    return;
  }
  giveFreeIds(own, idsIn(editor.children as unknown as RichTextValue), idCreator);
  editor.setOptions(NodeIdPlugin, { allow: ['nothing'] });
  try {
    insert();
  } finally {
    editor.setOptions(NodeIdPlugin, { allow });
  }
}

/** For each block that comes the editor looks through the whole text for its id: 2,500 lines took it three seconds. */
const MANY_BLOCKS = 100;

function idsIn(nodes: readonly RichTextNode[], ids = new Set<unknown>()): Set<unknown> {
  for (const node of nodes) {
    if (!isRichTextElement(node)) continue;
    ids.add(node.id);
    idsIn(node.children, ids);
  }
  return ids;
}

function giveFreeIds(nodes: readonly RichTextNode[], taken: Set<unknown>, createId: () => string): void {
  for (const node of nodes) {
    if (!isBlockElement(node)) continue;
    if (node.id === undefined || taken.has(node.id)) node.id = createId();
    taken.add(node.id);
    giveFreeIds(node.children, taken, createId);
  }
}

function changeBlocks(
  editor: SlateEditor,
  parent: Path,
  now: readonly RichTextNode[],
  next: readonly RichTextNode[],
): void {
  let [oldEnd, newEnd] = [now.length, next.length];
  // From the end, so that the places of those before stay what they are.
  for (const [oldIndex, newIndex] of [...alignBlocks(now, next).reverse(), [-1, -1] as const]) {
    const [removed, added] = [oldEnd - oldIndex - 1, newEnd - newIndex - 1];
    const changed = Math.min(removed, added);
    const firstOld = oldIndex + 1;
    const firstNew = newIndex + 1;
    for (let index = oldEnd - 1; index >= firstOld + changed; index--) {
      editor.tf.removeNodes({ at: [...parent, index] });
    }
    if (added > changed) {
      insertBlocks(editor, [...parent, firstOld + changed], next.slice(firstNew + changed, newEnd));
    }
    for (let index = changed - 1; index >= 0; index--) {
      const [old, wanted] = [now[firstOld + index], next[firstNew + index]];
      changeBlock(editor, [...parent, firstOld + index], old as RichTextElement, wanted as RichTextElement);
    }
    if (oldIndex < 0) return;
    const [old, wanted] = [now[oldIndex], next[newIndex]];
    changeBlock(editor, [...parent, oldIndex], old as RichTextElement, wanted as RichTextElement);
    [oldEnd, newEnd] = [oldIndex, newIndex];
  }
}

/** Pairs of places at which the same block stands before and after, in order. */
function alignBlocks(now: readonly RichTextNode[], next: readonly RichTextNode[]): [number, number][] {
  const [oldIdentities, newIdentities] = [now.map(identityOf), next.map(identityOf)];
  const ids = new Set(now.map((block) => (block as RichTextElement).id));
  return alignLists(now.length, next.length, (old, wanted) => {
    const [one, other] = [now[old] as RichTextElement, next[wanted] as RichTextElement];
    if (other.id !== undefined && ids.has(other.id)) return one.id === other.id;
    return oldIdentities[old] === newIdentities[wanted];
  });
}

const identityOf = (node: RichTextNode) => serializeRichTextContentIdentity([node]);

function changeBlock(editor: SlateEditor, path: Path, now: RichTextElement, next: RichTextElement): void {
  if (now === next || identityOf(now) === identityOf(next)) return;
  const isOther = next.id !== undefined && next.id !== now.id;
  if (isOther || (now.type !== next.type && !(isLine(now) && isLine(next)))) {
    editor.tf.removeNodes({ at: path });
    insertBlocks(editor, path, [next]);
    return;
  }
  const { children, id: _id, ...properties } = next;
  changeProperties(editor, path, now, properties);
  if (now.children.some(isBlockElement) || children.some(isBlockElement)) {
    changeBlocks(editor, path, now.children, children);
  } else {
    changeLine(editor, path, now.children, children);
  }
}

/** A paragraph that becomes a heading stays the same block. */
export const isLine = ({ type, children }: RichTextElement) =>
  /^(p|h[1-6])$/.test(type) && !children.some(isBlockElement);

function changeProperties(
  editor: SlateEditor,
  path: Path,
  now: RichTextElement,
  next: Record<string, unknown>,
): void {
  const changed = Object.entries(next).filter(
    ([name, value]) => value !== undefined && JSON.stringify(value) !== JSON.stringify(now[name]),
  );
  if (changed.length > 0) editor.tf.setNodes(Object.fromEntries(changed) as never, { at: path });
  const gone = Object.keys(now).filter(
    (name) => name !== 'id' && name !== 'children' && now[name] !== undefined && next[name] === undefined,
  );
  if (gone.length > 0) editor.tf.unsetNodes(gone as never, { at: path });
}

/** A letter, or a link or chip, which counts as one. */
type Part = string | RichTextElement;

/** By whole characters: of half an emoji the shared document would make a question mark. */
const partsOf = (node: RichTextNode): Part[] => (isRichTextLeaf(node) ? [...node.text] : [node]);

const keyOf = (part: Part) => (typeof part === 'string' ? part : identityOf(part));

const isSamePart = (one: Part | undefined, other: Part | undefined) =>
  one === other ||
  (typeof one === 'object' && typeof other === 'object' && identityOf(one) === identityOf(other));

/** From the first to the one before the last, in the line as it is and as it is wanted. */
interface Stretch {
  readonly old: readonly [from: number, to: number];
  readonly wanted: readonly [from: number, to: number];
}

/**
 * The same for what stands inside one line: runs of text, links, chips. Letters that stay aren't taken out to give them other
 * marks.
 */
function changeLine(
  editor: SlateEditor,
  path: Path,
  now: readonly RichTextNode[],
  next: readonly RichTextNode[],
): void {
  const [old, wanted] = [now.flatMap(partsOf), next.flatMap(partsOf)];
  let [at, place] = [0, 0];
  const stretches = differencesOf(old, wanted).map((stretch) => {
    place += lengthOf(old.slice(at, stretch.old[0]));
    at = stretch.old[0];
    return { ...stretch, from: place };
  });
  // From the end, so that the places of those before stay what they are.
  for (const { from, ...stretch } of stretches.reverse()) {
    const removed = old.slice(...stretch.old);
    const added = wanted.slice(...stretch.wanted);
    const [one, other] = [removed[0], added[0]];
    const isOne = removed.length === 1 && added.length === 1;
    if (isOne && typeof one === 'object' && typeof other === 'object' && one.type === other.type) {
      changeBlock(editor, [...path, now.indexOf(one)], one, other);
    } else {
      removeParts(editor, path, now, from, from + lengthOf(removed));
      if (added.length > 0) insertParts(editor, path, from, added);
    }
  }
  changeMarks(editor, path, next);
}

/**
 * Words that stay aren't touched, also between two changes: were they taken out and put in again, they would stand there twice
 * as soon as two people do so at the same time. A line of which less than half stays is another one, and changes as a whole.
 */
function differencesOf(old: readonly Part[], wanted: readonly Part[]): Stretch[] {
  const shorter = Math.min(old.length, wanted.length);
  let [start, rest] = [0, 0];
  while (start < shorter && isSamePart(old[start], wanted[start])) start++;
  while (rest < shorter - start && isSamePart(old.at(-1 - rest), wanted.at(-1 - rest))) rest++;
  // Between them whole words are compared.
  while (start > 0 && !isBlank(old[start - 1])) start--;
  while (rest > 0 && !isBlank(old.at(-rest))) rest--;

  const [oldEnd, newEnd] = [old.length - rest, wanted.length - rest];
  const before = wordsOf(old.slice(start, oldEnd).map(keyOf));
  const after = wordsOf(wanted.slice(start, newEnd).map(keyOf));
  const lettersIn = (words: readonly Word[]) =>
    words.reduce((sum, { from, to }) => sum + to - from, start + rest);
  let kept = alignWords(before, after);
  if (lettersIn(kept.map(([word]) => word)) * 2 < lettersIn(before)) kept = [];

  const stretches: Stretch[] = [];
  const placeOf = (word: Word | undefined, side: 'from' | 'to') => word && start + word[side];
  let [oldFrom, newFrom] = [start, start];
  for (const [one, other] of [...kept, [] as const]) {
    let [oldTo, newTo] = [placeOf(one, 'from') ?? oldEnd, placeOf(other, 'from') ?? newEnd];
    while (oldFrom < oldTo && newFrom < newTo && isSamePart(old[oldFrom], wanted[newFrom])) {
      oldFrom++;
      newFrom++;
    }
    while (oldTo > oldFrom && newTo > newFrom && isSamePart(old[oldTo - 1], wanted[newTo - 1])) {
      oldTo--;
      newTo--;
    }
    if (oldTo > oldFrom || newTo > newFrom)
      stretches.push({ old: [oldFrom, oldTo], wanted: [newFrom, newTo] });
    [oldFrom, newFrom] = [placeOf(one, 'to') ?? oldTo, placeOf(other, 'to') ?? newTo];
  }
  const [first, last] = [stretches[0], stretches.at(-1)];
  if (!first || !last || stretches.length * old.length < MOST_LETTERS_COPIED) return stretches;
  return [{ old: [first.old[0], last.old[1]], wanted: [first.wanted[0], last.wanted[1]] }];
}

/** The editor copies the whole line for each change: a thousand of them in a line of 200 KB take it more than a second. */
const MOST_LETTERS_COPIED = 50_000_000;

const isBlank = (part: Part | undefined) => typeof part === 'string' && part.trim() === '';

const lengthOf = (parts: readonly Part[]) =>
  parts.reduce((length, part) => length + (typeof part === 'string' ? part.length : 1), 0);

const nodesAt = (editor: SlateEditor, path: Path) =>
  (editor.api.node(path) as unknown as [RichTextElement])[0].children;

/** The nodes of a line, each with its index and the place at which it begins. */
function* placesOf(
  nodes: readonly RichTextNode[],
): Generator<[node: RichTextNode, index: number, at: number]> {
  let at = 0;
  for (const [index, node] of nodes.entries()) {
    yield [node, index, at];
    at += isRichTextLeaf(node) ? node.text.length : 1;
  }
}

function removeParts(
  editor: SlateEditor,
  line: Path,
  nodes: readonly RichTextNode[],
  from: number,
  to: number,
): void {
  for (const [node, index, at] of [...placesOf(nodes)].reverse()) {
    const path = [...line, index];
    if (!isRichTextLeaf(node)) {
      if (at >= from && at < to) editor.tf.removeNodes({ at: path });
      continue;
    }
    const offset = Math.max(from - at, 0);
    const text = node.text.slice(offset, Math.max(to - at, 0));
    if (text) editor.tf.apply({ type: 'remove_text', path, offset, text });
  }
}

/** Letters get the marks of those before them. */
function insertParts(editor: SlateEditor, line: Path, from: number, parts: readonly Part[]): void {
  const places = [...placesOf(nodesAt(editor, line))];
  const [node, index, at] =
    places.find(
      ([each, , start]) => isRichTextLeaf(each) && from >= start && from <= start + each.text.length,
    ) ?? [];
  const { text = '', ...marks } = (node ?? {}) as Partial<RichTextLeaf>;
  const nodes: RichTextNode[] = [];
  for (const part of parts) {
    const last = nodes.at(-1);
    if (typeof part !== 'string') nodes.push(part);
    else if (last && isRichTextLeaf(last)) last.text += part;
    else nodes.push({ ...marks, text: part });
  }
  if (index === undefined || at === undefined) {
    insertBlocks(editor, [...line, places.filter(([, , start]) => start < from).length], nodes);
    return;
  }
  const [path, offset] = [[...line, index], from - at];
  const [first, ...others] = nodes;
  if (first && isRichTextLeaf(first) && others.length === 0) {
    editor.tf.apply({ type: 'insert_text', path, offset, text: first.text });
    return;
  }
  if (offset < text.length)
    editor.tf.apply({ type: 'split_node', path, position: offset, properties: marks });
  insertBlocks(editor, [...line, index + 1], nodes);
}

/** For a line that has the right letters. */
export function changeMarks(editor: SlateEditor, line: Path, next: readonly RichTextNode[]): void {
  const runs = [...placesOf(next)].filter(([node]) => isRichTextLeaf(node) && node.text !== '');
  // From the end, so that the places of those before stay what they are.
  for (const [node, index, at] of [...placesOf(nodesAt(editor, line))].reverse()) {
    if (!isRichTextLeaf(node)) continue;
    const { text, ...marks } = node;
    let [end, length] = [text.length, text.length];
    while (end > 0 && runs.length > 0) {
      const [run, , runAt] = runs.at(-1) as [RichTextLeaf, number, number];
      const start = Math.max(runAt - at, 0);
      if (start >= end) {
        runs.pop();
        continue;
      }
      if (!hasSameMarks(node, run)) {
        const split = (position: number) => {
          editor.tf.apply({ type: 'split_node', path: [...line, index], position, properties: marks });
          length = position;
        };
        if (end < length) split(end);
        if (start > 0) split(start);
        changeProperties(editor, [...line, start > 0 ? index + 1 : index], node as never, { ...run, text });
      }
      end = start;
    }
  }
}

function hasSameMarks(one: RichTextLeaf, other: RichTextLeaf): boolean {
  return identityOf({ ...one, text: '.' }) === identityOf({ ...other, text: '.' });
}

/** Every element below a node, itself included. */
export function* elementsOf(
  nodes: readonly RichTextNode[],
  parent: Path = [],
): Generator<[RichTextElement, Path]> {
  for (const [index, node] of nodes.entries()) {
    if (!isRichTextElement(node)) continue;
    const path = [...parent, index];
    yield [node, path];
    yield* elementsOf(node.children, path);
  }
}

export function findBlock(editor: SlateEditor, id: string): [RichTextElement, Path] | undefined {
  return elementsOf(editor.children as unknown as RichTextValue).find(([node]) => node.id === id);
}
