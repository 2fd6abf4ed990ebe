/*
 * Shows a note's transcript as a virtualised list of rows and connects it with playback, search,
 * editing, deletion and jumps from other screens. Sections become rows, the virtualizer picks
 * those to draw, and each drawn row gets the shared actions and search plus its own flags. Presses
 * in a row come back through the actions, which seek, store an edit or open the delete dialog.
 * Rows are memoised, so the objects handed to them have to keep their identity between renders;
 * most of the memo hooks here serve that.
 */
import { type RefObject, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AiQuotaNotice } from '#renderer/accounts/quota/ai-quota-notice.tsx';
import { insertTimestampIntoNote } from '#renderer/editor/timestamps/recording-timestamps.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { showErrorToast, showSuccessToast, showToast } from '#renderer/kit/toast.tsx';
import { DeleteTranscriptEntryDialog } from '#renderer/recording/controls/delete-transcript-entry-dialog.tsx';
import { DiarizeTranscriptButton } from '#renderer/recording/controls/diarize-transcript-button.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { hasCode } from '#shared/coded-error.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import type { TranscriptAudio, TranscriptWithAudio } from '../playback/use-transcript-with-audio.ts';
import type { TranscriptSearch } from '../search/use-transcript-search.ts';
import { useSpeakerViews } from '../speakers/use-speaker-views.ts';
import { takeTranscriptFocus } from '../transcript-focus.ts';
import { deleteTranscriptEntry, updateTranscriptEntry } from '../transcript-store.ts';
import { useVideoPlayback } from '../videos/video-playback.tsx';
import { RecordingInfoNotice, TranscriptGapNotice } from './notices.tsx';
import { RowList, useRowVirtualizer } from './row-list.tsx';
import {
  buildTranscriptRows,
  findRowIndexAtTime,
  findRowIndexForMatch,
  getTranscriptEntryStartMs,
  rowStartMs,
  type TranscriptRow,
} from './rows.ts';
import { type RowActions, speakerOfRow, type TimestampStyle, TranscriptRowView } from './transcript-row.tsx';
import { usePinnedEnd } from './use-pinned-end.ts';

/**
 * Stands in for the rows while sections load, so that a focus request isn't looked up in a list
 * that is still incomplete.
 */
const NO_ROWS: readonly TranscriptRow[] = [];
const SAVE_FAILURE_TOAST_MS = 4000;
/** How long a row stays marked that another screen led to. */
const SOURCE_FOCUS_HIGHLIGHT_MS = 2500;

