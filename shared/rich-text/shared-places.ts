import { RangeApi } from 'platejs';
import type { Descendant, Path, Point, Range } from 'slate';
import {
  ContentType,
  createAbsolutePositionFromRelativePosition,
  createRelativePositionFromTypeIndex,
  type Doc,
  type Item,
  type RelativePosition,
  XmlText,
} from 'yjs';

/** A node's place in the document: the shared text that holds it, and where in that it begins. */
interface SharedPlace {
  text: XmlText;
  start: number;
  node: Descendant | undefined;
}

/**
 * Finds a node's place without writing out what stands around it. The binding's own way lists every block of the
 * note for that, several times for each letter.
 */
export function findSharedPlace(
  root: XmlText,
  nodes: readonly Descendant[],
  path: Path,
): SharedPlace | undefined {
  const [index = 0, ...inner] = path;
  let start = 0;
  for (let before = 0; before < index; before++) start += lengthOf(nodes[before]);
  const node = nodes[index];
  if (inner.length === 0) return { text: root, start, node };
  const text = embeddedAt(root, start);
  return text && node && 'children' in node ? findSharedPlace(text, node.children, inner) : undefined;
}

/** How much room a node takes among its neighbours. */
export function lengthOf(node: Descendant | undefined): number {
  return node && 'text' in node ? node.text.length : 1;
}

function embeddedAt(text: XmlText, index: number): XmlText | undefined {
  let left = index;
  for (let item: Item | null = text._start; item; item = item.right) {
    if (item.deleted || !item.countable) continue;
    if (left < item.length) {
      const type = item.content instanceof ContentType && item.content.type;
      return type instanceof XmlText ? type : undefined;
    }
    left -= item.length;
  }
  return undefined;
}

/** Where a text begins in the one that it is part of. */
export function findSharedIndex(text: XmlText): number {
  let index = 0;
  for (let item = text._item?.left ?? null; item; item = item.left)
    if (!item.deleted && item.countable) index += item.length;
  return index;
}

/** Keeps its place between two letters, whatever is written around them. */
export interface SharedRange {
  anchor: RelativePosition;
  focus: RelativePosition;
}

export function toSharedRange(
  root: XmlText,
  nodes: readonly Descendant[],
  range: Range,
): SharedRange | undefined {
  const toPosition = ({ path, offset }: Point) => {
    const place = findSharedPlace(root, nodes, path);
    // Behind the last letter it stays with that one.
    const side = offset === lengthOf(place?.node) ? -1 : 0;
    return place && createRelativePositionFromTypeIndex(place.text, place.start + offset, side);
  };
  const anchor = toPosition(range.anchor);
  const focus = RangeApi.isCollapsed(range) ? anchor : toPosition(range.focus);
  return anchor && focus && { anchor, focus };
}

/** Whether the texts that it lies in are still part of the document. */
export function isInDocument({ anchor, focus }: SharedRange, doc: Doc): boolean {
  return [anchor, focus].every((position) => {
    let text = createAbsolutePositionFromRelativePosition(position, doc)?.type;
    if (!text) return false;
    while (text._item) {
      if (text._item.deleted) return false;
      text = text._item.parent as typeof text;
    }
    return true;
  });
}
