import type { SlateEditor } from 'platejs';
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
  editor.tf.insertNodes(structuredClone(nodes) as never, { at: path });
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
    changeText(editor, path, now.children, children);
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

/** The same for what stands inside one line: runs of text, links, chips. */
function changeText(
  editor: SlateEditor,
  parent: Path,
  now: readonly RichTextNode[],
  next: readonly RichTextNode[],
): void {
  const isSame = (one: RichTextNode | undefined, other: RichTextNode | undefined) =>
    one && other && isRichTextLeaf(one) === isRichTextLeaf(other) && identityOf(one) === identityOf(other);
  let start = 0;
  while (start < now.length && isSame(now[start], next[start])) start++;
  let [oldEnd, newEnd] = [now.length, next.length];
  while (oldEnd > start && newEnd > start && isSame(now[oldEnd - 1], next[newEnd - 1])) {
    oldEnd--;
    newEnd--;
  }
  const [old, wanted] = [now[start], next[start]];
  const isOne = oldEnd - start === 1 && newEnd - start === 1;
  if (isOne && old && wanted && isRichTextLeaf(old) && isRichTextLeaf(wanted) && hasSameMarks(old, wanted)) {
    changeLetters(editor, [...parent, start], old.text, wanted.text);
    return;
  }
  for (let index = oldEnd - 1; index >= start; index--) editor.tf.removeNodes({ at: [...parent, index] });
  if (newEnd > start) insertBlocks(editor, [...parent, start], next.slice(start, newEnd));
}

function hasSameMarks(one: RichTextLeaf, other: RichTextLeaf): boolean {
  return identityOf({ ...one, text: '.' }) === identityOf({ ...other, text: '.' });
}

function changeLetters(editor: SlateEditor, path: Path, now: string, next: string): void {
  let start = 0;
  while (start < now.length && now[start] === next[start]) start++;
  if (isInsideCharacter(now, start) || isInsideCharacter(next, start)) start--;
  let end = 0;
  const most = Math.min(now.length, next.length) - start;
  while (end < most && now[now.length - 1 - end] === next[next.length - 1 - end]) end++;
  if (isInsideCharacter(now, now.length - end) || isInsideCharacter(next, next.length - end)) end--;
  const removed = now.slice(start, now.length - end);
  const added = next.slice(start, next.length - end);
  if (removed) editor.tf.apply({ type: 'remove_text', path, offset: start, text: removed });
  if (added) editor.tf.apply({ type: 'insert_text', path, offset: start, text: added });
}

/** Half an emoji is no letter: the shared document would make two question marks of it. */
function isInsideCharacter(text: string, index: number): boolean {
  return /^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(index - 1, index + 1)) && index > 0;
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