/** What was said in a note, line by line, while it is being recorded and afterwards. */
export function TranscriptView({
  noteId,
  transcript,
  search,
  scrollArea,
  timestampStyle = 'pill',
}: {
  /**
   * Null leaves the rows readable, but saving, deleting and adding to a note then do nothing or
   * aren't offered.
   */
  noteId: string | null;
  transcript: TranscriptWithAudio;
  search: TranscriptSearch;
  /**
   * Owned by the caller and attached to the scrolling element below; the virtualizer and the
   * pinned end work on the same element.
   */
  scrollArea: RefObject<HTMLDivElement | null>;
  timestampStyle?: TimestampStyle;
}) {
  const { t } = useTranslation('transcript');
  const { isStopping, recordingNoteId, lectureLanguage } = useTranscription();
  const { sections, audio, isRecordingThisNote } = transcript;
  const isStoppingThisNote = isStopping && recordingNoteId === noteId;
  // Stopping still counts as live, as the last words may yet arrive after the recording has ended.
  const isLive = isRecordingThisNote || isStoppingThisNote;

  // The last answer goes back into buildTranscriptRows, which reuses row objects up to the first
  // changed entry. If entries 0 to 9 are the same and entry 10 is new, only the rows from entry 10
  // on are built, and the earlier ones aren't drawn again.
  const latestRows = useRef<TranscriptRow[]>([]);
  const rows = useMemo(() => {
    latestRows.current = buildTranscriptRows(sections, latestRows.current);
    return latestRows.current;
  }, [sections]);
  // The row itself is held rather than its index, because the index shifts when rows are added
  // before it. The index is looked up again at each render; at -1 no row is kept drawn for editing
  // and the end isn't held.
  const [editedRow, setEditedRow] = useState<TranscriptRow | null>(null);
  const editedIndex = editedRow ? findEditedRow(rows, editedRow) : -1;
  const virtualizer = useRowVirtualizer(rows, scrollArea, editedIndex);
  usePinnedEnd(scrollArea, { isLive, isHeld: editedIndex >= 0, content: rows });

  const deletion = useDeletion(noteId, audio !== undefined && !audio.error);
  const { position, seek } = useLinePlayback(audio);
  // setEditedRow and deletion.request never change identity, so they don't cause new actions.
  const actions = useRowActions(noteId, seek, { edit: setEditedRow, requestDelete: deletion.request });
  const speakers = useSpeakerViews(noteId, transcript, rows);

  const { ensureVisible, getMatchLocation } = search;
  // Search scrolls through this ref. It is filled again whenever the rows change, so that a match
  // is looked up in the current ones, and emptied on cleanup so that no call reaches an unmounted
  // list.
  useEffect(() => {
    ensureVisible.current = (matchIndex) => {
      const location = getMatchLocation(matchIndex);
      const index = location ? findRowIndexForMatch(rows, location) : -1;
      if (index >= 0) virtualizer.scrollToIndex(index, { align: 'center' });
    };
    return () => {
      ensureVisible.current = null;
    };
  }, [ensureVisible, getMatchLocation, rows, virtualizer]);
  const focusedIndex = useFocusRequest(noteId, transcript.isLoadingSections ? NO_ROWS : rows, (index) =>
    virtualizer.scrollToIndex(index, { align: 'center' }),
  );

  const { debouncedQuery, getSegmentStartMatchId, getSectionFallbackStartMatchId, currentGlobalMatchIndex } =
    search;
  // Only these four fields reach the rows. Passing the whole search on would draw each visible row
  // again whenever anything else in it changed.
  const rowSearch = useMemo(
    () => ({
      debouncedQuery,
      getSegmentStartMatchId,
      getSectionFallbackStartMatchId,
      currentGlobalMatchIndex,
    }),
    [debouncedQuery, getSegmentStartMatchId, getSectionFallbackStartMatchId, currentGlobalMatchIndex],
  );

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <TranscriptGapNotice noteId={noteId} isRecording={isLive} />
      <AiQuotaNotice noteId={noteId} isRecording={isLive} />
      {noteId !== null && audio && <SeparateSpeakers noteId={noteId} sections={sections} />}
      <div ref={scrollArea} className="min-h-0 flex-1 overflow-y-auto px-2 pb-3 [overflow-anchor:none]">
        {rows.length > 0 ? (
          <RowList rows={rows} virtualizer={virtualizer}>
            {(index) => {
              const row = rows[index];
              if (!row) return null;
              const speakerId = speakerOfRow(row);
              // Only the row that contains the position gets the running time. The others keep
              // getting -1, so their props stay equal and playback doesn't draw them again.
              return (
                <TranscriptRowView
                  row={row}
                  actions={actions}
                  search={rowSearch}
                  currentTimeMs={position >= 0 && isRowAt(row, position) ? position : -1}
                  isEditing={index === editedIndex}
                  isFocused={index === focusedIndex}
                  lectureLanguage={lectureLanguage}
                  timestampStyle={timestampStyle}
                  speaker={speakerId === undefined ? undefined : speakers.viewOf(speakerId, index)}
                />
              );
            }}
          </RowList>
        ) : (
          !transcript.isLoadingSections &&
          // The last words are being written down, and nobody listens any more.
          !isStoppingThisNote && (
            <div className="grid h-full min-h-24 place-content-center justify-items-center gap-1 p-4 break-words-whole text-center text-muted-foreground text-sm">
              {isLive ? (
                <>
                  <StatusShimmer>{t('collectingAudio')}</StatusShimmer>
                  <RecordingInfoNotice>{t('recordingConsentNotice')}</RecordingInfoNotice>
                </>
              ) : (
                t('transcriptEmptyState')
              )}
            </div>
          )
        )}
      </div>
      {deletion.dialog}
    </div>
  );
}

