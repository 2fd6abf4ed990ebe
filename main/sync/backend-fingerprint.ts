import { createHash } from 'node:crypto';

export const DESKTOP_SYNC_BACKEND_FINGERPRINT_VERSION = 'v1';

/**
 * Names the cloud that a store syncs with, so that a store is never connected to another one. Only the origins
 * count: a changed path or query is still the same backend.
 */
export function createDesktopSyncBackendFingerprint(backendId: string, syncApiUrl: string): string {
  const origins = { backendOrigin: new URL(backendId).origin, syncApiOrigin: new URL(syncApiUrl).origin };
  const digest = createHash('sha256').update(JSON.stringify(origins)).digest('hex');
  return `${DESKTOP_SYNC_BACKEND_FINGERPRINT_VERSION}:${digest}`;
}
