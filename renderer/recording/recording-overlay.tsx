/*
 * Shows a floating pill while a recording runs whose note isn't the selected one, with a button
 * that leads to that note and one that stops the recording. Whether it is shown follows from the
 * recording's note and the selected note. Its position comes from useOverlayPlace, which measures
 * the pill through the ref and answers distances from the bottom and the right that go straight
 * into the style.
 */
import { ArrowRight, Square } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Separator } from '#renderer/kit/separator.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useOverlayPlace } from './overlay-place.ts';
import { useTranscription } from './transcription-provider.tsx';

/** Whether the pill is shown. */
export function useIsRecordingElsewhere(): boolean {
  const { isRecording, recordingNoteId } = useTranscription();
  const { selectedNoteId } = useNote();
  // With note A being recorded, this is true while B is open and false while A is. It is also true
  // while no note is open, for null differs from the recording's id.
  return isRecording && selectedNoteId !== recordingNoteId;
}

/** A recording runs, but its note isn't the one on screen. */
export function RecordingOverlay() {
  const { t } = useTranslation('transcript');
  const { isStopping, recordingNoteId, stopRecording } = useTranscription();
  const { selectedNoteId, selectNote } = useNote();
  const isShown = useIsRecordingElsewhere();
  const pill = useRef<HTMLDivElement>(null);
  // Called before the early return, since hooks must run in the same order in each render. While
  // the pill is hidden its ref is null, and isShown keeps the hook from measuring then.
  const place = useOverlayPlace(pill, isShown);
  if (!isShown) return null;
  return (
    <div
      ref={pill}
      className="fixed z-30 flex items-center gap-1 rounded-full bg-popover py-1 pr-1.5 pl-3.5 text-sm shadow-overlay"
      style={place}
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

/**
 * A round button with only an icon. The label serves twice, as the name for screen readers and as
 * the tooltip, because the icons themselves are hidden from screen readers.
 */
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
