import { SyncUploadHttpError } from './upload-reply.ts';

const FIRST_WAIT_MS = 5_000;
const LONGEST_WAIT_MS = 300_000;
const MAX_FAILURES = 6;

/** Spaces failed uploads. After a refusal for good there is none until somebody asks for it. */
export class DesktopSyncUploadRetry {
  #failures = 0;
  #retryAt = 0;
  #error: Error | null = null;

  /** Nothing but `reset` ends the wait. */
  get isBlocked(): boolean {
    return this.#retryAt === Number.POSITIVE_INFINITY;
  }

  /** While the wait lasts, it fails as the last attempt did. */
  assertReady(): void {
    if (this.#error && Date.now() < this.#retryAt) throw this.#error;
  }

  failed(error: unknown): void {
    this.#error = error instanceof Error ? error : new Error('desktop_sync_upload_failed');
    this.#failures = Math.min(this.#failures + 1, MAX_FAILURES);
    const refusal = error instanceof SyncUploadHttpError ? error : null;
    if (refusal && !refusal.retryable) {
      this.#retryAt = Number.POSITIVE_INFINITY;
      return;
    }
    const ceiling = Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** this.#failures);
    // Many devices that lost the same service shall not come back at the same moment.
    const wait = ceiling * (0.8 + Math.random() * 0.2);
    this.#retryAt = Date.now() + Math.max(wait, refusal?.retryAfterMs ?? 0);
  }

  reset(): void {
    this.#failures = 0;
    this.#retryAt = 0;
    this.#error = null;
  }
}
