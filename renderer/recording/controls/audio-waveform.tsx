/*
 * Draws the microphone's level as a row of bars on a canvas. Level events go from the recording
 * context into `LevelBars`, and a completed bar asks for one animation frame in which the whole
 * row is drawn anew. None of this passes through React state, so new levels don't render the
 * component again.
 */
import { memo, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useRecordingContext } from '../recording-provider.tsx';
import { BAR_COUNT, LevelBars } from './level-bars.ts';

const BAR_WIDTH = 2;
const BAR_GAP = 2;
const MIN_BAR_HEIGHT = 2;
const CANVAS_HEIGHT = 20;
/**
 * The last bar has no gap after it: (2 + 2) * 40 - 2 = 158.
 */
const CANVAS_WIDTH = (BAR_WIDTH + BAR_GAP) * BAR_COUNT - BAR_GAP;
const SPEECH_BAR_COLOR = 'rgb(20, 184, 166)';
const SILENCE_BAR_COLOR = 'rgb(161, 161, 170)';

/** What takes the place of the bars is as large as they are. */
export const AUDIO_WAVEFORM_SIZE = { width: CANVAS_WIDTH, height: CANVAS_HEIGHT };

function draw(context: CanvasRenderingContext2D, bars: LevelBars): void {
  context.clearRect(0, 0, CANVAS_WIDTH, CANVAS_HEIGHT);
  for (const [index, { level, isSpeech }] of bars.next().entries()) {
    // Level 0 still gives a bar of 2, level 0.5 gives 0.5 * 18 + 2 = 11, and level 1 fills the 20.
    const height = Math.max(MIN_BAR_HEIGHT, level * (CANVAS_HEIGHT - MIN_BAR_HEIGHT) + MIN_BAR_HEIGHT);
    context.fillStyle = isSpeech ? SPEECH_BAR_COLOR : SILENCE_BAR_COLOR;
    context.beginPath();
    // Centred vertically: a bar of height 11 starts at (20 - 11) / 2 = 4.5.
    context.roundRect(index * (BAR_WIDTH + BAR_GAP), (CANVAS_HEIGHT - height) / 2, BAR_WIDTH, height, 1);
    context.fill();
  }
}

/** How loud it is and was just now; speech has a colour of its own. */
export const AudioWaveform = memo(function AudioWaveform({ showLabel = true }: { showLabel?: boolean }) {
  const { t } = useTranslation('transcript');
  const { subscribeToAudioLevel } = useRecordingContext();
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const surface = canvas.current;
    const context = surface?.getContext('2d');
    if (!surface || !context) return;
    // The canvas gets as many pixels as the screen has for it, while its CSS size stays 158 by 20;
    // at a ratio of 2 it is 316 by 40. Setting the width or height resets the context, so the
    // scaling has to come after both.
    const scale = window.devicePixelRatio || 1;
    surface.width = CANVAS_WIDTH * scale;
    surface.height = CANVAS_HEIGHT * scale;
    context.scale(scale, scale);

    const bars = new LevelBars();
    draw(context, bars);
    let frame = 0;
    const stop = subscribeToAudioLevel((event) => {
      // `take` comes first so that every event counts, even while a frame is pending. One pending
      // frame is enough, as it draws whatever is waiting by then.
      if (!bars.take(event) || frame) return;
      frame = requestAnimationFrame(() => {
        frame = 0;
        draw(context, bars);
      });
    });
    // Unsubscribing first means no new frame can be requested after the pending one is cancelled.
    return () => {
      stop();
      cancelAnimationFrame(frame);
    };
  }, [subscribeToAudioLevel]);

  return (
    <div className="grid justify-items-center gap-1">
      {showLabel && <span className="text-muted-foreground text-xs">{t('collectingAudio')}</span>}
      <canvas ref={canvas} style={AUDIO_WAVEFORM_SIZE} aria-hidden />
    </div>
  );
});
