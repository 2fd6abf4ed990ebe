import type { PrivateNoteDestination } from '#bridge/contract/app.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { getAudioSystem } from '#main/audio/capture/audio-system.ts';
import type { App } from '#main/foundation/app.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { RecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import type { MicrophoneActivityMonitor, MicrophoneUser } from '#platform/audio/audio.ts';
import {
  type CalendarEvent,
  type CalendarSnapshot,
  getShownEvents,
} from '#shared/calendar/calendar-snapshot.ts';
import {
  CALENDAR_ALERT_LEAD_MS,
  CALENDAR_CALL_MATCH_MS,
  CALENDAR_CHECK_MS,
  MEETING_ABSENCE_RESET_MS,
} from '../constants.ts';
import type { MeetingAlertOutcome } from './alert-outcome.ts';
import { type AlertedMeeting, MeetingAlert } from './meeting-alert.ts';
import {
  isAlertableMeeting,
  isMeetingProcess,
  mayBeCallOf,
  meetingAppName,
  meetingProcessKey,
  meetingServiceName,
} from './meeting-programs.ts';

interface Needs extends Pick<App, 'program' | 'desktop' | 'mainWindow' | 'openWindow' | 'openExternal'> {
  readonly recorder: Pick<RecordingOrchestrator, 'isLifecycleActive' | 'onStatusChanged'>;
  /** As it is known, without asking anybody. */
  calendar(): CalendarSnapshot;
}

/** Notices meetings, by who uses the microphone and by the calendar, and offers to record each of them once. */
export class MeetingDetection {
  readonly #needs: Needs;
  #monitor: MicrophoneActivityMonitor | null = null;
  #checkTimer: NodeJS.Timeout | undefined;
  /** Programs whose meeting was recorded or declined, for as long as it lasts. */
  readonly #suppressed = new Set<string>();
  #resetTimer: NodeJS.Timeout | undefined;
  /** Meetings of the calendar that were announced, each by what `appointmentOf` says. */
  readonly #prompted = new Set<string>();
  /** Those that were due before they began; whichever another one's alert held up is still announced a little later. */
  readonly #waiting = new Set<string>();
  /** Those for which the user has decided. */
  readonly #answered = new Set<string>();
  #atMicrophone: readonly MicrophoneUser[] = [];
  #alert: MeetingAlert | null = null;

  constructor(needs: Needs) {
    this.#needs = needs;
    needs.recorder.onStatusChanged(({ phase }) => {
      if (phase === 'starting' || phase === 'recording') this.#answer('recording_started');
    });
    settingsStorage.watch('settings', ['meetingNotificationsEnabled'], () => {
      const isWanted = settingsStorage.get('settings', 'meetingNotificationsEnabled');
      console.log(`[MeetingDetection] Notifications ${isWanted ? 'enabled' : 'disabled'}`);
      if (isWanted) this.start();
      else this.stop();
    });
  }

