/*
 * Shows one of three views for a note, depending on the shared transcription state: a start
 * button, the live status with its stop, or the stopping status. RecordingControls makes the
 * choice by comparing the note being recorded with the note on screen, and the views read the
 * details they need from the same provider. A stop that lasts longer than FORCE_STOP_DELAY_MS also
 * gets a button that forces it.
 */
import { AudioLines, X } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { formatAudioDuration } from '#shared/recording/audio-duration.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { LiveWaveformStop, RecordingStoppingStatus } from './live-waveform-stop.tsx';

/** A stop that takes longer may be one that hangs. */
const FORCE_STOP_DELAY_MS = 10_000;

/** The look of every button that begins a recording. */
export const RECORD_BUTTON = 'h-10 rounded-full bg-recording px-6 text-white hover:bg-recording/85';

/** Starts a recording of this note; while it runs, what is heard, what is wrong, and its stop. */
export function RecordingControls({ currentNoteId }: { currentNoteId: string | null }) {
  const { isRecording, isStopping, recordingNoteId, recordingPhase } = useTranscription();
  // The null check matters: with no note on screen and none being recorded, both ids would be null
  // and would count as equal.
  const isThisNote = currentNoteId !== null && recordingNoteId === currentNoteId;
  // Stopping is asked first, so it wins whatever isRecording says at that moment.
  if (isStopping && isThisNote) return <StoppingState />;
  // In the 'starting' phase isRecording is already true but the live view would be too early, so
  // the start button stays and shows its spinner.
  const isPreparing = isRecording && isThisNote && recordingPhase === 'starting';
  if (isRecording && isThisNote && !isPreparing) return <LiveState />;
  // A recording that runs in another note ends up here too; the button is then disabled and says
  // why.
  return <StartButton noteId={currentNoteId} isPreparing={isPreparing} isThisNote={isThisNote} />;
}

function StartButton({
  noteId,
  isPreparing,
  isThisNote,
}: {
  noteId: string | null;
  isPreparing: boolean;
  isThisNote: boolean;
}) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const { isRecording, isStarting, startRecording } = useTranscription();
  // isStarting is not bound to a note, so a start under way elsewhere shows the spinner here as
  // well.
  const isLoading = isPreparing || isStarting;
  // Once this note is the one being recorded the button is merely loading, not blocked, and keeps
  // its usual label.
  const isBlocked = isRecording && !isThisNote;
  const label = t(isBlocked ? 'recordingInAnotherNote' : 'startRecording');
  // At rest the button shows only the icon, with the label in the tooltip and aria-label. Loading
  // puts 'starting' beside the spinner, and a blocked button spells out its label, since the
  // reason should be readable without hovering.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          className={cn(RECORD_BUTTON, 'disabled:opacity-60')}
          aria-label={label}
          disabled={noteId === null || isLoading || isRecording}
          onClick={() => noteId !== null && startRecording(noteId)}
        >
          {isLoading ? <Spinner /> : <AudioLines aria-hidden />}
          {isLoading ? tCommon('starting') : isBlocked && label}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  );
}

function LiveState() {
  const { t } = useTranslation('transcript');
  const lookup = useTextLookup('transcript');
  // These three are independent and can show at once. Catching up has two forms: a warning while
  // it waits for the network, and a neutral tag with the remaining backlog as a duration once it
  // no longer waits.
  const { transcriptionPause, networkCatchUp, micDisconnection } = useTranscription();
  return (
    <div className="flex flex-wrap items-center justify-center gap-x-3 gap-y-2">
      {transcriptionPause && <Tag isWarning>{t('transcriptionPausedTag')}</Tag>}
      {networkCatchUp &&
        (networkCatchUp.waiting ? (
          <Tag isWarning>{t('networkWaitTag')}</Tag>
        ) : (
          <Tag>
            {t('networkCatchUpTag', { duration: formatAudioDuration(networkCatchUp.backlogSeconds, lookup) })}
          </Tag>
        ))}
      {micDisconnection && <Tag isWarning>{t('micDisconnectedTag')}</Tag>}
      <LiveWaveformStop />
    </div>
  );
}

function Tag({ isWarning = false, children }: { isWarning?: boolean; children: ReactNode }) {
  return (
    <span
      className={cn(
        'whitespace-nowrap rounded-full px-2 py-0.5 text-xs',
        isWarning ? 'bg-warning/15 text-warning' : 'bg-muted text-muted-foreground',
      )}
    >
      {children}
    </span>
  );
}

function StoppingState() {
  const { t } = useTranslation('transcript');
  const { forceStop } = useTranscription();
  const isLate = useLateStop();
  return (
    <div className="flex flex-wrap items-center justify-center gap-x-3 gap-y-2">
      <RecordingStoppingStatus />
      {isLate && (
        <Tooltip>
          <TooltipTrigger asChild>
            <Button variant="destructive" size="sm" onClick={forceStop}>
              <X aria-hidden />
              {t('forceStop')}
            </Button>
          </TooltipTrigger>
          <TooltipContent>{t('forceStopTooltip')}</TooltipContent>
        </Tooltip>
      )}
    </div>
  );
}

/** Whether the stop that is under way has taken long, also when it began before this view opened. */
function useLateStop(): boolean {
  const { stoppingStartTime } = useTranscription();
  // Holds the start time of the stop that ran late, not a boolean. A later stop has another start
  // time, so it doesn't match and begins as not late without any reset.
  const [lateStop, setLateStop] = useState<number | null>(null);
  useEffect(() => {
    if (stoppingStartTime === null) return;
    // Counted from the start of the stop, not from mounting. If it began 4,000 ms ago, 6,000 ms
    // remain; if it began 12,000 ms ago, the result is -2,000, which is raised to 0 so the button
    // comes at once.
    const remaining = stoppingStartTime + FORCE_STOP_DELAY_MS - Date.now();
    const timer = setTimeout(() => setLateStop(stoppingStartTime), Math.max(0, remaining));
    // Clears the timer when the stop ends, another begins or the view closes, so an old timer
    // can't mark anything late.
    return () => clearTimeout(timer);
  }, [stoppingStartTime]);
  return stoppingStartTime !== null && lateStop === stoppingStartTime;
}
