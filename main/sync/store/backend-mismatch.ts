export const DESKTOP_SYNC_BACKEND_MISMATCH_ERROR_CODE = 'desktop_sync_backend_mismatch';

/** Notes of one cloud must never get into another one. */
export class DesktopSyncBackendMismatchError extends Error {
  override readonly name = 'DesktopSyncBackendMismatchError';
  readonly code = DESKTOP_SYNC_BACKEND_MISMATCH_ERROR_CODE;
  /** Where the other cloud's name stood; `legacy_unbound` is a profile that was used, but names none. */
  readonly source: 'store' | 'claim' | 'legacy_unbound';
  readonly expectedFingerprint: string;
  readonly observedFingerprint: string | null;

  constructor(
    source: DesktopSyncBackendMismatchError['source'],
    expectedFingerprint: string,
    observedFingerprint: string | null,
  ) {
    super(
      'This profile contains sync data from another backend. Back up and recover it before connecting to this backend.',
    );
    this.source = source;
    this.expectedFingerprint = expectedFingerprint;
    this.observedFingerprint = observedFingerprint;
  }
}
