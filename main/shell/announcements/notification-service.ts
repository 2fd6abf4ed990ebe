/*
 * Fetches announcements on request and keeps one WebSocket open that brings new ones, which are
 * broadcast to the windows. A socket that closes unasked leads to `#scheduleReconnect`, whose
 * timer calls `connectWebSocket` again after a growing delay. `#socket`, `#reconnectTimer` and
 * `#isClosed` together ensure that there is at most one connection and one pending retry, and none
 * after a deliberate end. Requests share `ask`, which reports a failure and answers null instead
 * of throwing.
 */
import type { Announcement, AnnouncementList } from '#bridge/contract/notifications.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { NETWORK_REQUEST_TIMEOUT_MS } from '#main/foundation/constants.ts';
import { joinSystemNetwork, networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import {
  InvalidBackendResponseError,
  type NetworkFailureContext,
  reportHttpResponseFailure,
  reportNetworkException,
} from '#main/telemetry/failure-reports.ts';
import { RECONNECT_DELAY_MS, RECONNECT_MAXIMUM_MS } from '../constants.ts';

/** The live channel is spread over as many servers. */
const SHARDS = 4;

interface Delays {
  initialMs: number;
  maximumMs: number;
  /** What a server may take to accept a connection; one that never answers would be waited for until the end. */
  acceptMs: number;
}

/** Fetches announcements, and tells all windows of new ones over one connection. */
export class NotificationService {
  readonly #delays: Delays;
  /**
   * The next wait: doubled with each retry, and back to the initial one as soon as a connection
   * opens.
   */
  #delayMs: number;
  /**
   * Set from the attempt on, not only once it is open. Events of a socket that is no longer this
   * one must not cause a reconnect.
   */
  #socket: WebSocket | null = null;
  #reconnectTimer: NodeJS.Timeout | null = null;
  /**
   * True after a deliberate end, until someone connects again; no retry is scheduled meanwhile.
   */
  #isClosed = false;

  constructor(delays: Partial<Delays> = {}) {
    this.#delays = {
      initialMs: RECONNECT_DELAY_MS,
      maximumMs: RECONNECT_MAXIMUM_MS,
      acceptMs: NETWORK_REQUEST_TIMEOUT_MS,
      ...delays,
    };
    this.#delayMs = this.#delays.initialMs;
  }

  async fetchNotifications(
    locale: string,
    platform: string,
    page = 1,
    limit = 20,
  ): Promise<AnnouncementList> {
    const query = {
      depth: '0',
      locale,
      'where[platforms.name][equals]': platform,
      page: String(page),
      limit: String(limit),
    };
    const list = await ask('notifications.list', '', query, isPagedList);
    // Failure is a value here, so the caller has to look at `ok` before using the list.
    return list ? { ...list, ok: true } : { ok: false, reason: 'network_unavailable' };
  }

  fetchNotificationDetail(id: string, locale: string): Promise<Announcement | null> {
    // Encoding keeps the id a single step of the path, even with a slash in it.
    return ask('notifications.detail', `/${encodeURIComponent(id)}`, { locale, depth: '1' }, isRecord);
  }

  /** Does nothing where no channel is set. */
  connectWebSocket(): void {
    const address = serviceSetting('announcementsSocketUrl');
    if (this.#socket || !address) return;
    this.#isClosed = false;
    let socket: WebSocket;
    // An address that can't be parsed throws; it is handled like a lost connection and tried again
    // later.
    try {
      const url = new URL(address);
      // A whole number from 0 to 3: a random 0.6 gives 2.4 and so shard 2.
      url.searchParams.set('shard', String(Math.floor(Math.random() * SHARDS)));
      socket = new WebSocket(url);
    } catch (error) {
      console.debug('[NotificationService] Failed to create WebSocket:', (error as Error).message);
      this.#scheduleReconnect();
      return;
    }
    this.#socket = socket;
    // Closing runs `onclose`, which schedules the next try.
    const acceptTimer = setTimeout(() => socket.close(), this.#delays.acceptMs);
    socket.onopen = () => {
      clearTimeout(acceptTimer);
      console.log('[NotificationService] WebSocket connected');
      this.#delayMs = this.#delays.initialMs;
    };
    socket.onmessage = ({ data }) => announce(data);
    // Leads errors into `onclose` too, so that reconnecting is decided in one place.
    socket.onerror = () => socket.close();
    socket.onclose = () => {
      clearTimeout(acceptTimer);
      // A socket that was let go may report its end late, when a newer one is already in use; it
      // must neither clear that one nor schedule a retry.
      if (this.#socket !== socket) return;
      this.#socket = null;
      console.log('[NotificationService] WebSocket closed, scheduling reconnect');
      this.#scheduleReconnect();
    };
  }

  /**
   * Ends the connection and a waiting retry alike. `connectWebSocket` can start it again.
   */
  disconnectWebSocket(): void {
    this.#isClosed = true;
    if (this.#reconnectTimer) clearTimeout(this.#reconnectTimer);
    this.#reconnectTimer = null;
    this.#forgetSocket();
  }

  /** After a sleep the other end may be gone without a word, and nothing would ever arrive. */
  renewWebSocket(): void {
    // Without a socket a retry is already waiting, or no connection is wanted.
    if (!this.#socket) return;
    this.#forgetSocket();
    // Has to be asked for here, because `onclose` ignores a socket that was forgotten.
    this.#scheduleReconnect();
  }

  #forgetSocket(): void {
    const socket = this.#socket;
    // Cleared before closing, so that `onclose` sees the end was intended.
    this.#socket = null;
    socket?.close();
  }

  #scheduleReconnect(): void {
    if (this.#reconnectTimer || this.#isClosed) return;
    this.#reconnectTimer = setTimeout(() => {
      // Cleared first: if connecting fails at once, a new retry could not be scheduled otherwise.
      this.#reconnectTimer = null;
      this.connectWebSocket();
      // Goes out with each retry, when the attempt has been made and not when the socket has
      // opened.
      safeBroadcast('notifications:reconnected', undefined);
    }, this.#delayMs);
    // Takes effect for the wait after this one. Starting at 7 with a maximum of 28, the waits are
    // 7, 14, 28, 28.
    this.#delayMs = Math.min(this.#delayMs * 2, this.#delays.maximumMs);
  }
}

const isRecord = (body: unknown): body is Announcement => typeof body === 'object' && body !== null;

const isPagedList = (body: unknown): body is { docs: Announcement[] } =>
  isRecord(body) && Array.isArray(body.docs);

/**
 * Null stands for every kind of failure: no address set, no connection, an error status or an
 * answer of the wrong shape. All but the first are reported.
 */
async function ask<Answer>(
  operation: string,
  path: string,
  query: Record<string, string>,
  isAnswer: (body: unknown) => body is Answer,
): Promise<Answer | null> {
  const context: NetworkFailureContext = { operation, service: 'orvo-cms' };
  const collection = serviceSetting('announcementsUrl');
  if (!collection) return null;
  try {
    const reply = await networkFetch(
      `${collection}${path}?${new URLSearchParams(query)}`,
      {},
      { includesBody: true },
    );
    if (reply.ok) {
      const body: unknown = await reply.json();
      if (isAnswer(body)) return body;
      // Thrown inside the `try`, so the `catch` below reports it like a network failure.
      throw new InvalidBackendResponseError('Invalid announcements response');
    }
    reportHttpResponseFailure(context, reply);
  } catch (error) {
    reportNetworkException(context, error);
  }
  return null;
}

/**
 * Text that isn't JSON, other types such as `ping`, and updates without data are dropped silently.
 */
function announce(text: unknown): void {
  let message: { type?: unknown; data?: unknown } | null;
  try {
    message = JSON.parse(String(text));
  } catch {
    return;
  }
  // The `?.` is for the text `null`, which is valid JSON.
  if (message?.type === 'update' && message.data) {
    safeBroadcast('notifications:published', message.data as Announcement);
  }
}

/**
 * The one instance that the whole program shares; creating it does not connect yet.
 */
const service = new NotificationService();

export const getNotificationService = (): NotificationService => service;

/** The socket goes the system's way to the internet like every request. */
export async function startAnnouncements(): Promise<void> {
  await joinSystemNetwork();
  service.connectWebSocket();
}
