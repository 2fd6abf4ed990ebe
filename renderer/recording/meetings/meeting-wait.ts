import {
  type CalendarEvent,
  type CalendarSnapshot,
  getVisibleCalendarIds,
} from '#shared/calendar/calendar-snapshot.ts';

/** From the begin of the meeting until the recording starts by itself. */
export const AUTO_START_DELAY_MS = 10_000;
/** So much later it starts without an answer of the calendar: a network that is silent must not cost the begin. */
const CALENDAR_PATIENCE_MS = 5_000;
/** A recording that begins within this time was started by the countdown. */
const AUTO_START_NOTICE_WINDOW_MS = 30_000;
/** So long after its end a meeting may still turn out to have been moved to a later time. */
const MOVED_MEETING_WINDOW_MS = 24 * 60 * 60_000;

/** A note that was made for a meeting. */
export interface MeetingNote {
  calendar_event_id: string | null;
  calendar_event_start: string | null;
  calendar_event_end: string | null;
  /** Of a team space; null: the user's own. */
  channel_id: string | null;
  components: readonly { component_type: string }[];
}

export interface Surroundings {
  note: MeetingNote | null;
  /** Unknown until the calendar has answered. */
  snapshot: CalendarSnapshot | undefined;
  /** Whether anything is being recorded, or about to be. */
  isRecording: boolean;
  isStarting: boolean;
  isRecordingThisNote: boolean;
}

interface Needs {
  refreshCalendar(): Promise<unknown>;
  /** Counts down in a window above all others; false when that isn't possible or needed. */
  showCard(): Promise<boolean>;
  endCard(): void;
  startRecording(how: { startsByItself: boolean }): void;
  /** The countdown has started the recording, and nobody has pressed anything. */
  onStartedByItself(): void;
  mayRecordByItself(): boolean;
  stopRecordingByItself(): void;
}

export type MeetingWaitView =
  | { kind: 'waiting' | 'in-progress'; startsAt: number; recordsByItself: boolean }
  | { kind: 'countdown'; seconds: number };

interface Countdown {
  endsAt: number;
  /** The calendar was asked again: the meeting may have been moved. */
  isRechecked: boolean;
  card: 'none' | 'shown' | 'pressed';
}

/** Whether it is worth asking the calendar about the note's meeting. */
export function mayMeetingStillCome(
  { calendar_event_id, calendar_event_end }: MeetingNote,
  now: number,
): boolean {
  return calendar_event_id !== null && timeOf(calendar_event_end) > now - MOVED_MEETING_WINDOW_MS;
}

const timeOf = (text: string | null | undefined) => (text ? Date.parse(text) : Number.NaN);

