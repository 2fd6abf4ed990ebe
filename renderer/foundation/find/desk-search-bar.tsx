/*
 * Connects the search that a screen holds to TranscriptSearchBar. SearchState is the bar's props
 * with the callbacks under other names, and SearchBar maps them back, while DeskSearchBar only
 * adds the look of a panel's row.
 */
import type { ComponentProps } from 'react';
import { TranscriptSearchBar } from './transcript-search-bar.tsx';

/**
 * Derived by leaving props out, so a new prop of the bar becomes part of this type by itself, but
 * SearchBar has to pass it on by hand.
 */
export type SearchState = Omit<
  ComponentProps<typeof TranscriptSearchBar>,
  'onQueryChange' | 'onNext' | 'onPrev' | 'onClose' | 'className' | 'replace'
> & {
  setQuery: (query: string) => void;
  goToNextMatch: () => void;
  goToPrevMatch: () => void;
  /**
   * May be undefined outright; SearchBar then leaves the prop out.
   */
  replace?: ComponentProps<typeof TranscriptSearchBar>['replace'] | undefined;
};

interface SearchBarProps {
  search: SearchState;
  onClose: () => void;
  placeholder?: string;
  className?: string;
}

/** The find bar as a row of a panel. */
export function DeskSearchBar(props: Omit<SearchBarProps, 'className'>) {
  return <SearchBar {...props} className="w-full rounded-none bg-transparent p-0 shadow-none!" />;
}

/** The find bar of a search that a screen holds. */
export function SearchBar({ search, onClose, placeholder, className }: SearchBarProps) {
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
      className={className}
    />
  );
}
