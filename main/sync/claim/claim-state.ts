import type { DesktopSyncClaimState } from '#bridge/contract/desktop-sync.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { DEFAULT_DESKTOP_SYNC_CLAIM_STATE, DESKTOP_SYNC_SETTINGS } from '../settings.ts';

const { name: NAMESPACE } = DESKTOP_SYNC_SETTINGS;
const SIGNED_OUT = '';

/**
 * What became of turning sync on, for each account. A device from before there were several accounts has one record,
 * which belongs to the account that it names; since then it is the record of the device itself.
 */
export class DesktopSyncClaimStateStore {
  readonly #userId: string | null;

  constructor(userId: string | null = null) {
    this.#userId = userId;
  }

  hasSignedOutSentinel(): boolean {
    return this.#isRegistered() && settingsStorage.get(NAMESPACE, 'activeProfileUserId') === SIGNED_OUT;
  }

  readActiveUserId(): string | null {
    return (this.#isRegistered() && settingsStorage.get(NAMESPACE, 'activeProfileUserId')) || null;
  }

  readLegacy(): DesktopSyncClaimState {
    const stored = this.#isRegistered() ? settingsStorage.get(NAMESPACE, 'claim') : null;
    return { ...DEFAULT_DESKTOP_SYNC_CLAIM_STATE, ...stored };
  }

  read(): DesktopSyncClaimState {
    const legacy = this.readLegacy();
    if (this.#userId === null) return legacy;
    const own = this.#readAll()[this.#userId];
    if (own) return { ...DEFAULT_DESKTOP_SYNC_CLAIM_STATE, ...own };
    return legacy.userId === this.#userId ? legacy : { ...DEFAULT_DESKTOP_SYNC_CLAIM_STATE };
  }

  write(updates: Partial<DesktopSyncClaimState>): void {
    if (!this.#isRegistered()) return;
    const next = { ...this.read(), ...updates };
    if (this.#userId === null) settingsStorage.set(NAMESPACE, 'claim', next);
    else settingsStorage.set(NAMESPACE, 'claimsByUser', { ...this.#readAll(), [this.#userId]: next });
  }

  /** A single record that stands in the place of the map is none of anybody's. */
  #readAll(): Record<string, DesktopSyncClaimState> {
    const stored: unknown = this.#isRegistered() ? settingsStorage.get(NAMESPACE, 'claimsByUser') : {};
    return isPlainObject(stored) && !('status' in stored)
      ? (stored as Record<string, DesktopSyncClaimState>)
      : {};
  }

  #isRegistered(): boolean {
    return settingsStorage.hasNamespace(NAMESPACE);
  }
}

/** Nothing was ever done with it, so whatever cloud comes first may have it. */
export function isPristineClaim(claim: DesktopSyncClaimState): boolean {
  const { status, userId, lastAttemptAt, completedAt, cloudDeletionPendingAt } = claim;
  return status === 'never' && userId === null && !lastAttemptAt && !completedAt && !cloudDeletionPendingAt;
}

/** Whether what an account has written for itself went into the cloud, as far as it was sent. */
export function arePersonalNotesSynced(accountId: string): boolean {
  const { status, personalSyncEnabled, cloudDeletionPendingAt } = new DesktopSyncClaimStateStore(
    accountId,
  ).read();
  return status === 'claimed' && personalSyncEnabled !== false && !cloudDeletionPendingAt;
}
