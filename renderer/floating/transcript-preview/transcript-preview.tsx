/*
 * Shows the start card while there is one, and otherwise the latest lines of the note that is
 * being recorded. Both are fetched once at first and then kept up to date by events: a changed
 * card arrives with its event, while a saved segment only causes the transcript to be read again.
 * While the start card is shown, TranscriptCard isn't mounted and no lines are read. The
 * visibility of the page goes to both, as it unfolds the card and switches the reading on.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { getSpeakerTint } from '#renderer/transcript/speakers/speaker-color.ts';
import type { RecentTranscript, StartCardView } from '#shared/recording/floating-windows.ts';
import type { TranscriptLine } from '#shared/transcript/recent-lines.ts';
import { parseSpeakerIndex, resolveSpeakerName } from '#shared/transcript/speakers.ts';
import { formatRelativeTime } from '#shared/transcript/text.ts';
import { RecordingStartCard } from '../start-card/start-card.tsx';
import { useRecordingStatus } from '../use-recording-status.ts';
import { RecordingSettingsBar } from './recording-settings-bar.tsx';

/** What was said last, or in its place the card that offers a recording. */
export function RecordingTranscriptPreview() {
  const card = useStartCard();
  const isVisible = usePageVisibility();
  return card ? (
    <RecordingStartCard card={card} isVisible={isVisible} />
  ) : (
    <TranscriptCard isVisible={isVisible} />
  );
}

function useStartCard(): StartCardView | null {
  const [card, setCard] = useState<StartCardView | null>(null);
  useEffect(() => {
    let isOld = false;
    // Subscribed before the first card is asked for, so that no change is missed in between.
    const stop = api.recordingChip.onStartCardChanged((changed) => {
      // A change that arrives before the first answer is newer, so that answer is then dropped. A
      // flag is needed because null is a real value here: it can mean that the card has just gone,
      // which looks the same as nothing having been heard yet.
      isOld = true;
      setCard(changed);
    });
    api.recordingChip
      .getStartCard()
      .then((first) => !isOld && setCard(first))
      .catch((error) => console.error('[RecordingChip] The start card is not known:', error));
    return stop;
  }, []);
  return card;
}

function usePageVisibility(): boolean {
  const [isVisible, setVisible] = useState(!document.hidden);
  useEffect(() => {
    const look = () => setVisible(!document.hidden);
    document.addEventListener('visibilitychange', look);
    return () => document.removeEventListener('visibilitychange', look);
  }, []);
  return isVisible;
}

/** Read while somebody looks, whenever a line has come. */
function useRecentTranscript(isVisible: boolean, noteId: string | null): RecentTranscript | null {
  const [transcript, setTranscript] = useState<RecentTranscript | null>(null);
  useEffect(() => {
    // The last transcript stays in state while the page is hidden; it is read afresh once the page
    // is visible again.
    if (!isVisible || noteId === null) return;
    // An answer may still be on its way when the page is hidden or the note changes. This flag
    // belongs to one run of the effect and keeps such an answer out of the state.
    let isGone = false;
    const read = () =>
      api.recordingChip
        .getRecentTranscript()
        .then((latest) => !isGone && setTranscript(latest))
        .catch((error) => console.error('[RecordingChip] The transcript could not be read:', error));
    // Catches up on the lines saved while nothing was subscribed.
    void read();
    const stop = api.transcription.onSegmentSaved((saved) => {
      // The event serves only as a signal: the recent lines are read again as a whole instead of
      // adding the saved one to them. Segments of other notes are passed over.
      if (saved.noteId === noteId) void read();
    });
    return () => {
      isGone = true;
      stop();
    };
  }, [isVisible, noteId]);
  return transcript;
}

/**
 * Lines are stacked against the bottom edge, so when they don't all fit, the upper ones are cut
 * off and the last one stays in view.
 */
function TranscriptCard({ isVisible }: { isVisible: boolean }) {
  const { t } = useTranslation('transcript');
  const status = useRecordingStatus();
  const transcript = useRecentTranscript(isVisible, status.noteId);
  // A transcript not read yet and one without lines look the same: both show the text about audio
  // being collected.
  const lines = transcript?.lines ?? [];
  return (
    <div className="flex h-full flex-col overflow-hidden rounded-xl border bg-card">
      <div className="relative flex min-h-0 flex-1 flex-col justify-end gap-2.5 overflow-hidden px-3 py-2.5">
        {lines.length === 0 && <p className="m-auto text-muted-foreground text-xs">{t('collectingAudio')}</p>}
        {lines.map((line) => (
          <Line key={line.id} line={line} speakers={transcript as RecentTranscript} />
        ))}
      </div>
      <RecordingSettingsBar status={status} />
    </div>
  );
}

/**
 * One line of the transcript, with a speaker's badge if the speaker is known. The badge takes its
 * letter through Array.from, which keeps a character made of two UTF-16 units whole.
 */
function Line({
  line: { text, speakerId, startMs },
  speakers: { speakerNames, speakerColors },
}: {
  line: TranscriptLine;
  speakers: RecentTranscript;
}) {
  const { t } = useTranslation('common');
  const time = (
    <span className="text-[11px] text-muted-foreground tabular-nums">{formatRelativeTime(startMs)}</span>
  );
  // Without a speaker there is neither badge nor name, just the time above the text.
  if (!speakerId) {
    return (
      <div className="passing-in grid gap-0.5">
        {time}
        <p className="text-[13px] leading-snug">{text}</p>
      </div>
    );
  }
  const name = resolveSpeakerName(speakerId, speakerNames)?.trim();
  // A name that is missing or only blanks gives way to a numbered label; the || matters, as a
  // trimmed blank name is an empty string and not null. Index 0 becomes number 1.
  const label = name || t('recordingChipSpeakerLabel', { number: parseSpeakerIndex(speakerId) + 1 });
  const tint = getSpeakerTint(speakerId, speakerColors);
  return (
    <div className="passing-in flex gap-2">
      <span
        className="mt-0.5 grid size-5 shrink-0 place-items-center rounded-full font-medium text-[11px]"
        style={tint}
        aria-hidden
      >
        {Array.from(label)[0]?.toUpperCase()}
      </span>
      <div className="min-w-0">
        <p className="flex items-baseline gap-1.5">
          <span className="truncate font-medium text-xs" style={{ color: tint.color }}>
            {label}
          </span>
          {time}
        </p>
        <p className="text-[13px] leading-snug">{text}</p>
      </div>
    </div>
  );
}
