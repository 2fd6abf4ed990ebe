/** The claim of a device on which nobody ever turned sync on. */
export const DEFAULT_DESKTOP_SYNC_CLAIM_STATE = {
  status: 'never',
  userId: null,
  appVersion: null,
  lastAttemptAt: null,
  completedAt: null,
  lastError: null,
  backendFingerprint: null,
  cloudDeletionPendingAt: null,
};
