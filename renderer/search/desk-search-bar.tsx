/*
 * Fits a search state to the props of the transcript search bar, renaming its setter and its two
 * moves, and takes away the bar's own frame so that it lies flat in a panel.
 */
import type { ComponentProps } from 'react';
import { TranscriptSearchBar } from './transcript-search-bar.tsx';

export type SearchState = Omit<
  ComponentProps<typeof TranscriptSearchBar>,
  'onQueryChange' | 'onNext' | 'onPrev' | 'onClose' | 'className' | 'replace'
> & {
  setQuery: (query: string) => void;
  goToNextMatch: () => void;
  goToPrevMatch: () => void;
  /**
   * Declared again so that it may be undefined outright; the bar then gets no `replace` prop at
   * all, just as an empty placeholder is left out.
   */
  replace?: ComponentProps<typeof TranscriptSearchBar>['replace'] | undefined;
};

/** The find bar as a row of a panel. */
export function DeskSearchBar({
  search,
  onClose,
  placeholder,
}: {
  search: SearchState;
  onClose: () => void;
  placeholder?: string;
}) {
  return (
    <TranscriptSearchBar
      query={search.query}
      onQueryChange={search.setQuery}
      totalMatchCount={search.totalMatchCount}
      currentMatchIndex={search.currentMatchIndex}
      onNext={search.goToNextMatch}
      onPrev={search.goToPrevMatch}
      onClose={onClose}
      {...(placeholder && { placeholder })}
      {...(search.replace && { replace: search.replace })}
      className="w-full rounded-none bg-transparent p-0 shadow-none!"
    />
  );
}
