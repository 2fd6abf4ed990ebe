import { serviceSetting } from '#main/foundation/settings/services.ts';
import { createDesktopSyncBackendFingerprint } from './backend-fingerprint.ts';

/** Set where a copy of somebody's notes is looked into: nothing may get from there into the cloud, or back. */
const NETWORK_BLOCKED_VARIABLE = 'ORVO_DESKTOP_SYNC_OFFLINE';

/** Without the addresses of the cloud there is nothing to sync with. */
export function isDesktopSyncEnabled(): boolean {
  return currentBackendFingerprint() !== null;
}

export function isDesktopSyncNetworkBlocked(): boolean {
  return process.env[NETWORK_BLOCKED_VARIABLE] === '1';
}

/** Names the cloud that this Orvo syncs with; null where none is set. */
export function currentBackendFingerprint(): string | null {
  const addresses = [serviceSetting('cloudIdentityUrl'), serviceSetting('llmApiUrl')] as const;
  if (!addresses.every((address) => URL.canParse(address))) return null;
  return createDesktopSyncBackendFingerprint(...addresses);
}

/** A path of the sync API. */
export function syncApiAddress(route: `/sync/${string}`): string {
  return serviceSetting('llmApiUrl') + route;
}
