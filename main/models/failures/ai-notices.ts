import type { QuotaExceededNotice, SignInRequiredNotice } from '#bridge/contract/language-models.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { QUOTA_NOTICE_REPEAT_MS, SIGN_IN_NOTICE_REPEAT_MS } from '../constants.ts';

/** Tells every window what the user can do about a refused request, once for a burst of them. */

class Repetition {
  readonly #windowMs: number;
  #last = { key: '', time: 0 };

  constructor(windowMs: number) {
    this.#windowMs = windowMs;
  }

  /** Whether the same was said just before; anything else in between makes it news again. */
  isRepeated(...parts: string[]): boolean {
    const key = parts.join(':');
    const time = Date.now();
    if (key === this.#last.key && time - this.#last.time < this.#windowMs) return true;
    this.#last = { key, time };
    return false;
  }
}

export class AiQuotaService {
  readonly #repetition = new Repetition(QUOTA_NOTICE_REPEAT_MS);

  notifyQuotaExceeded(notice: QuotaExceededNotice): void {
    const { code, purpose = 'unknown', noteId = 'global', resetAt = 'unknown' } = notice;
    if (this.#repetition.isRepeated(code, purpose, noteId, resetAt)) return;
    safeBroadcast('ai:quotaExceeded', notice);
  }
}

export class AiSignInNoticeService {
  readonly #repetition = new Repetition(SIGN_IN_NOTICE_REPEAT_MS);

  notifySignInRequired(notice: SignInRequiredNotice): void {
    const { code, purpose = 'unknown', noteId = 'global', source = 'unknown' } = notice;
    if (this.#repetition.isRepeated(code, purpose, noteId, source)) return;
    safeBroadcast('ai:signInRequired', notice);
  }
}

export const aiQuotaService = new AiQuotaService();
export const aiSignInNoticeService = new AiSignInNoticeService();
