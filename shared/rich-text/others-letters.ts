import { PointApi } from 'platejs';
import type { Descendant, Editor, InsertTextOperation, Path, RemoveTextOperation } from 'slate';
import type { XmlText, YEvent } from 'yjs';
import { findSharedIndex, lengthOf } from './shared-places.ts';

/**
 * Letters that others typed or deleted within one stretch of text, as the one change that this is. The binding would split
 * their line and join it again, and list every block of the note for that. Undefined for all else, and for letters at the
 * caret, which the binding puts behind it.
 */
export function readOthersLetters(
  [event, ...more]: readonly YEvent<XmlText>[],
  root: XmlText,
  { children, selection }: Editor,
): InsertTextOperation | RemoveTextOperation | undefined {
  if (!event || more.length > 0 || event.target === root || event.changes.keys.size > 0) return undefined;
  const [skipped, changed] = event.delta[0]?.retain ? event.delta : [undefined, event.delta[0]];
  if (!changed || event.delta.length !== (skipped ? 2 : 1) || skipped?.attributes) return undefined;
  const block = findShown(root, children, event.target);
  if (!block) return undefined;

  const from = skipped?.retain ?? 0;
  const { insert, delete: removed = 0, attributes = {} } = changed;
  let start = 0;
  for (const [index, node] of block.nodes.entries()) {
    const offset = from - start;
    const length = lengthOf(node);
    start += length;
    if (!('text' in node) || offset < 0 || offset + removed > length) continue;
    const path = [...block.path, index];
    if (removed > 0)
      return { type: 'remove_text', path, offset, text: node.text.slice(offset, offset + removed) };
    if (typeof insert !== 'string' || !hasMarks(node, attributes)) continue;
    const isAtCaret =
      selection &&
      [selection.anchor, selection.focus].some((point) => PointApi.equals(point, { path, offset }));
    return isAtCaret ? undefined : { type: 'insert_text', path, offset, text: insert };
  }
  return undefined;
}

function hasMarks({ text: _, ...marks }: { text: string }, attributes: Record<string, unknown>): boolean {
  const names = Object.keys(marks);
  return (
    names.length === Object.keys(attributes).length &&
    names.every((name) => (marks as Record<string, unknown>)[name] === attributes[name])
  );
}

/** The nodes that show a part of the document, and where they stand. */
export function findShown(
  root: XmlText,
  nodes: readonly Descendant[],
  text: XmlText,
): { path: Path; nodes: readonly Descendant[] } | undefined {
  if (text === root) return { path: [], nodes };
  const outer = text.parent && findShown(root, nodes, text.parent as XmlText);
  if (!outer) return undefined;
  let left = findSharedIndex(text);
  for (const [index, node] of outer.nodes.entries()) {
    if (left === 0 && 'children' in node) return { path: [...outer.path, index], nodes: node.children };
    left -= lengthOf(node);
    if (left < 0) return undefined;
  }
  return undefined;
}
