import { type Path, type Point, RangeApi, type SlateEditor, type TElement, TextApi } from 'platejs';
import { createSearchQueryRegex } from '#shared/search-query.ts';

export interface NoteSearchMatch {
  anchor: Point;
  /** Just after the last matched character. */
  focus: Point;
  blockPath: Path;
  indexInBlock: number;
}

/** A block that holds text itself, and is searched as one piece of text. */
export function isTextBlock(editor: SlateEditor, node: TElement): boolean {
  if (editor.api.isVoid(node) || editor.api.isInline(node)) return false;
  const first = node.children[0];
  return first !== undefined && (TextApi.isText(first) || editor.api.isInline(first as TElement));
}

/** In the order of the document; none for an empty query. */
export function findNoteMatches(editor: SlateEditor, query: string): NoteSearchMatch[] {
  return query === '' ? [] : searchNodes(editor, editor.children as TElement[], [], query);
}

function searchNodes(
  editor: SlateEditor,
  nodes: readonly TElement[],
  parent: Path,
  query: string,
): NoteSearchMatch[] {
  return nodes.flatMap((node, index) => {
    if (TextApi.isText(node) || editor.api.isVoid(node)) return [];
    const path = [...parent, index];
    if (isTextBlock(editor, node)) return findBlockMatches(editor, node, path, query);
    return searchNodes(editor, node.children as TElement[], path, query);
  });
}

interface SearchedLeaf {
  path: Path;
  start: number;
  length: number;
}

export function findBlockMatches(
  editor: SlateEditor,
  block: TElement,
  blockPath: Path,
  query: string,
): NoteSearchMatch[] {
  if (query === '') return [];
  const { text, leaves } = readBlock(editor, block, blockPath);
  const matches: NoteSearchMatch[] = [];
  for (const match of text.matchAll(createSearchQueryRegex(query))) {
    const start = match.index;
    const end = start + match[0].length;
    const first = leaves.find((leaf) => leaf.start + leaf.length > start);
    const last = leaves.findLast((leaf) => leaf.start < end);
    if (!first || !last) continue;
    matches.push({
      anchor: { path: first.path, offset: start - first.start },
      focus: { path: last.path, offset: end - last.start },
      blockPath,
      indexInBlock: matches.length,
    });
  }
  return matches;
}

function readBlock(
  editor: SlateEditor,
  block: TElement,
  blockPath: Path,
): { text: string; leaves: SearchedLeaf[] } {
  let text = '';
  const leaves: SearchedLeaf[] = [];
  const read = (node: TElement, path: Path): void => {
    for (const [index, child] of node.children.entries()) {
      const childPath = [...path, index];
      if (TextApi.isText(child)) {
        leaves.push({ path: childPath, start: text.length, length: child.text.length });
        text += child.text;
      } else if (editor.api.isVoid(child as TElement)) {
        // No query holds a line break, so no match runs across a formula or a chip.
        text += '\n';
      } else {
        read(child as TElement, childPath);
      }
    }
  };
  read(block, blockPath);
  return { text, leaves };
}

/** Replaces all of them as one step for undo, the last one first so that the places of the others hold. */
export function replaceNoteMatches(
  editor: SlateEditor,
  matches: readonly NoteSearchMatch[],
  replacement: string,
): number {
  editor.tf.withNewBatch(() => {
    editor.tf.withoutNormalizing(() => {
      for (const { anchor, focus } of matches.toReversed()) {
        if (!RangeApi.isCollapsed({ anchor, focus })) editor.tf.delete({ at: { anchor, focus } });
        if (replacement !== '') editor.tf.insertText(replacement, { at: anchor });
      }
    });
  });
  return matches.length;
}
