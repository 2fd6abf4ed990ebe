import { setImmediate } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { CalendarEventNote } from '#bridge/contract/lecture-notes.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import {
  type CalendarPreferences,
  type CalendarSnapshot,
  NO_CALENDAR,
} from '#shared/calendar/calendar-snapshot.ts';
import { CodedError } from '#shared/coded-error.ts';
import { Emitter, type Stop } from '#shared/emitter.ts';
import { CALENDAR_STALE_MS } from '../constants.ts';
import { type CalendarCloud, createCalendarCloud, isSessionGone } from './calendar-cloud.ts';

export const PROVIDER = { provider: 'google' } as const;

/** The meetings of the account on screen, as they were last read: whoever lists or announces them looks here. */
export class GoogleCalendarService {
  readonly #accountOnScreen: () => AuthService | null;
  readonly #events = new Emitter<{ changed: undefined }>();
  #snapshot: CalendarSnapshot = NO_CALENDAR;
  #refreshing: Promise<CalendarSnapshot> | null = null;
  /** Ends when another account comes on screen, and with it all that was asked for the former one. */
  #turn = new AbortController();
  #lastSave = 0;

  constructor(accountOnScreen: () => AuthService | null) {
    this.#accountOnScreen = accountOnScreen;
  }

  /** For those who look often: asks nobody. */
  peekSnapshot(): CalendarSnapshot {
    return this.#snapshot;
  }

  onSnapshotChanged(listener: () => void): Stop {
    return this.#events.on('changed', listener);
  }

  /** Null while nobody is signed in. */
  cloud(): CalendarCloud | null {
    const account = this.#accountOnScreen();
    return account?.isAuthenticated() ? createCalendarCloud(account, this.#turn.signal) : null;
  }

  changeAccount(): void {
    this.#turn.abort();
    this.#turn = new AbortController();
    this.#refreshing = null;
    this.#settle(NO_CALENDAR);
    void this.refresh();
  }

  refreshIfStale(): void {
    const { fetchedAt } = this.#snapshot;
    if (fetchedAt === null || Date.now() - fetchedAt > CALENDAR_STALE_MS) void this.refresh();
  }

  /** Never fails: then what was known before stays. Whoever asks meanwhile shares the answer. */
  refresh(): Promise<CalendarSnapshot> {
    this.#refreshing ??= this.#refresh(this.#turn.signal);
    return this.#refreshing;
  }

  /** With what has changed just now, which a refresh under way may have missed. */
  async refreshAnew(): Promise<CalendarSnapshot> {
    await this.#refreshing;
    return this.refresh();
  }

  async #refresh(turn: AbortSignal): Promise<CalendarSnapshot> {
    let snapshot: CalendarSnapshot | null = null;
    try {
      snapshot = await this.#read();
    } catch (error) {
      if (isSessionGone(error)) snapshot = nothingRead({ signedIn: false });
      else if (!turn.aborted) {
        console.error('[GoogleCalendar] Refresh failed:', error);
        trackEvent('calendar_refresh_failed', { ...PROVIDER, error_kind: classifyAnalyticsError(error) });
      }
    }
    if (turn.aborted) return this.refresh();
    this.#refreshing = null;
    return snapshot ? this.#settle(snapshot) : this.#snapshot;
  }

