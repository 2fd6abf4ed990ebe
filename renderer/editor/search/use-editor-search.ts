/*
 * Runs find and replace for the note editor found inside an element, and hands its state and
 * actions to a find bar. The typed query settles after a short delay; the settled one yields the
 * matches, and these drive the highlights, the scrolling and the count. A module-wide counter of
 * editor changes makes an open search look up its editor and matches again. Closing the search
 * lets go of the editor, and that in turn clears the highlights.
 */
import type { PlateEditor } from 'platejs/react';
import { type RefObject, useCallback, useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast, showToast, showToastWithAction } from '#renderer/kit/toast.tsx';
import { findNoteEditorIn, subscribeNoteEditors } from '../note-editor-registry.ts';
import { centerInScroller } from './center-in-scroller.ts';
import { findNoteMatches, type NoteSearchMatch, replaceNoteMatches } from './note-matches.ts';
import { NoteSearchPlugin } from './note-search-plugin.ts';

const QUERY_DEBOUNCE_MS = 200;
const UNDO_TOAST_DURATION_MS = 8000;
/** One offer to undo at a time: a newer replacement takes the place of the last. */
const REPLACE_TOAST_ID = 'note-replace-undo';
const NO_MATCHES: readonly NoteSearchMatch[] = [];

/** Counts the edits of all editors, so that a search knows when to look again. */
let registryVersion = 0;
// Subscribed once when the module loads and never released, so the count also goes on while no
// search is open.
subscribeNoteEditors(() => {
  registryVersion++;
});

/**
 * One constant function, since `useSyncExternalStore` subscribes anew whenever it is given
 * another.
 */
const unsubscribed = () => () => {};

export interface EditorReplace {
  isOpen: boolean;
  toggle(): void;
  close(): void;
  value: string;
  setValue(text: string): void;
  replaceAll(): void;
  isReplacing: false;
}

