import type { DesktopSyncClaimState } from '#bridge/contract/desktop-sync.ts';
import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    desktopSync: {
      claim: DesktopSyncClaimState;
      claimsByUser: Record<string, DesktopSyncClaimState>;
      /** Only earlier versions wrote it: whose notes were open, or "" after a sign-out. */
      activeProfileUserId: string | null;
    };
  }
}

/** The claim of a device on which nobody ever turned sync on. */
export const DEFAULT_DESKTOP_SYNC_CLAIM_STATE: DesktopSyncClaimState = {
  status: 'never',
  userId: null,
  appVersion: null,
  lastAttemptAt: null,
  completedAt: null,
  lastError: null,
  personalSyncEnabled: true,
  backendFingerprint: null,
  cloudDeletionPendingAt: null,
};

export const DESKTOP_SYNC_SETTINGS: NamespaceOptions<'desktopSync'> = {
  name: 'desktopSync',
  isCoreOnly: true,
  defaults: { claim: DEFAULT_DESKTOP_SYNC_CLAIM_STATE, claimsByUser: {}, activeProfileUserId: null },
};
