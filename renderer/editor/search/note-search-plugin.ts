/*
 * Holds the query and the current match as plugin options and turns them into decorated ranges
 * when the editor decorates its nodes. Each text block is searched on its own, straight from its
 * present content, so no list of matches has to be kept in step with edits.
 */
import type { PluginConfig } from 'platejs';
import { type Path, PathApi, type TElement } from 'platejs';
import { createTPlatePlugin } from 'platejs/react';
import { findBlockMatches, isTextBlock } from './note-matches.ts';

export interface CurrentNoteMatch {
  blockPath: Path;
  indexInBlock: number;
}

type NoteSearchConfig = PluginConfig<'noteSearch', { query: string; current: CurrentNoteMatch | undefined }>;

/** Marks the matches of a search in the document. After setting its options ask the editor to decorate again. */
export const NoteSearchPlugin = createTPlatePlugin<NoteSearchConfig>({
  key: 'noteSearch',
  options: { query: '', current: undefined },
  decorate: ({ editor, entry: [node, path], getOptions }) => {
    const { query, current } = getOptions();
    // The empty path is the editor itself; blocks that only hold other blocks are left to their
    // children.
    if (query === '' || !('children' in node) || path.length === 0 || !isTextBlock(editor, node as TElement))
      return [];
    return findBlockMatches(editor, node as TElement, path, query).map(({ anchor, focus, indexInBlock }) => ({
      anchor,
      focus,
      noteSearchMatch: true,
      noteSearchCurrent:
        current !== undefined &&
        current.indexInBlock === indexInBlock &&
        PathApi.equals(current.blockPath, path),
    }));
  },
});
