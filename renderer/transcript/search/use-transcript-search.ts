import { type RefObject, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import {
  buildTranscriptSearchIndex,
  findMatchLocation,
  offsetKey,
  type TranscriptMatchLocation,
} from './search-index.ts';
import { type TranscriptReplace, useTranscriptReplace } from './use-transcript-replace.ts';

const QUERY_DEBOUNCE_MS = 200;
/** After a jump the list takes a few frames to draw the row of the match. */
const MARK_LOOKUP_FRAMES = 8;

export interface TranscriptSearch {
  isSearchOpen: boolean;
  query: string;
  /** The query that is marked and counted. */
  debouncedQuery: string;
  totalMatchCount: number;
  currentMatchIndex: number;
  /** -1 without matches. */
  currentGlobalMatchIndex: number;
  openSearch(): void;
  closeSearch(): void;
  toggleSearch(): void;
  setQuery(query: string): void;
  goToNextMatch(): void;
  goToPrevMatch(): void;
  getSegmentStartMatchId(sectionIndex: number, segmentIndex: number): number;
  getSectionFallbackStartMatchId(sectionIndex: number): number;
  getMatchLocation(matchIndex: number): TranscriptMatchLocation | null;
  /** The view that shows the rows puts here what brings the row of a match into its list. */
  ensureVisible: RefObject<((matchIndex: number) => void) | null>;
  replace: TranscriptReplace;
}

/** Finds a text in a note's transcript as the rows show it, translated where `targetLanguage` is given. */
export function useTranscriptSearch(
  entries: readonly TranscriptEntry[],
  targetLanguage: string | null,
  scrollArea: RefObject<HTMLElement | null>,
  noteId: string | null,
): TranscriptSearch {
  const [isSearchOpen, setIsSearchOpen] = useState(false);
  const [query, setQuery] = useState('');
  const [debouncedQuery, setDebouncedQuery] = useState('');
  const [matchIndex, setMatchIndex] = useState(0);
  const ensureVisible = useRef<((matchIndex: number) => void) | null>(null);
  const replace = useTranscriptReplace(noteId, query);

  useEffect(() => {
    const timer = setTimeout(() => setDebouncedQuery(query), QUERY_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [query]);

  const index = useMemo(
    () => buildTranscriptSearchIndex(entries, debouncedQuery, targetLanguage !== null),
    [entries, debouncedQuery, targetLanguage],
  );
  const { totalMatchCount } = index;
  // A search that finds something else begins again, within the same frame.
  const found = `${totalMatchCount} ${debouncedQuery}`;
  const [lastFound, setLastFound] = useState(found);
  if (found !== lastFound) {
    setLastFound(found);
    setMatchIndex(0);
  }
  const currentGlobalMatchIndex = totalMatchCount > 0 ? matchIndex : -1;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the same place in another query is another match
  useEffect(() => {
    if (currentGlobalMatchIndex < 0 || !scrollArea.current) return;
    ensureVisible.current?.(currentGlobalMatchIndex);
    return centerMark(scrollArea.current, currentGlobalMatchIndex);
  }, [currentGlobalMatchIndex, debouncedQuery, scrollArea]);

  const closeReplace = replace.close;
  const closeSearch = useCallback(() => {
    setIsSearchOpen(false);
    setQuery('');
    setDebouncedQuery('');
    setMatchIndex(0);
    closeReplace();
  }, [closeReplace]);
  const step = (distance: number) => {
    if (totalMatchCount > 0) setMatchIndex((matchIndex + distance + totalMatchCount) % totalMatchCount);
  };
  const getters = useMemo(
    () => ({
      getSegmentStartMatchId: (section: number, segment: number) =>
        index.segmentOffsets.get(offsetKey(section, segment)) ?? 0,
      getSectionFallbackStartMatchId: (section: number) => index.fallbackOffsets.get(section) ?? 0,
      getMatchLocation: (match: number) => findMatchLocation(index, match),
    }),
    [index],
  );
  return {
    isSearchOpen,
    query,
    debouncedQuery,
    totalMatchCount,
    currentMatchIndex: matchIndex,
    currentGlobalMatchIndex,
    openSearch: () => setIsSearchOpen(true),
    closeSearch,
    toggleSearch: () => (isSearchOpen ? closeSearch() : setIsSearchOpen(true)),
    setQuery,
    goToNextMatch: () => step(1),
    goToPrevMatch: () => step(-1),
    ...getters,
    ensureVisible,
    replace,
  };
}

/** Scrolls to the mark with this number once it is drawn; the answer gives up looking for it. */
function centerMark(area: HTMLElement, matchId: number): () => void {
  let looks = 0;
  let frame = requestAnimationFrame(function look() {
    const mark = area.querySelector(`[data-search-match-id="${matchId}"]`);
    if (!mark) {
      if (looks++ < MARK_LOOKUP_FRAMES) frame = requestAnimationFrame(look);
      return;
    }
    const { top, height } = mark.getBoundingClientRect();
    const offset = top - area.getBoundingClientRect().top + area.scrollTop;
    area.scrollTo({ top: offset - area.clientHeight / 2 + height / 2, behavior: 'smooth' });
  });
  return () => cancelAnimationFrame(frame);
}
