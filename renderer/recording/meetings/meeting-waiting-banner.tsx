/*
 * Shows a bar above a note whose meeting is coming or running, and connects MeetingWait to the
 * app. An effect hands the wait the current time, note, calendar and recording state, and keeps
 * the view it returns. While there is a view, a timer repeats this every second; the wait itself
 * has no timer. Recording, card and notification are reached through the callbacks given to the
 * wait when it is created.
 */
import { useQuery } from '@tanstack/react-query';
import { CalendarClock, Mic } from 'lucide-react';
import { useEffect, useMemo, useReducer, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { revisionsRead } from '#renderer/documents/revisions-read.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { noteRead } from '#renderer/notes/note-read.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import type { NoteComponentRevision } from '#shared/notes/note-component.ts';
import { waitingMeetingTexts } from '#shared/texts/meeting-texts.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { mayAutoRecordHere, turnAutoRecordOff } from './auto-record-choice.ts';
import {
  AUTO_START_DELAY_MS,
  MeetingWait,
  type MeetingWaitView,
  mayMeetingStillCome,
} from './meeting-wait.ts';
import { useCalendar } from './use-calendar.ts';

/** The note of a meeting waits for it, and is recorded when it begins. */
export function MeetingWaitingBanner({ noteId }: { noteId: string }) {
  const accountId = useAccountId();
  const { data: note } = useQuery(noteRead(accountId, noteId));
  const isOfMeeting = Boolean(note?.calendar_event_id);
  // Which parts there are, not what they say: this is read again while the note is written.
  const { data: components } = useQuery({ ...revisionsRead(accountId, noteId), enabled: isOfMeeting });
  // Kept the same object until one of its parts changes, since the effect that calls look depends
  // on it and would otherwise run after every render.
  const meetingNote = useMemo(() => note && components && { ...note, components }, [note, components]);
  // Most notes belong to no meeting.
  if (!isOfMeeting || !meetingNote) return null;
  // The key gives another note a fresh wait. The wait is made once and its callbacks hold on to
  // the note's id, so reusing it would record the wrong note.
  return <MeetingBanner key={noteId} note={meetingNote} />;
}

type MeetingNote = LectureNote & { components: readonly NoteComponentRevision[] };

function useMeetingWait(note: MeetingNote): { view: MeetingWaitView | null; wait: MeetingWait } {
  const { t } = useTranslation('layout');
  const { isRecording, isStarting, recordingNoteId, startRecording } = useTranscription();
  // The calendar is followed only until a day after the noted end. For a meeting that ended 25
  // hours ago the snapshot stays undefined.
  const snapshot = useCalendar(mayMeetingStillCome(note, Date.now()));
  const title = note.title || t('calendar.untitledEvent');
  // The wait outlives many renders, but its callbacks are made in the first. Through this ref they
  // get the present title, language and startRecording when they are called.
  const latest = useRef({ t, title, startRecording });
  latest.current = { t, title, startRecording };
  const [wait] = useState(
    () =>
      new MeetingWait({
        refreshCalendar: () => api.calendar.refresh(),
        showCard: () =>
          api.recordingChip.showMeetingStartCard({
            title: latest.current.title.slice(0, 500),
            countdownMs: AUTO_START_DELAY_MS,
          }),
        endCard: () => void api.recordingChip.endMeetingStartCard(),
        startRecording: (how) => void latest.current.startRecording(note.id, how),
        onStartedByItself() {
          // Whoever has the window in front of them needs no notification that recording has
          // begun.
          if (document.hasFocus()) return;
          const { t, title } = latest.current;
          void api.app.notify({
            title: t('calendar.autoStartedTitle', { title }),
            body: t('calendar.autoStartedBody'),
          });
        },
        // Asked anew at each look that gets that far, so a choice stored meanwhile counts at once.
        mayRecordByItself: () => mayAutoRecordHere(note.id),
        stopRecordingByItself: () => turnAutoRecordOff(note.id),
      }),
  );

  const [view, setView] = useState<MeetingWaitView | null>(null);
  // The number itself is of no interest: a change of it makes the effect below look again.
  const [seconds, tick] = useReducer((count: number) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks again every second
  useEffect(() => {
    // A recording of another note also holds this meeting back, but only one of this note counts
    // as its own and ends the wait for good.
    const isRecordingThisNote = isRecording && recordingNoteId === note.id;
    setView(wait.look(Date.now(), { note, snapshot, isRecording, isStarting, isRecordingThisNote }));
  }, [wait, note, snapshot, isRecording, isStarting, recordingNoteId, seconds]);
  const isShown = view !== null;
  useEffect(() => {
    // Without a view nothing ticks. The wait is then asked again only when the note, the calendar
    // or the recording state changes, which is also how a view can come back.
    if (!isShown) return;
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [isShown]);
  useEffect(() => {
    const stop = api.recordingChip.onMeetingStartCardResult((result) => {
      wait.takeCardResult(result);
      // Looks at once, so that a pressed start or a handed back countdown doesn't wait for the
      // next second.
      tick();
    });
    return () => {
      stop();
      // Takes down a card that is still shown; otherwise it would go on counting for a note that
      // is no longer open.
      wait.close();
    };
  }, [wait]);
  return { view, wait };
}

function MeetingBanner({ note }: { note: MeetingNote }) {
  const { t, i18n } = useTranslation('layout');
  const lookup = useTextLookup('layout');
  // A press goes past the wait. The wait learns of it through isStarting and isRecording, finds no
  // meeting to wait for, and ends a running countdown together with its card.
  const { startRecording } = useTranscription();
  const { view, wait } = useMeetingWait(note);
  // Hides the bar at once. Dismissing the wait changes no React state, so by itself it would show
  // only after the next look.
  const [isDismissed, setDismissed] = useState(false);
  if (!view || isDismissed) return null;

  const time = (startsAt: number) =>
    new Intl.DateTimeFormat(i18n.language, { hour: 'numeric', minute: '2-digit' }).format(startsAt);
  // A countdown is passed as time left, so 7 seconds become 7000; the other views pass the begin
  // as a clock time in the user's language.
  const { title, body } = waitingMeetingTexts(
    view.kind === 'countdown'
      ? { countdownMs: view.seconds * 1000 }
      : {
          startTime: time(view.startsAt),
          hasBegun: view.kind === 'in-progress',
          startsByItself: view.recordsByItself,
        },
    lookup,
  );
  return (
    <div
      role="status"
      className="flex shrink-0 flex-wrap items-center gap-3 border-b bg-muted px-4 py-2 text-sm"
    >
      <CalendarClock className="size-4 shrink-0 text-muted-foreground" aria-hidden />
      <p className="min-w-0 flex-1">
        <span className="font-medium">{title}</span>{' '}
        <span className="text-muted-foreground tabular-nums">{body}</span>
      </p>
      {(view.kind === 'countdown' || view.recordsByItself) && (
        <Button
          variant="ghost"
          size="sm"
          onClick={() => {
            // Stores the choice for this note, so it still holds when the note is opened again,
            // and stops the present wait.
            wait.dismiss();
            setDismissed(true);
          }}
        >
          {t('calendar.dontAutoRecord')}
        </Button>
      )}
      <Button variant="outline" size="sm" onClick={() => startRecording(note.id)}>
        <Mic aria-hidden />
        {t('calendar.startNow')}
      </Button>
    </div>
  );
}
