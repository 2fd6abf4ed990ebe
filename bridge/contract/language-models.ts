import type { ModelCatalogState } from '#shared/models/model-catalog.ts';
import type { UsageQuota } from '#shared/models/usage-quota.ts';
import { operation } from './operation.ts';

export const modelCatalogOperations = {
  /** Loads the language models anew. A failure is part of the answer, which also arrives as a changed setting. */
  refresh: operation([]).answers<ModelCatalogState>(),
};

export const usageOperations = {
  get: operation([]).answers<UsageQuota>(),
};

/** The allowance is spent. */
export interface QuotaExceededNotice {
  code: 'RATE_LIMIT_EXCEEDED';
  noteId?: string | undefined;
  /** What the request was for: "meeting_notes", "translate", … */
  purpose?: string | undefined;
  /** ISO time at which the allowance is renewed. */
  resetAt?: string | undefined;
  /** Whether to interrupt the user, or to leave a word at the note. */
  handling: 'dialog' | 'notice';
}

/** The account on screen has to sign in again. */
export interface SignInRequiredNotice {
  code: 'LOGIN_REQUIRED';
  noteId?: string | undefined;
  purpose?: string | undefined;
  source?: string | undefined;
}

export interface AiEvents {
  quotaExceeded: QuotaExceededNotice;
  signInRequired: SignInRequiredNotice;
}
