/*
 * Keeps one invite watcher for each pair of window and account, and passes on what it hears. A
 * window's first subscription starts the watcher, further ones join it, and removing the last one
 * stops it. Entries are removed in the watcher's onStopped, so a watcher that ends by itself is
 * cleared up the same way.
 */
import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import { currentAccount, currentAccountId } from '#main/accounts/current-account.ts';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { WorkspaceInviteWatcher } from './invite-watcher.ts';

interface Watched {
  /**
   * The very set that the watcher's callback loops over, so a subscription added later is served
   * without a restart.
   */
  readonly subscriptions: Set<string>;
  readonly watcher: WorkspaceInviteWatcher;
}

interface Signals {
  /** What was read of the account's invitations is old. */
  invitesChanged(account: AuthService): void;
  accessChanged(accountId: string): void;
}

const LONGEST_SUBSCRIPTION_ID = 128;

/** Which accounts each window wants to hear of. All subscriptions of a window for one account share one watcher. */
export class WorkspaceWatchRegistry {
  readonly #windows = new Map<Sender, Map<string, Watched>>();
  readonly #signals: Signals;

  constructor(signals: Signals) {
    this.#signals = signals;
  }

  /** Of the running account; the device itself has nothing to watch. */
  watch(page: Sender, subscriptionId: unknown): void {
    if (typeof subscriptionId !== 'string' || subscriptionId.length > LONGEST_SUBSCRIPTION_ID) {
      throw new Error('Invalid subscription');
    }
    const auth = currentAccount();
    const accountId = currentAccountId();
    if (!auth || accountId === null) return;
    const accounts = this.#windows.get(page) ?? new Map<string, Watched>();
    this.#windows.set(page, accounts);
    const known = accounts.get(accountId);
    if (known) return void known.subscriptions.add(subscriptionId);

    const subscriptions = new Set([subscriptionId]);
    // Callbacks can arrive late. Comparing with the registered watcher keeps an old one from
    // sending to the window or deleting its successor's entry.
    const isCurrent = () => accounts.get(accountId)?.watcher === watcher;
    const watcher = new WorkspaceInviteWatcher({
      auth,
      accountId,
      isWanted: () => !page.isDestroyed(),
      changed: () => {
        this.#signals.invitesChanged(auth);
        if (!isCurrent()) return;
        for (const id of subscriptions)
          safeSend(page, 'workspaces:changed', { accountId, subscriptionId: id });
      },
      accessChanged: () => isCurrent() && this.#signals.accessChanged(accountId),
      onStopped: () => {
        if (isCurrent()) accounts.delete(accountId);
        if (accounts.size === 0) this.#windows.delete(page);
      },
    });
    // Registered before it starts, because isCurrent would otherwise turn away anything reported
    // during start.
    accounts.set(accountId, { subscriptions, watcher });
    watcher.start();
  }

  unwatch(page: Sender, subscriptionId: unknown): void {
    const watched = this.#windows.get(page)?.get(currentAccountId() ?? '');
    if (!watched?.subscriptions.delete(subscriptionId as string)) return;
    if (watched.subscriptions.size === 0) watched.watcher.stop();
  }

  stop(): void {
    // Loops over copies, since stopping a watcher can lead to onStopped, which deletes from these
    // maps.
    for (const accounts of [...this.#windows.values()]) {
      for (const { watcher } of [...accounts.values()]) watcher.stop();
    }
  }
}
