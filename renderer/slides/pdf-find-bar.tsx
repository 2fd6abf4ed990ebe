/*
 * Search bar laid over the PDF: it keeps the query itself, sends each change to the viewer's
 * `find` action, and shows the match figures that come back through `state`.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PdfViewerActions, PdfViewerState } from '../pdf-viewer/viewer-state.ts';
import { TranscriptSearchBar } from '../search/transcript-search-bar.tsx';

/**
 * `findCurrentMatch` counts from 1 and the bar from 0: 3 becomes 2, while 0 stays 0 instead of
 * becoming -1.
 */
export function PdfFindBar({
  state,
  actions,
  onClose,
}: {
  state: PdfViewerState;
  actions: PdfViewerActions;
  onClose: () => void;
}) {
  const { t } = useTranslation('slideViewer');
  const [query, setQuery] = useState('');
  return (
    <TranscriptSearchBar
      className="absolute top-3 right-5 z-20 max-w-[calc(100%-2.5rem)]"
      placeholder={t('searchPlaceholder')}
      query={query}
      onQueryChange={(next) => {
        setQuery(next);
        actions.find(next);
      }}
      totalMatchCount={state.findMatchCount}
      currentMatchIndex={Math.max(0, state.findCurrentMatch - 1)}
      onNext={() => actions.find(query, { type: 'again' })}
      onPrev={() => actions.find(query, { type: 'again', findPrevious: true })}
      onClose={onClose}
    />
  );
}
