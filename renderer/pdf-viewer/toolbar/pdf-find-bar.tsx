/*
 * Connects the shared search bar to the viewer's search. The text lives here, while the match
 * counts come back through the viewer's state.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { TranscriptSearchBar } from '#renderer/foundation/find/transcript-search-bar.tsx';
import type { PdfViewerActions, PdfViewerState } from '../viewer-state.ts';

export function PdfFindBar({
  state,
  actions,
  onClose,
}: {
  /**
   * Its findCurrentMatch counts from 1, with 0 for none, but the bar's index counts from 0: 3
   * becomes 2, and 0 stays 0.
   */
  state: PdfViewerState;
  actions: PdfViewerActions;
  onClose: () => void;
}) {
  const { t } = useTranslation('slideViewer');
  const [query, setQuery] = useState('');
  return (
    <div className="absolute inset-x-0 top-0 flex h-11 justify-end border-b bg-background">
      <TranscriptSearchBar
        className="w-full max-w-96 justify-center rounded-none bg-transparent shadow-none"
        placeholder={t('searchPlaceholder')}
        query={query}
        onQueryChange={(next) => {
          setQuery(next);
          // Each change starts a new search; the next and previous buttons repeat the same query
          // with type "again".
          actions.find(next);
        }}
        totalMatchCount={state.findMatchCount}
        currentMatchIndex={Math.max(0, state.findCurrentMatch - 1)}
        onNext={() => actions.find(query, { type: 'again' })}
        onPrev={() => actions.find(query, { type: 'again', findPrevious: true })}
        onClose={onClose}
      />
    </div>
  );
}