  async #read(): Promise<CalendarSnapshot> {
    const cloud = this.cloud();
    if (!cloud) return nothingRead({ signedIn: false });
    const { connected, email } = await cloud.readStatus();
    if (!connected) return nothingRead({ signedIn: true });
    // A moment later the connection that has answered takes the next question, too; else there would be another one.
    await setImmediate();
    const now = new Date();
    const endOfTomorrow = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 23, 59, 59, 999);
    const page = await cloud.readEvents(now, endOfTomorrow);
    if (!page) return nothingRead({ signedIn: true });
    const { events, calendars } = page;
    const preferences = await resolvePreferences(cloud, page.preferences);
    return {
      signedIn: true,
      connected: true,
      ...(email && { email }),
      events,
      calendars,
      preferences,
      fetchedAt: Date.now(),
    };
  }

  /** Shows the change at once. Fails when the cloud refuses it, and then everything is as it was. */
  async setPreferences(changes: Partial<CalendarPreferences>): Promise<CalendarSnapshot> {
    const { signal: turn } = this.#turn;
    const before = this.#snapshot.preferences;
    const save = ++this.#lastSave;
    const show = (preferences: CalendarPreferences) =>
      // A later change has its own answer, and another account its own preferences.
      turn.aborted || save !== this.#lastSave
        ? this.#snapshot
        : this.#settle({ ...this.#snapshot, preferences });
    show({ ...before, ...changes });
    try {
      return show(await this.#signedIn().savePreferences(changes));
    } catch (error) {
      show(before);
      throw error;
    }
  }

  async disconnect(): Promise<CalendarSnapshot> {
    const { signal: turn } = this.#turn;
    try {
      await this.#signedIn().disconnect();
      trackEvent('calendar_disconnected', PROVIDER);
    } catch (error) {
      if (isSessionGone(error)) {
        trackEvent('calendar_disconnected', PROVIDER);
        return turn.aborted ? this.#snapshot : this.#settle(nothingRead({ signedIn: false }));
      }
      console.error('[GoogleCalendar] Disconnect failed:', error);
      trackEvent('calendar_disconnect_failed', { ...PROVIDER, error_kind: classifyAnalyticsError(error) });
    }
    return this.refreshAnew();
  }

  /** The mail addresses of those who take part in a meeting, which may be long over. */
  async listParticipants({
    eventId,
    start,
    end,
  }: Pick<CalendarEventNote, 'eventId' | 'start' | 'end'>): Promise<readonly string[]> {
    const find = (events: CalendarSnapshot['events'] = []) =>
      events.find(({ id }) => id === eventId)?.participants;
    const known = find(this.#snapshot.events);
    if (known) return known;
    const page = await this.cloud()?.readEvents(new Date(start), new Date(end));
    return find(page?.events) ?? [];
  }

  #signedIn(): CalendarCloud {
    const cloud = this.cloud();
    if (!cloud) throw new CodedError('not_authenticated');
    return cloud;
  }

  #settle(snapshot: CalendarSnapshot): CalendarSnapshot {
    const isNews = !isDeepStrictEqual(contentOf(snapshot), contentOf(this.#snapshot));
    this.#snapshot = snapshot;
    // Read every minute, it mostly says the same.
    if (!isNews) return snapshot;
    safeBroadcast('calendar:updated', snapshot);
    this.#events.emit('changed', undefined);
    return snapshot;
  }
}

/** When it was read doesn't matter, only whether it was. */
const contentOf = (snapshot: CalendarSnapshot) => ({ ...snapshot, fetchedAt: snapshot.fetchedAt !== null });

const nothingRead = ({ signedIn }: { signedIn: boolean }): CalendarSnapshot => ({
  ...NO_CALENDAR,
  signedIn,
  fetchedAt: Date.now(),
});

/** Earlier versions kept the choice of calendars on this computer. It moves to the cloud once, unless there is one. */
async function resolvePreferences(
  cloud: CalendarCloud,
  stored: CalendarPreferences | undefined,
): Promise<CalendarPreferences> {
  const visibleCalendarIds = settingsStorage.get('settings', 'calendar.visibleCalendarIds');
  if (!stored) return { ...NO_CALENDAR.preferences, visibleCalendarIds };
  if (visibleCalendarIds === null) return stored;
  let resolved = stored;
  if (stored.visibleCalendarIds === null) {
    try {
      resolved = await cloud.savePreferences({ visibleCalendarIds });
    } catch (error) {
      console.error('[GoogleCalendar] Preference move failed:', error);
      return { ...stored, visibleCalendarIds };
    }
  }
  settingsStorage.set('settings', 'calendar.visibleCalendarIds', null);
  return resolved;
}

let running: GoogleCalendarService | null = null;

/** The room makes the one of the process. */
export function setCalendarService(service: GoogleCalendarService): void {
  running = service;
}

export function getCalendarService(): GoogleCalendarService {
  if (!running) throw new Error('The calendar has not started yet');
  return running;
}