/** Offered while some lines don't say who speaks. */
function SeparateSpeakers({ noteId, sections }: { noteId: string; sections: readonly TranscriptEntry[] }) {
  // With 3 of 10 entries unlabelled, speakerlessOnly is true; with 10 of 10 it is false, as there
  // are no labelled entries to leave alone.
  const speakerless = sections.filter((entry) => !entry.hasSpeakerLabels).length;
  if (speakerless === 0) return null;
  return (
    <div className="px-3 empty:hidden">
      <DiarizeTranscriptButton noteId={noteId} speakerlessOnly={speakerless < sections.length} />
    </div>
  );
}

/** What plays a line: the meeting video that is in use and shows its moment, else the recording. */
function useLinePlayback(audio: TranscriptAudio | undefined) {
  const { activeVideo, seekVideoToTimeline } = useVideoPlayback();
  const isPlayable = audio !== undefined && !audio.isLoading && !audio.error;
  // Undefined while the recording loads or has failed. Without a video, seek is then undefined
  // too, and the rows show plain text instead of pressable segments.
  const seekAudio = isPlayable ? audio.seekAndPlay : undefined;
  const hasVideo = activeVideo !== undefined;
  // Depends on whether there is a video, not on the video object, so a new object with another
  // position doesn't yield a new seek and with it new actions for all rows.
  const seek = useMemo(() => {
    if (!hasVideo) return seekAudio;
    return (ms: number) => {
      if (!seekVideoToTimeline(ms)) seekAudio?.(ms);
    };
  }, [hasVideo, seekAudio, seekVideoToTimeline]);
  // -1 means that nothing has been played yet: paused at 0 gives -1, playing at 0 gives 0, and
  // paused at 5000 gives 5000, so the place stays marked during a pause.
  const played = activeVideo ?? audio;
  return {
    position: played && (played.isPlaying || played.currentTimeMs > 0) ? played.currentTimeMs : -1,
    seek,
  };
}

/** Lines may have come before it, or its own have grown, since the edit began. */
function findEditedRow(rows: readonly TranscriptRow[], edited: TranscriptRow): number {
  const { sectionIndex, section } = edited;
  // Compares creation time and start, not object identity, because a growing entry is replaced by
  // a new object. The same section index is tried first; if an entry was inserted before and index
  // 4 became 5, the search over all rows finds it. The result is -1 when the line no longer
  // exists.
  const isSame = (row: TranscriptRow | undefined) =>
    row?.section.createdAt === section.createdAt && rowStartMs(row) === rowStartMs(edited);
  const nearby = rows.findIndex((row) => row.sectionIndex === sectionIndex && isSame(row));
  return nearby >= 0 ? nearby : rows.findIndex(isSame);
}

/**
 * Runs from the first segment's start up to, but not including, the last one's end, pauses
 * included. With segments 1000–2000 and 2500–4000, 2200 is inside and 4000 is not. A row without
 * segments never matches.
 */
function isRowAt({ group, section }: TranscriptRow, ms: number): boolean {
  const segments = group?.segments ?? section.segments ?? [];
  return (segments[0]?.start ?? Number.POSITIVE_INFINITY) <= ms && ms < (segments.at(-1)?.end ?? 0);
}

