import type { Path, TElement, TNode } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import { NODE_TO_INDEX, NODE_TO_PARENT } from 'slate-dom';

/**
 * Where a node stands. The editor knows that of what it has drawn; for the rest the library's own search is slow
 * enough that pasting a text with many tables took half a minute.
 */
export const findPathsFast: OverrideEditor = ({ editor, api: { findPath } }) => ({
  api: {
    findPath(node, options) {
      if (options) return findPath(node, options);
      return drawnPath(editor as unknown as TElement, node) ?? search(editor.children, node, []);
    },
  },
});

function drawnPath(root: TNode, node: TNode): Path | undefined {
  const path: Path = [];
  for (let child = node; child !== root; ) {
    const parent = NODE_TO_PARENT.get(child as never) as TElement | undefined;
    const index = NODE_TO_INDEX.get(child as never);
    // The place may have changed since the last drawing.
    if (!parent || index === undefined || parent.children[index] !== child) return undefined;
    path.unshift(index);
    child = parent;
  }
  return path;
}

function search(nodes: readonly TNode[], target: TNode, parent: Path): Path | undefined {
  const index = nodes.findIndex((node) => contains(node, target));
  const node = nodes[index];
  if (!node) return undefined;
  const path = [...parent, index];
  return node === target ? path : search((node as TElement).children, target, path);
}

function contains(node: TNode, target: TNode): boolean {
  if (node === target) return true;
  const children = (node as Partial<TElement>).children;
  if (!children) return false;
  for (const child of children) if (contains(child, target)) return true;
  return false;
}
