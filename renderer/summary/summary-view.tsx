import { useTranslation } from 'react-i18next';
import { SummaryAutosaveIndicator } from '#renderer/documents/autosave-indicator.tsx';
import { useWrittenText } from '#renderer/documents/open-texts.tsx';
import { useTakenOverText } from '#renderer/documents/taken-over-text.ts';
import { SUMMARY } from '#renderer/documents/text-kinds.ts';
import { NoteEditor } from '#renderer/editor/note-editor.tsx';
import { WrittenByOthers } from '#renderer/kit/picture.tsx';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { isEmptyRichTextValue } from '#shared/rich-text/value.ts';
import type { Place } from './controls/placed.tsx';
import { SummaryActions } from './controls/summary-actions.tsx';
import { SummaryActionsMenu } from './controls/summary-actions-menu.tsx';
import { SummaryControlsProvider, useSummaryControls } from './controls/summary-controls-context.tsx';
import { SummaryStatusPill } from './controls/summary-status-pill.tsx';
import { SpeakerStats } from './speaker-stats.tsx';
import { StreamedSummary } from './streamed-summary.tsx';

interface SummaryViewProps {
  noteId: string;
  /** For what starts a summary, and tells how it goes. */
  controlsPlace?: Place;
  /** For the options of a summary that is there. */
  menuPlace?: Place;
  /** Off where the page tells it of all texts of the note. */
  showAutosaveIndicator?: boolean;
}

/** A note's summary: read, changed, and made. */
export function SummaryView({ noteId, ...screen }: SummaryViewProps) {
  const { shown } = useWrittenText(SUMMARY, noteId);
  if (!shown) return null;
  // One that the user empties stays to be written in until it is left.
  const isEmpty = isEmptyRichTextValue(shown.value);
  return (
    <SummaryControlsProvider key={noteId} noteId={noteId} hasSummary={!isEmpty}>
      <WrittenByOthers value>
        <SummaryScreen isEmpty={isEmpty} {...screen} />
      </WrittenByOthers>
    </SummaryControlsProvider>
  );
}

function SummaryScreen({
  isEmpty,
  controlsPlace,
  menuPlace,
  showAutosaveIndicator = true,
}: Omit<SummaryViewProps, 'noteId'> & { isEmpty: boolean }) {
  const { t } = useTranslation('transcript');
  const { noteId, status, isSummarizing, availableSources } = useSummaryControls();
  if (isEmpty && !isSummarizing) {
    const hasSources = availableSources.length > 0;
    return (
      <>
        <p className="grid min-h-40 place-content-center text-center text-muted-foreground text-sm">
          {t(hasSources ? 'summaryEmptyStateWithTranscript' : 'summaryEmptyStateNoTranscript')}
        </p>
        <SummaryActions place={controlsPlace} />
      </>
    );
  }
  const isReadingSlides = status === 'recognizing_slide_text';
  return (
    <>
      <SpeakerStats noteId={noteId} />
      {isReadingSlides && <StatusShimmer className="mb-2 text-sm">{t('recognizingSlideText')}</StatusShimmer>}
      {isSummarizing ? (
        <StreamedSummary noteId={noteId} placeholder={isReadingSlides ? '' : t('summarizing')} />
      ) : (
        <SummaryEditor noteId={noteId} />
      )}
      {showAutosaveIndicator && <SummaryAutosaveIndicator noteId={noteId} />}
      <SummaryStatusPill place={controlsPlace} />
      <SummaryActionsMenu place={menuPlace} />
    </>
  );
}

function SummaryEditor({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  const { text, shown } = useWrittenText(SUMMARY, noteId);
  const takeOver = useTakenOverText(text);
  if (!shown || !text.value) return null;
  return (
    <NoteEditor
      editorId={`summary-${noteId}`}
      resetKey={`${noteId}:${shown.version}`}
      value={text.value}
      placeholder={t('summaryPlaceholder')}
      label={t('summaryTab')}
      // All of it is there at once, where the streamed one was.
      enableMarkdownStreaming
      onEditorReady={takeOver}
      onChange={(value) => text.change(value)}
    />
  );
}

/** Beside the note's text, for as long as there is something recorded and no summary. */
export function NoteTabSummaryControls({
  noteId,
  place,
  onSummarize,
}: {
  noteId: string;
  place?: Place;
  onSummarize: () => void;
}) {
  return (
    <SummaryControlsProvider key={noteId} noteId={noteId} onSummarize={onSummarize}>
      <SummaryActions place={place} />
    </SummaryControlsProvider>
  );
}
