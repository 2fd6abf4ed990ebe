import { setTimeout as sleep } from 'node:timers/promises';
import { safeBroadcast } from '#bridge/server/events.ts';
import type { App } from '#main/foundation/app.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import { CALENDAR_RETURN_ADDRESS, CONNECT_RETRY_DELAYS_MS } from '../constants.ts';
import { CalendarRequestError, isSessionGone } from './calendar-cloud.ts';
import { type GoogleCalendarService, PROVIDER } from './google-calendar-service.ts';

type ConnectAnswer = { success: true } | { success: false; error: string };

interface Needs extends Pick<App, 'openExternalHttps'> {
  readonly calendar: GoogleCalendarService;
  readonly retryDelaysMs?: readonly number[];
}

/** Sends users to the page on which they let Orvo see their calendar, and hears how that went. */
export class CalendarConnection {
  readonly #needs: Needs;
  /** The screen that asked for the connection, while it is awaited. */
  #awaitedBy: string | null = null;

  constructor(needs: Needs) {
    this.#needs = needs;
    needs.calendar.onSnapshotChanged(() => this.#lookWhetherConnected());
  }

  async connect(source: string): Promise<ConnectAnswer> {
    trackEvent('calendar_connection_started', { ...PROVIDER, source });
    this.#awaitedBy = source;
    const answer = await this.#openPage();
    if (!answer.success) this.#giveUp(answer.error);
    return answer;
  }

  async #openPage(): Promise<ConnectAnswer> {
    const { calendar, openExternalHttps, retryDelaysMs = CONNECT_RETRY_DELAYS_MS } = this.#needs;
    // One for all attempts: another account that comes on screen meanwhile isn't connected in this one's place.
    const cloud = calendar.cloud();
    if (!cloud) return { success: false, error: 'not_authenticated' };
    for (let attempt = 1; ; attempt++) {
      const delay = retryDelaysMs[attempt - 1];
      try {
        await openExternalHttps(await cloud.connect());
        return { success: true };
      } catch (error) {
        if (isSessionGone(error)) return { success: false, error: 'not_authenticated' };
        const status = error instanceof CalendarRequestError ? error.status : undefined;
        const isPassing = status === undefined || status >= 500;
        if (!isPassing || delay === undefined) {
          console.error(`[GoogleCalendar] Connect failed after ${attempt} attempt(s):`, error);
          return { success: false, error: status ? `connect_failed_${status}` : 'network_error' };
        }
      }
      await sleep(delay);
    }
  }

  /** Nobody waits any more: another account is on screen. */
  forget(): void {
    this.#awaitedBy = null;
  }

  /**
   * The browser comes back. Any page there can open this address, so it only says that there is news; what is true the
   * cloud is asked.
   */
  handleLink(url: string): void {
    if (!url.startsWith(CALENDAR_RETURN_ADDRESS)) return;
    const { pathname, searchParams } = new URL(url);
    if (pathname !== '/connected' && this.#awaitedBy !== null) {
      const reason = searchParams.get('reason') ?? 'unknown';
      this.#giveUp(reason);
      safeBroadcast('calendar:connectResult', { success: false, reason });
    }
    // Who connects the same calendar once more makes no news.
    void this.#needs.calendar.refreshAnew().then(() => this.#lookWhetherConnected());
  }

  #lookWhetherConnected(): void {
    const { connected, email } = this.#needs.calendar.peekSnapshot();
    if (!connected || this.#awaitedBy === null) return;
    trackEvent('calendar_connection_completed', { ...PROVIDER, source: this.#awaitedBy });
    this.#awaitedBy = null;
    safeBroadcast('calendar:connectResult', { success: true, ...(email && { email }) });
  }

  #giveUp(reason: string): void {
    const source = this.#awaitedBy ?? 'unknown';
    trackEvent('calendar_connection_failed', {
      ...PROVIDER,
      source,
      error_kind: classifyAnalyticsError(reason),
    });
    this.#awaitedBy = null;
  }
}
