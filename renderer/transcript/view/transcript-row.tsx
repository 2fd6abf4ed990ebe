import i18next from 'i18next';
import { type HTMLAttributes, memo, useId, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { controlsOf } from '#renderer/kit/controls-of.ts';
import { isInOverlay } from '#renderer/kit/return-focus.ts';
import { languageLabel } from '#shared/texts/language-name.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { getTranscriptEntrySpeaker } from '#shared/transcript/speakers.ts';
import {
  buildGroupedTranscriptEntry,
  formatRelativeTime,
  getOriginalText,
  getTranslatedText,
} from '#shared/transcript/text.ts';
import { SpeakerName, type SpeakerView } from '../speakers/speaker-name.tsx';
import { EditableSegments } from './editable-segments.tsx';
import { RowControls } from './row-controls.tsx';
import { ParagraphsText, type RowSearch, SegmentsText } from './row-text.tsx';
import { getTranscriptEntryStartMs, rowStartMs, type TranscriptRow } from './rows.ts';

export type TimestampStyle = 'pill' | 'quiet';

/** What rows ask of the view. The same object for all of them, and for as long as nothing changes. */
export interface RowActions {
  /** Without a recording that can be played: nothing. */
  seek: ((ms: number) => void) | undefined;
  /** Without an open note: nothing. */
  addToNote: ((ms: number) => void) | undefined;
  save(entry: TranscriptEntry, segments: TranscriptSegment[]): Promise<void>;
  edit(row: TranscriptRow | null): void;
  requestDelete(entry: TranscriptEntry): void;
}

const HANGUL = /[\uac00-\ud7af]/;

interface RowProps {
  row: TranscriptRow;
  actions: RowActions;
  search: RowSearch;
  /** The playback's position, for the row that it is in; -1 for all others. */
  currentTimeMs: number;
  isEditing: boolean;
  isFocused: boolean;
  lectureLanguage: string | undefined;
  timestampStyle: TimestampStyle;
  /** Of the row's speaker, if it has one. */
  speaker: SpeakerView | undefined;
}

function languageName(code: string | undefined): string {
  if (!code) return 'Original';
  if (code === 'auto') return i18next.t('autoDetectLanguage', { ns: 'transcript' });
  return languageLabel(code, i18next.language);
}

/**
 * Whether the pointer is over the row, or the keyboard in it: only then it has its controls. They are most of what a
 * row draws, and quick scrolling draws dozens of rows for each frame.
 */
function useReached() {
  const [isReached, setIsReached] = useState(false);
  const reach: HTMLAttributes<HTMLElement> = {
    onPointerEnter: () => setIsReached(true),
    onPointerLeave: ({ currentTarget }) => setIsReached(currentTarget.contains(document.activeElement)),
    onFocus: () => setIsReached(true),
    onBlur: ({ currentTarget, relatedTarget }) =>
      setIsReached(
        currentTarget.contains(relatedTarget) ||
          currentTarget.matches(':hover') ||
          // A question that a control asks hands the focus back to it.
          (relatedTarget !== null && isInOverlay(relatedTarget)),
      ),
  };
  return { isReached, reach };
}

/** One row of the transcript: what one speaker said in one go, or a whole entry where nobody is named. */
export const TranscriptRowView = memo(function TranscriptRowView(props: RowProps) {
  const { row, actions, search, isEditing, speaker } = props;
  const { isReached, reach } = useReached();
  const [isOriginalWanted, setIsOriginalWanted] = useState(false);
  const headId = useId();
  const { section, group, sectionIndex } = row;
  const shown = group ? buildGroupedTranscriptEntry(section, group) : section;
  const segments = shown.segments ?? [];
  const start = rowStartMs(row);
  const translation = getTranslatedText(shown);
  // Marks are counted in what is shown first.
  const showOriginal = isOriginalWanted && search.debouncedQuery === '';
  const canEdit = segments.length > 0 && (row.canEditGroup || !group);
  const hasTranslation = Boolean(translation) && Boolean(shown.targetLanguage);

  const time = (
    <span
      className={cn(
        'shrink-0 text-muted-foreground text-xs tabular-nums',
        !speaker && props.timestampStyle === 'pill' && 'rounded-full bg-muted px-2 py-0.5',
      )}
    >
      {formatRelativeTime(start ?? 0)}
    </span>
  );
  return (
    <div
      data-transcript-row
      {...reach}
      {...controlsOf(headId)}
      // Its controls can be reached by keyboard, also where nothing else in it can.
      tabIndex={actions.seek || speaker ? undefined : 0}
      className={cn(
        'rounded-md px-3 py-1.5 outline-none transition-colors duration-500 focus-visible:ring-2 focus-visible:ring-ring',
        props.isFocused && 'bg-primary/12',
      )}
    >
      <div className="flex h-6 items-center gap-2">
        {/* With room for the controls: what can be pressed here must not move away when the pointer brings them. */}
        <span id={headId} className="flex min-w-0 max-w-[calc(100%-84px)] items-center gap-2">
          {speaker && <SpeakerName speaker={speaker} />}
          {time}
        </span>
        {(isReached || isEditing) && (
          <RowControls
            onAddToNote={actions.addToNote && start !== null ? () => actions.addToNote?.(start) : undefined}
            otherLanguage={
              hasTranslation
                ? languageName(showOriginal ? shown.targetLanguage : props.lectureLanguage)
                : undefined
            }
            onToggleTranslation={() => setIsOriginalWanted(!isOriginalWanted)}
            isEditing={isEditing}
            onEdit={canEdit ? () => actions.edit(row) : undefined}
            onEditDone={() => actions.edit(null)}
            onDelete={() => actions.requestDelete(section)}
            onPlay={actions.seek && (() => actions.seek?.(getTranscriptEntryStartMs(shown) ?? 0))}
          />
        )}
      </div>
      <div
        className={cn(
          'select-text text-sm leading-6 [overflow-wrap:anywhere]',
          // Korean is read word by word.
          HANGUL.test(translation || getOriginalText(shown)) && 'break-keep',
        )}
      >
        {isEditing && canEdit ? (
          <EditableSegments
            segments={segments}
            onSave={(edited) => actions.save(section, edited)}
            onDone={() => actions.edit(null)}
          />
        ) : segments.length > 0 ? (
          <SegmentsText
            segments={segments}
            showOriginal={showOriginal}
            currentTimeMs={props.currentTimeMs}
            onSeek={actions.seek}
            activeClassName={
              speaker
                ? 'bg-primary/18 hover:bg-primary/18'
                : 'bg-foreground text-background hover:bg-foreground'
            }
            sectionIndex={sectionIndex}
            startSegmentIndex={group?.startSegmentIndex ?? 0}
            search={search}
          />
        ) : (
          <ParagraphsText
            text={(!showOriginal && translation) || getOriginalText(shown)}
            sectionIndex={sectionIndex}
            search={search}
          />
        )}
      </div>
    </div>
  );
});

export function speakerOfRow({ group, section }: TranscriptRow): string | undefined {
  return group ? group.speaker : getTranscriptEntrySpeaker(section);
}
