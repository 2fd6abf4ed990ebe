import { type CSSProperties, memo } from 'react';
import { useTranslation } from 'react-i18next';
import { MeetingAlert } from '#renderer/floating/meeting-alert/meeting-alert.tsx';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { spokenLanguage } from '#shared/recording/transcription-settings.ts';

/** Of the window in which the real alert opens. */
export const ALERT_WIDTH = 372;

/** The alert of a meeting as it comes, on a stage. */
export function MeetingAlertPicture({
  x,
  y,
  scale,
  shown = 1,
  pressed = false,
  slide = 0,
}: {
  x: number;
  y: number;
  scale: number;
  /** From 0 to 1. */
  shown?: number;
  pressed?: boolean;
  /** How far it comes from the right. */
  slide?: number;
}) {
  return (
    <div
      inert
      className="pointer-events-none absolute top-0 left-0 origin-top-left text-foreground text-sm"
      style={{
        width: ALERT_WIDTH,
        opacity: shown,
        transform: `translate(${x + (1 - shown) * slide}px, ${y}px) scale(${scale})`,
        filter: pressed ? 'brightness(1.12)' : undefined,
      }}
    >
      <ExampleAlert />
    </div>
  );
}

/** Drawn once: only its place changes with the time. */
const ExampleAlert = memo(function ExampleAlert() {
  const { t } = useTranslation('onboarding');
  const { currentLanguage } = useLanguage();
  return (
    <MeetingAlert
      eventTitle={t('calendar.exampleMeeting')}
      appName="Google Meet"
      settings={{
        lectureLanguage: spokenLanguage('', currentLanguage),
        diarization: true,
        includeSystemAudio: true,
        systemAudioLocked: false,
      }}
    />
  );
});

const CHIP_BARS = [0, 1, 2];

/** The recording chip while somebody speaks. */
export function RecordingChipPicture({
  time,
  shown,
  style,
}: {
  /** Of its meter, in seconds. */
  time: number;
  /** From 0 to 1. */
  shown: number;
  /** Its place. */
  style: CSSProperties;
}) {
  return (
    <div
      className="absolute grid size-7.5 place-items-center rounded-[9px] bg-(image:--recording-chip-shell-dark)"
      style={{ ...style, opacity: shown, transform: `translateX(${(1 - shown) * 12}px) scale(1.3)` }}
    >
      <div className="flex h-5.5 w-6.5 items-center justify-center gap-1 rounded-[6px] bg-(image:--recording-chip-face-dark)">
        {CHIP_BARS.map((bar) => (
          <span
            key={bar}
            className="w-[2.5px] rounded-full bg-(--recording-chip-bar)"
            style={{ height: 3 + 9 * Math.abs(Math.sin(4 * time + 1.7 * bar)) }}
          />
        ))}
      </div>
    </div>
  );
}
