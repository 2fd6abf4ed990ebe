import { useTranslation } from 'react-i18next';
import { HighlightedText, splitTextByQuery } from '#renderer/editor/search/highlighted-text.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import type { TranscriptSearch } from '../search/use-transcript-search.ts';
import { getSegmentDisplayText, isSegmentAt, paragraphsOf } from './rows.ts';

/** The search as rows need it; without a query nothing is marked. */
export type RowSearch = Pick<
  TranscriptSearch,
  'debouncedQuery' | 'getSegmentStartMatchId' | 'getSectionFallbackStartMatchId' | 'currentGlobalMatchIndex'
>;

interface Place {
  sectionIndex: number;
  /** Of the row's first segment in its entry. */
  startSegmentIndex: number;
  search: RowSearch;
}

/** What a row says, segment by segment; a press on one plays it. */
export function SegmentsText({
  segments,
  showOriginal,
  currentTimeMs,
  onSeek,
  activeClassName,
  sectionIndex,
  startSegmentIndex,
  search,
}: Place & {
  segments: readonly TranscriptSegment[];
  showOriginal: boolean;
  currentTimeMs: number;
  /** Only with a recording that can be played. */
  onSeek: ((ms: number) => void) | undefined;
  activeClassName: string;
}) {
  return segments.map((segment, index) => {
    const text = getSegmentDisplayText(segment, showOriginal);
    if (!text) return null;
    const key = `${segment.start}|${index}`;
    const marked = (
      <HighlightedText
        text={text}
        query={search.debouncedQuery}
        startingMatchId={search.getSegmentStartMatchId(sectionIndex, startSegmentIndex + index)}
        currentGlobalMatchIndex={search.currentGlobalMatchIndex}
      />
    );
    if (!onSeek) return <span key={key}>{marked} </span>;
    const isActive = isSegmentAt(segment, currentTimeMs);
    const seek = () => onSeek(Math.max(0, segment.start));
    return (
      <span key={key}>
        {/* biome-ignore lint/a11y/useSemanticElements: a button's text couldn't flow, nor be selected */}
        <span
          role="button"
          tabIndex={0}
          aria-current={isActive || undefined}
          className={cn(
            'rounded-xs box-decoration-clone outline-none transition-colors hover:bg-foreground/6 focus-visible:ring-2 focus-visible:ring-ring',
            isActive && activeClassName,
          )}
          onClick={() => {
            // Whoever has just selected some words wants to copy them.
            if (document.getSelection()?.isCollapsed !== false) seek();
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' && event.key !== ' ') return;
            event.preventDefault();
            seek();
          }}
        >
          {marked}
        </span>{' '}
      </span>
    );
  });
}

/** A text without times, line by line. */
export function ParagraphsText({
  text,
  sectionIndex,
  search,
}: Omit<Place, 'startSegmentIndex'> & { text: string }) {
  const { t } = useTranslation('transcript');
  const paragraphs = paragraphsOf(text);
  if (paragraphs.length === 0) return <span className="text-muted-foreground">{t('emptyTranscript')}</span>;
  const { debouncedQuery, currentGlobalMatchIndex } = search;
  let matchId = search.getSectionFallbackStartMatchId(sectionIndex);
  return paragraphs.map((paragraph, index) => {
    const startingMatchId = matchId;
    matchId += splitTextByQuery(paragraph, debouncedQuery, 0).matchCount;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a paragraph is its place
      <p key={index}>
        <HighlightedText
          text={paragraph}
          query={debouncedQuery}
          startingMatchId={startingMatchId}
          currentGlobalMatchIndex={currentGlobalMatchIndex}
        />
      </p>
    );
  });
}
