/*
 * Draws the player in one of three forms: a spinner while loading, a message after a failure, else
 * button, slider and speed. It holds no state of its own: values are read from `audio`, gestures
 * call its methods, and the display moves once a new `audio` comes in. The three forms have the
 * same height, so the layout around them doesn't jump.
 */
import { LoaderCircle, Pause, Play } from 'lucide-react';
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { formatRelativeTime } from '#shared/transcript/text.ts';
import type { TranscriptAudio } from './use-transcript-with-audio.ts';

/**
 * In milliseconds, like the slider's value and maximum, so a dragged position snaps to tenths of a
 * second.
 */
const SLIDER_STEP_MS = 100;

/** Before the recording is loaded its length isn't a number. */
export function formatTime(ms: number): string {
  return Number.isFinite(ms) ? formatRelativeTime(ms) : '0:00';
}

/** The recording's player in one line. */
export function StickyAudioControls({
  audio,
  playButton,
}: {
  audio: TranscriptAudio;
  /**
   * Empty while the spinner or a message is shown, as there is no button then.
   */
  playButton?: Ref<HTMLButtonElement>;
}) {
  const { t } = useTranslation('transcript');
  const { isPlaying, currentTimeMs, durationMs, playbackRate } = audio;
  if (audio.isLoading) {
    return (
      <div role="status" aria-label={t('audioLoading')} className="grid h-8 w-full place-items-center">
        <LoaderCircle className="size-4 animate-spin text-muted-foreground" aria-hidden />
      </div>
    );
  }
  // A recording still to come is announced politely and in muted colour; a real failure interrupts
  // as an alert.
  if (audio.error) {
    return (
      <div
        role={audio.isAwaited ? 'status' : 'alert'}
        className={cn(
          'flex h-8 w-full items-center px-2 text-xs',
          audio.isAwaited ? 'text-muted-foreground' : 'text-destructive',
        )}
      >
        {audio.error}
      </div>
    );
  }
  const label = isPlaying ? t('pauseRecording') : t('playRecording');
  // A percentage for the slider's styling: 30 000 of 120 000 ms gives 25. Without a length the
  // division would give NaN or Infinity.
  const played = durationMs > 0 ? (currentTimeMs / durationMs) * 100 : 0;
  return (
    <div className="flex h-8 w-full items-center gap-2 text-muted-foreground text-xs tabular-nums">
      <Button
        ref={playButton}
        variant="ghost"
        size="icon-sm"
        aria-label={label}
        title={label}
        className="rounded-full text-foreground"
        onClick={audio.togglePlay}
      >
        {isPlaying ? (
          <Pause className="fill-current" aria-hidden />
        ) : (
          <Play className="translate-x-px fill-current" aria-hidden />
        )}
      </Button>
      <span>{formatTime(currentTimeMs)}</span>
      <input
        type="range"
        aria-label={t('recording')}
        aria-valuetext={formatTime(currentTimeMs)}
        min={0}
        max={durationMs || 1}
        step={SLIDER_STEP_MS}
        value={currentTimeMs}
        onChange={(event) => audio.seekTo(Number(event.target.value))}
        className="audio-slider min-w-0 flex-1"
        style={{ '--played': `${played}%` } as React.CSSProperties}
      />
      <span>{formatTime(durationMs)}</span>
      <Button
        variant="ghost"
        size="sm"
        aria-label={`${t('changePlaybackSpeed')}: ${playbackRate}x`}
        title={t('changePlaybackSpeed')}
        className="h-7 w-11 px-0 text-muted-foreground text-xs"
        onClick={audio.cyclePlaybackRate}
      >
        {playbackRate}x
      </Button>
    </div>
  );
}
