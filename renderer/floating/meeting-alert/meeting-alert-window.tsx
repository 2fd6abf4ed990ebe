/*
 * Runs the alert's window: it reads the meeting from the address, works out how long the offer
 * stands, and joins MeetingAlert to the core, the stored settings and the destination of the note.
 * Pointer and list state come up from the alert and merge into one hold, which stops both the
 * countdown and the repeated sign of life.
 */
import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { StartCardSettingChange } from '#bridge/contract/recording-chip.ts';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import {
  changeTranscriptionSettings,
  useTranscriptionSettings,
} from '#renderer/recording/use-transcription-settings.ts';
import { MeetingAlert } from './meeting-alert.tsx';
import { useAutoDismiss } from './use-auto-dismiss.ts';
import { useMeetingDestination } from './use-meeting-destination.ts';

const AUTO_DISMISS_MS = 30_000;
/** Whoever comes back to the computer as a meeting begins still finds its alert. */
const STAYS_AFTER_START_MS = 60_000;
/** The core closes an alert of which it hears nothing for 35 seconds. */
const SIGN_OF_LIFE_MS = 15_000;

/** `start` is that of a meeting which is announced; who is in a call already has no need of a long offer. */
function offerTime(start: string | null): number {
  // A meeting two minutes away gives 120,000 + 60,000 = 180,000 ms. No start, one already past, or
  // one that can't be parsed gives 30,000, as NaN > 0 is false.
  const untilStart = start === null ? 0 : Date.parse(start) - Date.now();
  return untilStart > 0 ? untilStart + STAYS_AFTER_START_MS : AUTO_DISMISS_MS;
}

/** The alert of the meeting that the window's address names. */
export function MeetingAlertWindow() {
  const [query] = useState(() => new URLSearchParams(location.search));
  // Worked out at the first render only, because the time until the start shrinks with each later
  // one.
  const [offerMs] = useState(() => offerTime(query.get('start')));
  const destination = useMeetingDestination();
  const [isPointedAt, setPointedAt] = useState(false);
  const [isListOpen, setListOpen] = useState(false);
  // An open list holds the alert even when the pointer has left it.
  const isHeld = isPointedAt || isListOpen;

  useEffect(() => void api.meetingAlert.reportStage('renderer_ready'), []);
  useEffect(() => {
    void api.meetingAlert.hold(isHeld);
    if (isHeld) return;
    // While nobody holds the alert the message is repeated every 15 seconds, so that a single lost
    // one still leaves another within the core's 35.
    const timer = setInterval(() => void api.meetingAlert.hold(false), SIGN_OF_LIFE_MS);
    return () => clearInterval(timer);
  }, [isHeld]);
  useEffect(() => void api.meetingAlert.setListOpen(isListOpen), [isListOpen]);
  useAutoDismiss(offerMs, isHeld, () => void api.meetingAlert.cancel('timeout'));

  const stored = useTranscriptionSettings();
  // The card's keys aren't the stored names: 'diarization' is kept as diarizationEnabled. Picking
  // a language also closes the list, which ends the list's part in the hold.
  const change = (changed: StartCardSettingChange) => {
    if (changed.key === 'lectureLanguage') {
      changeTranscriptionSettings({ lectureLanguage: changed.value });
      setListOpen(false);
      void trackProductEvent('lecture_language_changed', { language: changed.value });
    } else if (changed.key === 'diarization') {
      changeTranscriptionSettings({ diarizationEnabled: changed.value });
    } else {
      changeTranscriptionSettings({ includeSystemAudio: changed.value });
      void trackProductEvent('system_audio_toggled', { enabled: changed.value });
    }
  };
  // In the settings below, saving video forces system audio on and locks it; otherwise a choice
  // never made counts as on.
  return (
    <MeetingAlert
      eventTitle={query.get('event')}
      appName={query.get('app')}
      context={query.get('context')}
      settings={{
        lectureLanguage: stored.lectureLanguage,
        diarization: stored.diarizationEnabled,
        includeSystemAudio: stored.saveVideoRecording || (stored.includeSystemAudio ?? true),
        systemAudioLocked: stored.saveVideoRecording,
      }}
      canConfirm={destination !== undefined}
      onConfirm={() => void api.meetingAlert.confirm(destination)}
      onCancel={() => void api.meetingAlert.cancel('dismiss')}
      onOpenSettings={() => void api.meetingAlert.openSettings()}
      onPress={(target) => void api.meetingAlert.reportStage(`pointer_${target}`)}
      onPointedAt={setPointedAt}
      isListOpen={isListOpen}
      onListOpenChange={setListOpen}
      onChange={change}
    />
  );
}
