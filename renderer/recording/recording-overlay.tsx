import { ArrowRight, Square } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Separator } from '#renderer/kit/separator.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useTranscription } from './transcription-provider.tsx';

const CLEAR_BOTTOM = '--recording-overlay-bottom';
const CLEAR_RIGHT = '--recording-overlay-right';

/** Keeps the pill away from what a screen has docked at the window's edges. */
export function useOverlayClearance({ bottom, right }: { bottom: number; right: number }): void {
  useEffect(() => {
    const { style } = document.documentElement;
    style.setProperty(CLEAR_BOTTOM, `${bottom}px`);
    style.setProperty(CLEAR_RIGHT, `${right}px`);
    return () => {
      style.removeProperty(CLEAR_BOTTOM);
      style.removeProperty(CLEAR_RIGHT);
    };
  }, [bottom, right]);
}

/** A recording runs, but its note isn't the one on screen. */
export function RecordingOverlay() {
  const { t } = useTranslation('transcript');
  const { isRecording, isStopping, recordingNoteId, stopRecording } = useTranscription();
  const { selectedNoteId, selectNote } = useNote();
  if (!isRecording || selectedNoteId === recordingNoteId) return null;
  return (
    <div
      className="fixed z-30 flex items-center gap-1 rounded-full bg-popover py-1 pr-1.5 pl-3.5 text-sm shadow-overlay"
      style={{
        bottom: `calc(24px + var(${CLEAR_BOTTOM}, 0px))`,
        right: `calc(24px + var(${CLEAR_RIGHT}, 0px))`,
      }}
    >
      <span className="mr-1.5 size-2 animate-pulse rounded-full bg-recording" aria-hidden />
      <span
        className={cn(
          'max-w-40 truncate',
          // In a narrow window there is no room for it beside what floats over the end of a note.
          selectedNoteId !== null && 'max-[1080px]:sr-only',
        )}
      >
        {t('recordingInProgress')}
      </span>
      <Separator orientation="vertical" className="mx-1.5 data-[orientation=vertical]:h-4" />
      <OverlayButton
        label={t('goToRecordingNote')}
        onPress={() => recordingNoteId !== null && selectNote(recordingNoteId)}
      >
        <ArrowRight aria-hidden />
      </OverlayButton>
      <OverlayButton label={t('stopRecording')} disabled={isStopping} onPress={stopRecording}>
        <Square className="size-3.5 fill-current text-recording" aria-hidden />
      </OverlayButton>
    </div>
  );
}

function OverlayButton({
  label,
  disabled,
  onPress,
  children,
}: {
  label: string;
  disabled?: boolean;
  onPress: () => void;
  children: ReactNode;
}) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          variant="ghost"
          size="icon-sm"
          className="rounded-full"
          aria-label={label}
          disabled={disabled}
          onClick={onPress}
        >
          {children}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  );
}