/** Find and replace in the editor that is shown inside the given element. */
export function useEditorSearch(scope: RefObject<Element | null>) {
  const [isSearchOpen, setIsSearchOpen] = useState(false);
  const [query, setQuery] = useState('');
  const [effectiveQuery, setEffectiveQuery] = useState('');
  const [matchIndex, setMatchIndex] = useState(0);
  const [isReplaceOpen, setIsReplaceOpen] = useState(false);
  const [replacement, setReplacement] = useState('');

  useEffect(() => {
    // Each key restarts the delay, so only a pause in typing starts a search. Closing empties both
    // queries at once, which leaves no timer behind.
    if (query === effectiveQuery) return;
    const timer = setTimeout(() => {
      setEffectiveQuery(query);
      setMatchIndex(0);
    }, QUERY_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [query, effectiveQuery]);

  // While the search is closed the snapshot stays at -1, so edits cause no new render here.
  const version = useSyncExternalStore(isSearchOpen ? subscribeNoteEditors : unsubscribed, () =>
    isSearchOpen ? registryVersion : -1,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version tells when to look again
  const found = useMemo(
    () => (isSearchOpen && scope.current ? findNoteEditorIn(scope.current) : undefined),
    [isSearchOpen, version, scope],
  );
  const editor = found?.editor;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version tells when the document changed
  const matches = useMemo(
    () => (editor ? findNoteMatches(editor, effectiveQuery) : NO_MATCHES),
    [editor, effectiveQuery, version],
  );
  // An edit can leave fewer matches than `matchIndex` reaches: with 3 left and an index of 5 this
  // gives 2. With none left, the inner minimum is -1 and the result 0, where `matches` holds
  // nothing.
  const currentMatchIndex = Math.max(0, Math.min(matchIndex, matches.length - 1));
  useHighlights(editor, effectiveQuery, matches[currentMatchIndex]);
  useScrollToCurrent(editor, effectiveQuery, currentMatchIndex, matches);

  const closeReplace = useCallback(() => {
    setIsReplaceOpen(false);
    setReplacement('');
  }, []);
  const closeSearch = useCallback(() => {
    setIsSearchOpen(false);
    setQuery('');
    setEffectiveQuery('');
    setMatchIndex(0);
    closeReplace();
  }, [closeReplace]);
  /** The user goes on writing where the search has led, if it was in the find bar that they ended it. */
  const leaveSearch = () => {
    const isInBar = document.activeElement?.closest('search') !== null;
    const match = matches[currentMatchIndex];
    closeSearch();
    if (!editor || !isInBar) return;
    // `focus` is the end of the match, so the caret lands just behind it. Without a match the
    // editor keeps the selection it had.
    if (match) editor.tf.select(match.focus);
    editor.tf.focus();
  };
  const step = (distance: number) => {
    // Wraps at both ends, counting from the clamped index. From the first of 5, a step back gives
    // (0 - 1 + 5) % 5 = 4; without the added length the remainder would be negative.
    if (matches.length > 0) setMatchIndex((currentMatchIndex + distance + matches.length) % matches.length);
  };

  const replaceAll = useReplaceAll(editor, effectiveQuery, replacement);
  // Undefined without an editor or in a read-only one, so there is no replacing there.
  const replace: EditorReplace | undefined =
    found && !found.readOnly
      ? {
          isOpen: isReplaceOpen,
          toggle: () => (isReplaceOpen ? closeReplace() : setIsReplaceOpen(true)),
          close: closeReplace,
          value: replacement,
          setValue: setReplacement,
          replaceAll,
          isReplacing: false,
        }
      : undefined;
  return {
    isSearchOpen,
    closeSearch,
    leaveSearch,
    toggleSearch: () => (isSearchOpen ? leaveSearch() : setIsSearchOpen(true)),
    query,
    setQuery,
    totalMatchCount: matches.length,
    currentMatchIndex,
    goToNextMatch: () => step(1),
    goToPrevMatch: () => step(-1),
    replace,
  };
}

function useHighlights(
  editor: PlateEditor | undefined,
  query: string,
  match: NoteSearchMatch | undefined,
): void {
  // Every edit builds new match objects with new path arrays. As a string the path compares by
  // value, so the effect below runs only when the place really changes; [2, 0] becomes "2.0" and
  // is split back into numbers.
  const blockPath = match?.blockPath.join('.');
  const indexInBlock = match?.indexInBlock;
  useEffect(() => {
    if (!editor) return;
    const current =
      blockPath === undefined || indexInBlock === undefined
        ? undefined
        : { blockPath: blockPath.split('.').map(Number), indexInBlock };
    editor.setOptions(NoteSearchPlugin, { query, current });
    editor.api.redecorate();
  }, [editor, query, blockPath, indexInBlock]);
  // Kept apart from the effect above so that the clearing happens only when the editor changes or
  // goes, not between two queries or matches.
  useEffect(() => {
    if (!editor) return;
    return () => {
      editor.setOptions(NoteSearchPlugin, { query: '', current: undefined });
      editor.api.redecorate();
    };
  }, [editor]);
}

function useScrollToCurrent(
  editor: PlateEditor | undefined,
  query: string,
  index: number,
  matches: readonly NoteSearchMatch[],
): void {
  // As a dependency this tells only none from some: the first match to appear is scrolled to,
  // while an edit that turns 3 matches into 4 leaves the view alone.
  const hasMatches = matches.length > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new query or match scrolls, an edit doesn't
  useEffect(() => {
    const match = matches[index];
    if (!editor || !match) return;
    const frame = requestAnimationFrame(() => {
      // The mark of the match may be drawn later still: its place in the text is known already.
      const range = editor.api.toDOMRange({ anchor: match.anchor, focus: match.focus });
      const element = range?.startContainer.parentElement;
      if (element) centerInScroller(element, range.getBoundingClientRect());
    });
    // A newer query or step drops a scroll that hasn't started yet.
    return () => cancelAnimationFrame(frame);
  }, [editor, query, index, hasMatches]);
}

function useReplaceAll(editor: PlateEditor | undefined, query: string, replacement: string): () => void {
  const { t } = useTranslation('transcript');
  return () => {
    if (!editor || query === '') return;
    // Searched at the moment of the call, so the points fit the document as it is now. The query
    // is the settled one, which can trail the field by the delay.
    const matches = findNoteMatches(editor, query);
    if (matches.length === 0) {
      showToast(t('replaceNoMatches'));
      return;
    }
    const total = replaceNoteMatches(editor, matches, replacement);
    // Slate puts a new `children` array in place with every change of content, so comparing
    // identity is enough to notice a later edit. Moving the caret doesn't count as one.
    const replaced = editor.children;
    const undo = () => {
      // Another edit has come since: undoing now would take that back instead.
      if (editor.children !== replaced) showErrorToast(t('undoReplaceFailed'));
      else editor.tf.undo();
    };
    showToastWithAction(t('replaceAllDone', { total }), t('undoReplace'), undo, {
      id: REPLACE_TOAST_ID,
      duration: UNDO_TOAST_DURATION_MS,
    });
  };
}
