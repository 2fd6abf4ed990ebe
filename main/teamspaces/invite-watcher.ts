/*
 * Reports when an account's invitations or access may have changed, from a realtime feed where it
 * works and from a timer where it doesn't. Each tick checks that the account is still signed in
 * and wanted, polls the topics without a subscription, and opens the feed or renews its token. The
 * flags in `#topics` decide both what is polled and how long the next tick takes. Once stopped, a
 * watcher can't be started again.
 */
import type { RealtimeClient } from '@supabase/realtime-js';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { joinSystemNetwork } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import {
  FEED_TOKEN_SECONDS,
  MAX_FALLBACK_MS,
  POLL_TICK_MS,
  QUIET_TICKS,
  REQUEST_TIMEOUT_MS,
} from './constants.ts';

const TOPICS = { invites: 'workspace_invite_signals', access: 'workspace_access_signals' } as const;

type Topic = keyof typeof TOPICS;

interface WatcherOptions {
  readonly auth: AuthService;
  readonly accountId: string;
  /** Whoever watches is still there. */
  isWanted(): boolean;
  /** The account's invitations may be others now. */
  changed(): void;
  /** What it may see may have changed. */
  accessChanged(): unknown;
  onStopped?(): void;
}

/** Not all programs at the same moment. */
const withJitter = (delayMs: number) => delayMs * (0.8 + 0.2 * Math.random());

/**
 * Hears from the cloud's change feed what concerns one account. While the feed says nothing of a topic, the topic is taken
 * for changed now and then, ever more rarely.
 */