/** Waits for the meeting of one open note, and records it when it begins if the user lets it. */
export class MeetingWait {
  readonly #needs: Needs;
  #surroundings: Surroundings = {
    note: null,
    snapshot: undefined,
    isRecording: false,
    isStarting: false,
    isRecordingThisNote: false,
  };
  /** The note was open before its meeting began; else nothing starts by itself. */
  #isArmed = false;
  #hasStarted = false;
  #wasRecorded = false;
  #isDismissed = false;
  #countdown: Countdown | null = null;
  #noticeUntil = 0;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Takes in what has changed; to be called every second as well while there is a view. */
  look(now: number, surroundings: Surroundings = this.#surroundings): MeetingWaitView | null {
    this.#surroundings = surroundings;
    if (surroundings.isRecordingThisNote) this.#noteRecording(now);
    const meeting = this.#findMeeting(now);
    const isCounting = meeting !== null && this.#isCounting(meeting, now);
    if (isCounting) this.#count(now);
    else this.#endCountdown();
    if (!meeting) return null;

    const { startsAt, recordsByItself } = meeting;
    if (this.#countdown) {
      const seconds = Math.max(1, Math.ceil((this.#countdown.endsAt - now) / 1000));
      return { kind: 'countdown', seconds };
    }
    return now >= startsAt
      ? { kind: 'in-progress', startsAt, recordsByItself: false }
      : { kind: 'waiting', startsAt, recordsByItself };
  }

  #noteRecording(now: number): void {
    this.#wasRecorded = true;
    if (now < this.#noticeUntil) this.#needs.onStartedByItself();
    this.#noticeUntil = 0;
  }

  /** Nothing when the note waits for no meeting. */
  #findMeeting(now: number): { startsAt: number; recordsByItself: boolean } | null {
    const { note, snapshot, isRecording, isStarting } = this.#surroundings;
    if (!note?.calendar_event_id || isRecording || isStarting || this.#wasRecorded || this.#isDismissed) {
      return null;
    }
    const event = snapshot && findEvent(snapshot, note.calendar_event_id);
    // Deleted, or moved into a calendar that isn't shown.
    if (snapshot?.connected && !event) return null;
    const startsAt = timeOf(event?.start ?? note.calendar_event_start);
    const endsAt = timeOf(event?.end ?? note.calendar_event_end);
    const isOpen = Number.isFinite(startsAt) && now < endsAt;
    if (!isOpen || note.components.some((component) => component.component_type === 'recording')) return null;
    // What a team sees isn't recorded without a press.
    const recordsByItself =
      event !== undefined && note.channel_id === null && this.#needs.mayRecordByItself();
    return { startsAt, recordsByItself };
  }

  #isCounting({ startsAt, recordsByItself }: { startsAt: number; recordsByItself: boolean }, now: number) {
    if (!recordsByItself) return false;
    if (now < startsAt) this.#isArmed = true;
    return this.#isArmed && !this.#hasStarted && now >= startsAt;
  }

  #count(now: number): void {
    this.#countdown ??= this.#beginCountdown(now);
    const { endsAt, isRechecked, card } = this.#countdown;
    const isOver = card === 'pressed' || (card === 'none' && now >= endsAt);
    if (!isOver || (!isRechecked && now < endsAt + CALENDAR_PATIENCE_MS)) return;
    this.#hasStarted = true;
    const startsByItself = card !== 'pressed';
    this.#noticeUntil = startsByItself ? now + AUTO_START_NOTICE_WINDOW_MS : 0;
    this.#countdown = null;
    this.#needs.startRecording({ startsByItself });
  }

  #beginCountdown(now: number): Countdown {
    const countdown: Countdown = { endsAt: now + AUTO_START_DELAY_MS, isRechecked: false, card: 'none' };
    this.#needs
      .refreshCalendar()
      .catch((error) => console.error('Failed to refresh calendar before auto-record:', error))
      .finally(() => {
        countdown.isRechecked = true;
      });
    this.#needs
      .showCard()
      .then((isShown) => {
        if (!isShown) return;
        if (this.#countdown === countdown) countdown.card = 'shown';
        else this.#needs.endCard();
      })
      .catch((error) => console.error('Failed to show the meeting start card:', error));
    return countdown;
  }

  #endCountdown(): void {
    const card = this.#countdown?.card;
    this.#countdown = null;
    if (card === 'shown') this.#needs.endCard();
  }

  /** What the user did with the card. */
  takeCardResult(result: 'start' | 'cancel' | 'handBack'): void {
    const countdown = this.#countdown;
    if (countdown?.card !== 'shown') return;
    if (result === 'start') countdown.card = 'pressed';
    else {
      countdown.card = 'none';
      // A new one begins with the next look.
      this.#countdown = null;
      if (result === 'cancel') this.dismiss();
    }
  }

  /** The user doesn't want this meeting to be recorded by itself. */
  dismiss(): void {
    this.#needs.stopRecordingByItself();
    this.#isDismissed = true;
  }

  close(): void {
    this.#endCountdown();
    this.#isDismissed = true;
  }
}

function findEvent(snapshot: CalendarSnapshot, id: string): CalendarEvent | undefined {
  const visible = getVisibleCalendarIds(snapshot);
  return snapshot.events.find((event) => event.id === id && !event.allDay && visible.has(event.calendarId));
}
