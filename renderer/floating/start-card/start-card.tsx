/*
 * Shows the card that comes before a recording: a line that tells the state, the toolbar with the
 * settings and, for a meeting, a button that closes it. The view comes in as card and isn't copied
 * here; what the user does goes out through api.recordingChip and shows when a new card is passed
 * in. The state decides what can be done: settings and closing belong to 'configuring', and a
 * click opens the app only in the other states. The card can be dragged in each of them.
 */
import { X } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import {
  START_CARD_SHADOW_MARGIN,
  START_CARD_SIZE,
  type StartCardView,
} from '#shared/recording/floating-windows.ts';
import { Passing } from '../passing.tsx';
import { useRecordingChipDrag } from '../recording-chip/use-recording-chip-drag.ts';
import { RecordingToolbar } from '../recording-toolbar/recording-toolbar.tsx';
import { useSecondsLeft } from './use-seconds-left.ts';

/**
 * Changes nothing on the page by itself: what is drawn follows card.languageListOpen.
 */
const setListOpen = (isOpen: boolean) => void api.recordingChip.setStartCardLanguageListOpen(isOpen);

/** Says that a recording is about to start, and lets its settings be changed until then. */
export function RecordingStartCard({ card, isVisible }: { card: StartCardView; isVisible: boolean }) {
  const { state, languageListOpen, settings, meetingTitle } = card;
  const isConfiguring = state === 'configuring';
  // The list goes as soon as 'configuring' ends, even if languageListOpen is still true, because
  // the settings can't be changed after that.
  const isListOpen = isConfiguring && languageListOpen;
  const isUnfolded = useUnfolded(isVisible);
  // The click is split off because it must not open the app while settings are being chosen. The
  // other handlers stay attached in every state. The hook also clears its drag flag at the next
  // press, so a click that is left out leaves nothing behind.
  const { onClick, ...drag } = useRecordingChipDrag();
  return (
    <div style={{ padding: START_CARD_SHADOW_MARGIN }}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: no key reaches this window */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: no key reaches this window */}
      <div
        className="start-card group relative cursor-grab active:cursor-grabbing"
        data-open={isUnfolded && state !== 'folding' ? '' : undefined}
        style={START_CARD_SIZE}
        onPointerDownCapture={(event) => {
          // The button that opens the list counts as part of it; otherwise this press would close
          // the list and the click that follows could open it again. This has to run in the
          // capture phase, since the toolbar keeps presses from bubbling up to the card.
          const isInList = (event.target as Element).closest('[role=listbox], [aria-haspopup=listbox]');
          if (isListOpen && !isInList) setListOpen(false);
        }}
        {...drag}
        onClick={isConfiguring ? undefined : onClick}
      >
        <div className="flex h-full flex-col justify-center rounded-xl border bg-card px-2 shadow-overlay">
          <div role="status" className="flex h-8 items-center gap-2 px-1">
            <img src="/icon.svg" alt="" className="size-4.5 shrink-0" />
            {meetingTitle && (
              <>
                <span className="min-w-0 truncate font-medium">{meetingTitle}</span>
                <span aria-hidden>·</span>
              </>
            )}
            <StateText card={card} />
          </div>
          <RecordingToolbar
            settings={settings}
            disabled={!isConfiguring}
            isListOpen={isListOpen}
            onListOpenChange={setListOpen}
            onChange={(change) => void api.recordingChip.changeStartCardSetting(change)}
          />
        </div>
        {isConfiguring && meetingTitle !== null && <CloseButton />}
      </div>
    </div>
  );
}

/** Opens with the first frame that the user sees. */
function useUnfolded(isVisible: boolean): boolean {
  const [isUnfolded, setUnfolded] = useState(false);
  useEffect(() => {
    // Folds the card while nobody sees it, so that it opens anew the next time it is shown.
    if (!isVisible) {
      setUnfolded(false);
      return;
    }
    // The card is first rendered without data-open and gets it a frame later, so there is a folded
    // state to open from. If the page is hidden before that frame, the cleanup cancels it.
    const frame = requestAnimationFrame(() => setUnfolded(true));
    return () => cancelAnimationFrame(frame);
  }, [isVisible]);
  return isUnfolded;
}

function StateText({ card: { state, startsAt, meetingTitle } }: { card: StartCardView }) {
  const { t } = useTranslation('common');
  // Null outside 'configuring' ends the timer, so the card isn't rendered again and again after
  // the start.
  const seconds = useSecondsLeft(state === 'configuring' ? startsAt : null);
  // While configuring, a startsAt that lies 4.2 seconds ahead gives 5 and 'counting', and a
  // startsAt of null gives 'held'. The other states are keys of texts themselves.
  const id = state === 'configuring' ? (seconds === null ? 'held' : 'counting') : state;
  const texts = {
    held: t('recordingChipStartHeld'),
    counting: t(meetingTitle === null ? 'recordingChipStartsIn' : 'recordingChipMeetingStartsIn', {
      seconds: seconds ?? 0,
    }),
    starting: t('recordingChipStarting'),
    started: t('recordingChipStarted'),
    folding: t('recordingChipStarted'),
  };
  // During the countdown the text changes with the seconds, but the id stays 'counting', so
  // Passing gets the same item with new words.
  const text = texts[id];
  // What is said after it has started is the same until the end.
  const items = useMemo(() => [{ id: id === 'folding' ? 'started' : id, text }], [id, text]);
  return (
    <span className="relative shrink-0 tabular-nums">
      <Passing items={items}>
        {(item) => <span className={item.id === 'starting' ? 'status-shimmer' : undefined}>{item.text}</span>}
      </Passing>
    </span>
  );
}

/**
 * Keeps its press from the card, which would otherwise capture the pointer for a drag and take the
 * release away from this button.
 */
function CloseButton() {
  const { t } = useTranslation('layout');
  return (
    <button
      type="button"
      aria-label={t('calendar.dontAutoRecord')}
      className="absolute -top-1.25 -left-1.25 grid size-5 place-items-center rounded-full border bg-card text-muted-foreground invisible group-hover:visible hover:text-foreground"
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation();
        void api.recordingChip.closeStartCard();
      }}
    >
      <X className="size-3" aria-hidden />
    </button>
  );
}