export class WorkspaceInviteWatcher {
  readonly #options: WatcherOptions;
  /**
   * With `nextAt` at 0, the first tick reports each topic that isn't subscribed by then.
   */
  readonly #topics: Record<Topic, { isSubscribed: boolean; delayMs: number; nextAt: number }> = {
    invites: { isSubscribed: false, delayMs: POLL_TICK_MS, nextAt: 0 },
    access: { isSubscribed: false, delayMs: POLL_TICK_MS, nextAt: 0 },
  };
  #client: RealtimeClient | null = null;
  #timer: NodeJS.Timeout | undefined;
  #isStopped = false;
  #isConnecting = false;
  /**
   * Opening the feed has its own growing wait, apart from those of the topics.
   */
  #retryAt = 0;
  #retryDelayMs = POLL_TICK_MS;

  constructor(options: WatcherOptions) {
    this.#options = options;
  }

  start(): void {
    if (this.#isStopped || this.#timer) return;
    this.#tickLater();
    void this.#connect();
  }

  stop(): void {
    if (this.#isStopped) return;
    // Must come before `#disconnect`: that marks the topics as unsubscribed, which would otherwise
    // set the timer again.
    this.#isStopped = true;
    clearTimeout(this.#timer);
    this.#disconnect();
    this.#options.onStopped?.();
  }

  #tickLater(): void {
    if (this.#isStopped) return;
    // Only one timer may be pending. It takes 5 s, or 50 s once both topics are subscribed.
    clearTimeout(this.#timer);
    const { invites, access } = this.#topics;
    const isQuiet = invites.isSubscribed && access.isSubscribed;
    this.#timer = setTimeout(() => this.#tick(), isQuiet ? QUIET_TICKS * POLL_TICK_MS : POLL_TICK_MS);
  }

  #tick(): void {
    const { auth, accountId, isWanted } = this.#options;
    // First: whatever fails now may work by then.
    this.#tickLater();
    try {
      if (auth.getCurrentUserId() !== accountId || !isWanted()) {
        this.stop();
        return;
      }
      this.#poll('invites');
      this.#poll('access');
      void this.#connect();
    } catch (error) {
      console.warn('[WorkspaceInvites] The session can’t be read just now:', (error as Error).message);
    }
  }

  #poll(topic: Topic): void {
    const state = this.#topics[topic];
    if (state.isSubscribed || Date.now() < state.nextAt) return;
    // Doubled before use: after the first report the waits are 10, 20, 40, 80 and then 120 s, each
    // shortened by up to a fifth. A wait that has run out is noticed at the next tick.
    state.delayMs = Math.min(state.delayMs * 2, MAX_FALLBACK_MS);
    state.nextAt = Date.now() + withJitter(state.delayMs);
    this.#tell(topic);
  }

  #tell(topic: Topic): void {
    if (this.#isStopped) return;
    if (topic === 'invites') this.#options.changed();
    else this.#options.accessChanged();
  }

  #setSubscribed(topic: Topic, isSubscribed: boolean): void {
    const state = this.#topics[topic];
    // What was heard of until now is looked at again soon.
    if (isSubscribed || state.isSubscribed) {
      // A topic that wasn't subscribed and still isn't keeps its longer wait; otherwise each
      // failed connection would set it back to 5 s.
      state.delayMs = POLL_TICK_MS;
      state.nextAt = Date.now() + POLL_TICK_MS;
    }
    if (state.isSubscribed === isSubscribed) return;
    state.isSubscribed = isSubscribed;
    // The pending timer was set for the former state; after a loss it could still take up to 50 s.
    this.#tickLater();
  }

  /** Opens the feed, or hands a fresh token to the one that is open. */
  async #connect(): Promise<void> {
    // Opening can outlast a tick; the flag keeps the next one from opening a second client.
    if (this.#isStopped || this.#isConnecting) return;
    this.#isConnecting = true;
    try {
      // The client itself would go on with an old token.
      if (this.#client) await this.#client.setAuth(await this.#accessToken());
      else if (Date.now() >= this.#retryAt) await this.#open();
    } catch (error) {
      // Also after a failed token renewal the client is given up, so that a later tick opens a new
      // one.
      this.#disconnect();
      if (this.#isStopped) return;
      const reason = (error as Error).message;
      console.debug('[WorkspaceInvites] Realtime unavailable; polling remains active:', reason);
    } finally {
      this.#isConnecting = false;
    }
  }

  async #open(): Promise<void> {
    // Set before anything can fail, so that each failure below already has its next time.
    this.#retryAt = Date.now() + withJitter(this.#retryDelayMs);
    this.#retryDelayMs = Math.min(this.#retryDelayMs * 2, MAX_FALLBACK_MS);
    const reply = await this.#options.auth.authenticatedFetch(
      `${serviceSetting('llmApiUrl')}/api/v2/workspace-events/config`,
      {},
      { timeoutMs: REQUEST_TIMEOUT_MS, includesBody: true },
    );
    // No error: the unread body is let go, and a tick after `#retryAt` asks again.
    if (!reply.ok) return void reply.body?.cancel();
    const { url, publicKey } = (await reply.json()) ?? {};
    // Two addresses that can't be parsed would both give undefined and look equal, hence the
    // separate check below.
    const origin = URL.parse(url)?.origin;
    // The account's token goes there.
    const isOurs = origin !== undefined && origin === URL.parse(serviceSetting('cloudIdentityUrl'))?.origin;
    if (!isOurs || typeof publicKey !== 'string') throw new Error('Workspace event backend mismatch');
    // Fetched before there is a client, so that a missing session leaves none behind.
    const token = await this.#accessToken();
    const [{ RealtimeClient }] = await Promise.all([import('@supabase/realtime-js'), joinSystemNetwork()]);
    // `stop` may have been called during the waits above, when there was no client yet to
    // disconnect.
    if (this.#isStopped) return;
    // Only the start of the scheme is replaced, so `https` becomes `wss` and `http` becomes `ws`.
    const client = new RealtimeClient(`${origin.replace(/^http/, 'ws')}/realtime/v1`, {
      params: { apikey: publicKey },
      accessToken: () => this.#accessToken(),
    });
    // Kept before the token is handed over, so that `stop` or a failure meanwhile can disconnect
    // it.
    this.#client = client;
    await client.setAuth(token);
    this.#retryDelayMs = POLL_TICK_MS;
    if (this.#isStopped) return this.#disconnect();
    this.#subscribe(client, 'invites');
    this.#subscribe(client, 'access');
  }

  #subscribe(client: RealtimeClient, topic: Topic): void {
    const { accountId } = this.#options;
    const filter = { schema: 'public', table: TOPICS[topic], filter: `recipient_id=eq.${accountId}` };
    // A client that was given up may still deliver events; they must not touch the state of its
    // successor.
    const isCurrent = () => this.#client === client;
    const tell = () => isCurrent() && this.#tell(topic);
    client
      .channel(`workspace-${topic}:${accountId}`)
      .on('postgres_changes', { ...filter, event: 'INSERT' }, tell)
      .on('postgres_changes', { ...filter, event: 'UPDATE' }, tell)
      // The channel is there before the feed looks at the table; only this message says that it does.
      .on('system', {}, (message: { extension?: string; status?: string }) => {
        if (!isCurrent() || message.extension !== 'postgres_changes') return;
        const isSubscribed = message.status === 'ok';
        this.#setSubscribed(topic, isSubscribed);
        // What changed until now was told to nobody.
        if (isSubscribed) this.#tell(topic);
      })
      .subscribe((state) => {
        // Being subscribed to the channel proves nothing yet, but any other state sends the topic
        // back to polling.
        if (isCurrent() && state !== 'SUBSCRIBED') this.#setSubscribed(topic, false);
      });
  }

  #disconnect(): void {
    const client = this.#client;
    // Cleared before disconnecting, so that what the old client still reports is ignored.
    this.#client = null;
    void client?.disconnect();
    this.#setSubscribed('invites', false);
    this.#setSubscribed('access', false);
  }

  async #accessToken(): Promise<string> {
    const { auth, accountId } = this.#options;
    // Checked both before and after a renewal, because the account may have been signed out or
    // changed while it ran.
    const session = () => {
      const isOwn = !this.#isStopped && auth.getCurrentUserId() === accountId;
      const held = isOwn ? auth.getSession() : null;
      if (!held) throw new Error('Workspace event session unavailable');
      return held;
    };
    // `expiresAt` counts seconds, `Date.now()` milliseconds. A token with 45 s left is renewed,
    // one with 90 s is used as it is. The limit of 60 s is longer than the quiet tick of 50 s.
    if (session().expiresAt - Date.now() / 1000 < FEED_TOKEN_SECONDS) {
      const { success } = await auth.refreshSession();
      if (!success) throw new Error('Workspace event session refresh failed');
    }
    return session().accessToken;
  }
}
