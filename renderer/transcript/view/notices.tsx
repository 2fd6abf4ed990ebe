/*
 * Shows notices in the transcript view, chiefly the one about parts of the recording that aren't
 * written down. A hook loads the gap state for the note and loads it again on each change event
 * for it. The notice turns that state into a title, a line and an icon, with a progress bar while
 * gaps are being filled and a button to start filling otherwise. The button doesn't pass anything
 * back to the notice, which learns of progress from those events.
 */
import { CircleAlert, Info, LoaderCircle, WifiOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { GapFillEnding } from '#bridge/contract/transcription.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Progress } from '#renderer/kit/progress.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { useBackgroundTranscription } from '#renderer/recording/background-transcription.ts';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { useTranscriptionSettings } from '#renderer/recording/use-transcription-settings.ts';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import { type TranscriptGaps, transcriptGapNotice } from '#shared/recording/transcript-gap-notice.ts';

export function RecordingInfoNotice({ children }: { children: string }) {
  return (
    <p className="flex items-center justify-center gap-1.5 px-4 py-2 text-center text-muted-foreground text-xs">
      <Info className="size-3.5 shrink-0" aria-hidden />
      {children}
    </p>
  );
}

/** Tells which parts of the note's recording aren't written down. */
export function TranscriptGapNotice({
  noteId,
  isRecording,
}: {
  noteId: string | null;
  isRecording: boolean;
}) {
  const t = useTextLookup('transcript');
  const state = useTranscriptGaps(noteId, isRecording);
  // Two cases end without a notice: no state is loaded, or the state gives no text to show.
  const notice = state && transcriptGapNotice(state, t);
  if (!state || !notice) return null;
  const { progress, wait } = state;
  // Compared with null because a progress of 0 already means that filling has begun. The value is
  // a fraction, so 0.25 draws the bar at 25.
  const isFilling = progress !== null;
  const Icon = isFilling ? LoaderCircle : wait === 'network' ? WifiOff : CircleAlert;
  return (
    <div
      role="status"
      className={cn(
        'mx-3 mb-2 flex flex-wrap items-start justify-end gap-x-2.5 gap-y-1.5 rounded-lg px-3 py-2.5 text-[13px]',
        isFilling ? 'bg-muted' : 'bg-[light-dark(oklch(0.96_0.04_85),oklch(0.32_0.04_85))]',
      )}
    >
      {/* In a narrow panel the button comes below. */}
      <div className="flex min-w-[min(100%,15rem)] flex-1 gap-2.5">
        <Icon className={cn('mt-0.5 size-4 shrink-0', isFilling && 'animate-spin')} aria-hidden />
        <div className="min-w-0 flex-1">
          <p className="font-medium">{notice.title}</p>
          {isFilling && <Progress value={progress * 100} label={notice.title} className="my-1.5 h-1" />}
          <p className="text-muted-foreground text-xs tabular-nums">{notice.line}</p>
        </div>
      </div>
      {!isFilling && noteId !== null && <FillGapsButton noteId={noteId} />}
    </div>
  );
}

function FillGapsButton({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  const { transcriptGaps } = useAccountDataApi();
  // The button reads recording and job state itself, so it is disabled during a recording, while
  // one stops and while a background job is in progress.
  const { activeJob } = useBackgroundTranscription();
  const { isRecording, isStopping } = useTranscription();
  return (
    <Button
      variant="outline"
      size="sm"
      // Both come first.
      disabled={isRecording || isStopping || isJobInProgress(activeJob)}
      onClick={() => void transcriptGaps.fill(noteId)}
    >
      {t('transcriptGapFillButton')}
    </Button>
  );
}

/**
 * Undefined without a note, during a recording and until the first load has answered.
 */
function useTranscriptGaps(noteId: string | null, isRecording: boolean): TranscriptGaps | undefined {
  const { t } = useTranslation('transcript');
  const { transcriptGaps } = useAccountDataApi();
  const [isCloudOffered] = useSettingsStorage('settings', 'cloudTranscriptionEnabled', false);
  // Counts as on just when the user's choice and the stored setting both say so. It is used solely
  // as a dependency below, so that a switch loads the state again.
  const isCloudOn = useTranscriptionSettings().useTranscriptionApi && isCloudOffered;
  const [state, setState] = useState<TranscriptGaps>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: who transcribes decides what the gaps wait for
  useEffect(() => {
    // Clears the last state at once, so that the gaps of another note aren't shown while this one
    // loads.
    setState(undefined);
    if (noteId === null || isRecording) return;
    let isGone = false;
    // `ending` is given by change events and is missing on the first load, so opening a note shows
    // no toast.
    const load = async (ending?: GapFillEnding) => {
      try {
        const latest = await transcriptGaps.getState(noteId);
        // An answer that comes after the note has changed or the notice has gone is dropped,
        // together with its toasts.
        if (isGone) return;
        // Success is told only when no gap is left. If a filling ends with one of three gaps still
        // open, the notice is updated without a toast.
        if (ending === 'filled' && latest.gaps.length === 0) showSuccessToast(t('transcriptGapFilled'));
        if (ending === 'dropped') showErrorToast(t('retranscribeRecordingMissing'));
        setState(latest);
      } catch (error) {
        // The state isn't touched here, so a failed reload leaves the last loaded notice in place.
        console.error('[TranscriptGapNotice] Failed to load:', error);
      }
    };
    void load();
    const stop = api.transcriptGaps.onChanged((change) => {
      if (change.noteId === noteId) void load(change.ending);
    });
    return () => {
      isGone = true;
      stop();
    };
  }, [noteId, isRecording, isCloudOn, transcriptGaps]);
  return state;
}
