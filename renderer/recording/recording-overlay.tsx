import { ArrowRight, Square } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../kit/button.tsx';
import { Separator } from '../kit/separator.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../kit/tooltip.tsx';
import { useNote } from '../shell/note-provider.tsx';
import { useTranscription } from './transcription-provider.tsx';

/** A recording runs, but its note isn't the one on screen. */
export function RecordingOverlay() {
  const { t } = useTranslation('transcript');
  const { isRecording, recordingNoteId, stopRecording } = useTranscription();
  const { selectedNoteId, selectNote } = useNote();
  if (!isRecording || selectedNoteId === recordingNoteId) return null;
  return (
    <div className="fixed right-6 bottom-6 z-30 flex items-center gap-1 rounded-full bg-popover py-1 pr-1.5 pl-3.5 text-sm shadow-overlay">
      <span className="mr-1.5 size-2 animate-pulse rounded-full bg-recording" aria-hidden />
      <span className="max-w-40 truncate">{t('recordingInProgress')}</span>
      <Separator orientation="vertical" className="mx-1.5 data-[orientation=vertical]:h-4" />
      <OverlayButton
        label={t('goToRecordingNote')}
        onPress={() => recordingNoteId !== null && selectNote(recordingNoteId)}
      >
        <ArrowRight aria-hidden />
      </OverlayButton>
      <OverlayButton label={t('stopRecording')} onPress={stopRecording}>
        <Square className="size-3.5 fill-current text-recording" aria-hidden />
      </OverlayButton>
    </div>
  );
}

function OverlayButton({
  label,
  onPress,
  children,
}: {
  label: string;
  onPress: () => void;
  children: ReactNode;
}) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button variant="ghost" size="icon-sm" className="rounded-full" aria-label={label} onClick={onPress}>
          {children}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  );
}