  start(): void {
    if (this.#checkTimer || !settingsStorage.get('settings', 'meetingNotificationsEnabled')) return;
    this.#listenToMicrophone();
    this.#checkTimer = setInterval(() => this.#checkCalendar(), CALENDAR_CHECK_MS).unref();
    this.#checkCalendar();
  }

  stop(): void {
    if (!this.#checkTimer) return;
    console.log('[MeetingDetection] Stopped');
    this.#monitor?.stop();
    this.#monitor = null;
    clearInterval(this.#checkTimer);
    this.#checkTimer = undefined;
    this.#alert?.close('service_stopped');
    this.#resetSuppressed();
  }

  /** The page is that of the alert on screen; whatever others say about it doesn't count. */
  alertOf(page: Sender): MeetingAlert | null {
    return this.#alert?.owns(page) ? this.#alert : null;
  }

  /** Offers no meeting any more that was moved or cancelled meanwhile, or is another account's. */
  followCalendar(): void {
    const offered = this.#alert?.meeting.event;
    if (!this.#alert || !offered) return;
    if (this.#meetings().some((event) => appointmentOf(event) === appointmentOf(offered))) return;
    this.#alert.close('meeting_ended');
    this.#checkMicrophone(this.#atMicrophone);
  }

  /** Records the meeting of the alert, in the main window. */
  async confirm(destination: PrivateNoteDestination | null): Promise<void> {
    if (!this.#alert) return;
    console.log('[MeetingDetection] User confirmed, starting recording');
    const { event, opensLink } = this.#alert.meeting;
    this.#answer('confirm', true);
    const { mainWindow, openExternal } = this.#needs;
    await mainWindow.showOrCreate();
    const note = event && { eventId: event.id, title: event.title, start: event.start, end: event.end };
    mainWindow.tell('app:startRecording', [destination, note, { followSystemAudioSetting: true }]);
    if (opensLink && event?.meetingUrl) await openExternal(event.meetingUrl);
  }

  cancel(reason: 'dismiss' | 'timeout'): void {
    if (!this.#alert) return;
    console.log(
      `[MeetingDetection] ${reason === 'dismiss' ? 'User cancelled alert' : 'Nobody answered the alert'}`,
    );
    if (reason === 'dismiss') {
      this.#answer('dismiss', true);
      return;
    }
    this.#leaveUnanswered(true);
  }

  async openSettings(): Promise<void> {
    console.log('[MeetingDetection] User opening settings');
    this.#alert?.close('settings', true);
    const { mainWindow } = this.#needs;
    await mainWindow.showOrCreate();
    mainWindow.tell('app:openSettings', undefined);
  }

  #answer(outcome: MeetingAlertOutcome, isUserAction = false): void {
    if (!this.#alert) return;
    const { processKey, event } = this.#alert.meeting;
    if (processKey) this.#suppressed.add(processKey);
    if (event) this.#answered.add(appointmentOf(event));
    this.#alert.close(outcome, isUserAction);
  }

  /** Who wasn't there to answer is asked again when the call begins. */
  #leaveUnanswered(isUserAction = false): void {
    if (!this.#alert) return;
    const { processKey, event } = this.#alert.meeting;
    if (processKey) this.#suppressed.add(processKey);
    // A call that was offered says as much of its meeting as the calendar would.
    if (event) this.#prompted.add(appointmentOf(event));
    this.#alert.close('timeout', isUserAction);
  }

  #show(meeting: AlertedMeeting): void {
    const { program, desktop, openWindow } = this.#needs;
    const alert: MeetingAlert = new MeetingAlert(meeting, {
      program,
      desktop,
      openWindow,
      onClosed: () => {
        if (this.#alert === alert) this.#alert = null;
      },
    });
    this.#alert = alert;
  }

  // ── Calls ─────────────────────────────────────────────────────────────────────────────────────────────────

  #listenToMicrophone(): void {
    try {
      const monitor = getAudioSystem().createMicrophoneActivityMonitor({ scope: 'all' });
      monitor.on('change', (isActive, users) => {
        if (isActive) {
          console.log(`[MeetingDetection] Mic active: [${users.map(({ name }) => name).join(', ')}]`);
        }
        this.#checkMicrophone(isActive ? users : []);
      });
      monitor.on('error', (error) => console.error('[MeetingDetection] Monitor error:', error));
      monitor.start();
      this.#monitor = monitor;
      console.log('[MeetingDetection] Started');
    } catch (error) {
      console.error('[MeetingDetection] Failed to start:', error);
    }
  }

  #checkMicrophone(users: readonly MicrophoneUser[]): void {
    this.#atMicrophone = users;
    const active = users.filter(isMeetingProcess);
    const [first] = active;
    if (!first) {
      if (this.#alert?.meeting.processKey) this.#alert.close('meeting_ended');
      this.#resetTimer ??= setTimeout(() => this.#resetSuppressed(), MEETING_ABSENCE_RESET_MS).unref();
      return;
    }
    clearTimeout(this.#resetTimer);
    this.#resetTimer = undefined;
    const keys = new Set(active.map(meetingProcessKey));
    for (const key of this.#suppressed) if (!keys.has(key)) this.#suppressed.delete(key);

    const meeting = active.find((one) => !this.#suppressed.has(meetingProcessKey(one)));
    const event = meeting ? this.#eventOfCall(meeting) : null;
    if (this.#alert) {
      // The call may be one from before, whose own alert has given way to this one.
      if (!meeting) return;
      const { meeting: offered } = this.#alert;
      const isOther = event && mayBeCallOf(meeting, event) && !this.#isAnswered(event);
      if (!isOther || !offered.event || mayBeCallOf(meeting, offered.event)) {
        // Whoever was told of the meeting has gone there already.
        Object.assign(offered, { processKey: meetingProcessKey(meeting), opensLink: false });
        return;
      }
      this.#leaveUnanswered();
    }
    if (this.#needs.recorder.isLifecycleActive) {
      for (const key of keys) this.#suppressed.add(key);
      return;
    }
    if (!meeting) return;
    console.log(`[MeetingDetection] Meeting detected: ${meeting.name}`);
    if (event && this.#isAnswered(event)) {
      // The answer holds for the whole call, not only while it can still be told which meeting it is.
      this.#suppressed.add(meetingProcessKey(meeting));
      return;
    }
    this.#show({
      processKey: meetingProcessKey(meeting),
      event,
      appName: meetingAppName(meeting),
      opensLink: false,
    });
  }

  #resetSuppressed(): void {
    clearTimeout(this.#resetTimer);
    this.#resetTimer = undefined;
    this.#suppressed.clear();
  }

  /** The meeting whose call has the microphone now: of several the latest, and of two at once the one without an answer. */
  #eventOfCall(call: MicrophoneUser): CalendarEvent | null {
    const now = Date.now();
    const startOf = (event: CalendarEvent) => Date.parse(event.start);
    const [latest = null] = this.#meetings()
      .filter((event) => {
        const start = startOf(event);
        return now >= start - CALENDAR_ALERT_LEAD_MS && now <= start + CALENDAR_CALL_MATCH_MS;
      })
      .sort(
        (one, other) =>
          Number(mayBeCallOf(call, other)) - Number(mayBeCallOf(call, one)) ||
          startOf(other) - startOf(one) ||
          Number(this.#isAnswered(one)) - Number(this.#isAnswered(other)),
      );
    return latest;
  }

  // ── The calendar ──────────────────────────────────────────────────────────────────────────────────────────

  #meetings(): CalendarEvent[] {
    return getShownEvents(this.#needs.calendar()).filter(isAlertableMeeting);
  }

  #isAnswered(event: CalendarEvent): boolean {
    return this.#answered.has(appointmentOf(event));
  }

  /** Announces a meeting that is about to begin, or that has just begun while another one was announced. */
  #checkCalendar(): void {
    if (this.#needs.recorder.isLifecycleActive) return;
    const now = Date.now();
    const offered = this.#alert?.meeting.event;
    const due = this.#meetings().filter((event) => {
      const startsIn = Date.parse(event.start) - now;
      const appointment = appointmentOf(event);
      if (offered && appointmentOf(offered) === appointment) return false;
      const isNews = !this.#prompted.has(appointment) && !this.#answered.has(appointment);
      const latest = this.#waiting.has(appointment) ? -CALENDAR_ALERT_LEAD_MS : 0;
      return isNews && startsIn > latest && startsIn <= CALENDAR_ALERT_LEAD_MS;
    });
    for (const event of due) this.#waiting.add(appointmentOf(event));
    const [next] = due;
    if (!next || (this.#alert && !this.#alert.givesWay())) return;
    this.#leaveUnanswered();
    this.#prompted.add(appointmentOf(next));
    console.log('[MeetingDetection] Calendar meeting starts soon');
    const appName = meetingServiceName(next.meetingUrl);
    this.#show({ processKey: null, event: next, appName, opensLink: true });
  }
}

/** A meeting that is moved is announced once more, at its new time. */
const appointmentOf = ({ id, start }: CalendarEvent) => `${id} ${Date.parse(start)}`;