function useRowActions(
  noteId: string | null,
  seek: RowActions['seek'],
  { edit, requestDelete }: Pick<RowActions, 'edit' | 'requestDelete'>,
): RowActions {
  const { t } = useTranslation('transcript');
  const accountId = useAccountId();
  return useMemo<RowActions>(
    () => ({
      seek,
      edit,
      requestDelete,
      addToNote:
        noteId === null
          ? undefined
          : (ms) => {
              if (insertTimestampIntoNote(noteId, ms)) showSuccessToast(t('addedToNote'));
              else showToast(t('noteNotOpen'));
            },
      // A failure ends here as a toast, so the returned promise resolves in that case too.
      async save(entry, segments) {
        if (noteId === null) return;
        try {
          await updateTranscriptEntry(accountId, noteId, entry, segments);
        } catch (error) {
          console.error('[TranscriptView] Failed to save segments:', error);
          showErrorToast(t(isGone(error) ? 'transcriptLineGone' : 'transcriptUpdateFailed'), {
            duration: SAVE_FAILURE_TOAST_MS,
          });
        }
      },
    }),
    [accountId, noteId, seek, edit, requestDelete, t],
  );
}

/**
 * Tells a line that has meanwhile disappeared from other failures, for which a general message is
 * shown.
 */
const isGone = (error: unknown) => hasCode(error, 'transcript_line_gone');

/** Asks before a line is deleted. */
function useDeletion(noteId: string | null, canDeleteAudio: boolean) {
  const { t } = useTranslation('transcript');
  const accountId = useAccountId();
  // Kept apart from isOpen: closing the dialog doesn't clear the entry, so remove can still read
  // it.
  const [entry, setEntry] = useState<TranscriptEntry | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  const request = useCallback((chosen: TranscriptEntry) => {
    setEntry(chosen);
    setIsOpen(true);
  }, []);
  // Deletes the whole entry, even if the request came from a row that shows only one speaker's
  // part of it.
  const remove = async (deleteAudio: boolean) => {
    if (noteId === null || !entry) return;
    const startMs = getTranscriptEntryStartMs(entry);
    const endMs = entry.segments?.at(-1)?.end;
    // Audio is cut only if asked for and if both ends are known. An entry starting at 12000 whose
    // last segment ends at 15500 gives that range; one without segments has no end, so only its
    // text goes.
    const deleteAudioRange =
      deleteAudio && startMs !== null && endMs !== undefined ? { startMs, endMs } : undefined;
    try {
      await deleteTranscriptEntry(accountId, noteId, entry, { deleteAudioRange });
    } catch (error) {
      console.error('[TranscriptView] Failed to delete a line:', error);
      showErrorToast(t(isGone(error) ? 'transcriptLineGone' : 'deleteEntryFailed'));
    }
  };
  const dialog = (
    <DeleteTranscriptEntryDialog
      open={isOpen}
      onOpenChange={setIsOpen}
      canDeleteAudio={canDeleteAudio && Boolean(entry?.segments?.length)}
      onConfirm={(deleteAudio) => void remove(deleteAudio)}
    />
  );
  return { request, dialog };
}

/** Shows the moment that another screen led to; answers its row while that is marked. */
function useFocusRequest(
  noteId: string | null,
  rows: readonly TranscriptRow[],
  show: (index: number) => void,
): number {
  const [focusedIndex, setFocusedIndex] = useState(-1);
  // A boolean as dependency makes the effect run when the first rows appear, and not again for
  // each line that a recording adds.
  const hasRows = rows.length > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as soon as there is something to show
  useEffect(() => {
    const ms = noteId !== null && hasRows ? takeTranscriptFocus(noteId) : null;
    // Takes the row starting in the same second, else the last one before. With rows at 0, 12400
    // and 30000, both 12900 and 20000 lead to index 1.
    const index = ms === null ? -1 : findRowIndexAtTime(rows, ms);
    setFocusedIndex(index);
    if (index >= 0) show(index);
  }, [noteId, hasRows]);
  useEffect(() => {
    // The cleanup stops the old timer when another row is marked, which would otherwise lose its
    // mark too early.
    if (focusedIndex < 0) return;
    const timer = setTimeout(() => setFocusedIndex(-1), SOURCE_FOCUS_HIGHLIGHT_MS);
    return () => clearTimeout(timer);
  }, [focusedIndex]);
  return focusedIndex;
}
