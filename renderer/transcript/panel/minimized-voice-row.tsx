/*
 * Shows the collapsed transcript panel as a single row: an optional grip, what is playing or
 * recording, and a button to expand. `PanelStatus` picks the middle part, and the row supplies
 * compact versions for a live and a stopping recording. The row fills its parent, which sets its
 * height.
 */
import { ChevronsUpDown, GripVertical } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  LiveWaveformStop,
  RecordingStoppingStatus,
} from '#renderer/recording/controls/live-waveform-stop.tsx';
import type { TranscriptWithAudio } from '../playback/use-transcript-with-audio.ts';
import { PanelStatus } from './panel-status.tsx';
import type { DragBindings } from './use-panel-gestures.ts';

/** The transcript panel in one line. */
export function MinimizedVoiceRow({
  currentNoteId,
  transcript,
  dragBindings,
  onExpand,
}: {
  /**
   * `PanelStatus` compares it with the note being recorded to tell whether this one is stopping.
   */
  currentNoteId: string | null;
  transcript: TranscriptWithAudio;
  dragBindings?: DragBindings;
  /**
   * The floating panel's `grow` clears just `minimized` here, so one that was maximized comes back
   * maximized.
   */
  onExpand: () => void;
}) {
  const { t } = useTranslation('transcript');
  return (
    <div
      {...dragBindings}
      className={cn(
        'flex size-full items-center gap-2 px-3',
        dragBindings && 'cursor-move touch-none select-none',
      )}
    >
      {dragBindings && <GripVertical className="size-4 shrink-0 text-muted-foreground/60" aria-hidden />}
      <div className="flex min-w-0 flex-1 items-center">
        <PanelStatus
          noteId={currentNoteId}
          transcript={transcript}
          live={<LiveWaveformStop />}
          stopping={<RecordingStoppingStatus />}
        />
      </div>
      <Button
        variant="ghost"
        size="icon-sm"
        title={t('expandPanel')}
        aria-label={t('expandPanel')}
        onClick={onExpand}
      >
        <ChevronsUpDown aria-hidden />
      </Button>
    </div>
  );
}
