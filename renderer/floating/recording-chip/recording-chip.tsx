/*
 * Draws the recording chip, a button that can be dragged and whose face shows the sound as bars,
 * or a struck-out microphone when that is disconnected. The recording status picks the colour and
 * the face, while audio events pass through ChipLevels into the state of the bars.
 */
import { MicOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { RECORDING_CHIP_SIZE } from '#shared/recording/floating-windows.ts';
import { useRecordingStatus } from '../use-recording-status.ts';
import { ChipLevels } from './chip-levels.ts';
import { useRecordingChipDrag } from './use-recording-chip-drag.ts';

const MIN_BAR_HEIGHT = 3;
const MAX_BAR_HEIGHT = 12;

/** A keycap that says that something is recorded, and leads to it. */
export function RecordingChip() {
  const { t } = useTranslation('common');
  const { transcriptionPause, micDisconnection } = useRecordingStatus();
  const drag = useRecordingChipDrag();
  // A pause changes only the colour; a lost microphone changes the colour and the face.
  const color = `var(--recording-chip-bar${transcriptionPause || micDisconnection ? '-paused' : ''})`;
  return (
    <div className="p-px" style={RECORDING_CHIP_SIZE}>
      <button
        type="button"
        aria-label={t('recordingChipOpenApp')}
        className="recording-chip-shell group grid h-7.5 w-full cursor-grab place-items-center outline-none active:cursor-grabbing"
        {...drag}
      >
        <span
          className="recording-chip-face grid h-5.5 w-6.5 place-items-center transition-transform duration-150 group-active:scale-96"
          style={{ color }}
        >
          {/* Nothing is heard without a microphone. */}
          {micDisconnection ? <MicOff className="size-3.5" aria-hidden /> : <Waveform />}
        </span>
      </button>
    </div>
  );
}

function Waveform() {
  // These levels only fill the bars until the first sample is complete. The effect keeps a
  // ChipLevels of its own, since its peak and its count must last from event to event.
  const [bars, setBars] = useState(() => new ChipLevels().levels);
  useEffect(() => {
    const levels = new ChipLevels();
    return api.transcription.onAudioLevel((event) => {
      // True at every fifth event only, so the bars are drawn anew then and not for each event.
      if (levels.take(event)) setBars(levels.levels);
    });
  }, []);
  // Heights run from 3 to 12 pixels: levels of 0, 0.35 and 0.7 give 3, 6 and 9. A bar at 0 is
  // dimmed as well.
  return (
    <span className="flex h-3 items-center gap-1" aria-hidden>
      {bars.map((level, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={index}
          className="w-[2.5px] rounded-full bg-current"
          style={{
            height: Math.round(MIN_BAR_HEIGHT + level * (MAX_BAR_HEIGHT - MIN_BAR_HEIGHT)),
            opacity: level > 0 ? 1 : 0.6,
          }}
        />
      ))}
    </span>
  );
}
