import * as v from 'valibot';
import type { ModelCatalogState } from '#shared/models/model-catalog.ts';
import type { UsageQuota } from '#shared/models/usage-quota.ts';
import { accountDomain, operation, programDomain } from './operation.ts';

export const modelCatalog = programDomain().operations({
  /** Loads the language models anew. A failure is part of the answer, which also arrives as a changed setting. */
  refresh: operation([]).answers<ModelCatalogState>(),
});

export const usage = accountDomain().operations({
  get: operation([]).answers<UsageQuota>(),
});

const completionRequest = v.object({
  messages: v.array(v.object({ role: v.picklist(['system', 'user', 'assistant']), content: v.string() })),
  temperature: v.optional(v.number()),
  /** Of an answer that comes in one piece. */
  max_tokens: v.optional(v.number()),
  /** The text comes as events to the window that asks. */
  stream: v.boolean(),
  noteId: v.optional(v.string()),
  purpose: v.optional(v.string()),
});
export type CompletionRequest = v.InferInput<typeof completionRequest>;

export interface LocalModelHealth {
  /** Its process is there. */
  running: boolean;
  /** It is loaded, and writes nothing at the moment. */
  healthy: boolean;
}

/** The model on this device. */
export const localModel = programDomain<LocalModelEvents>().operations({
  checkHealth: operation([]).answers<LocalModelHealth>({ windowOnly: true }),
  /** Loads it, if it isn't. */
  start: operation([]).answers<{ success: boolean; error?: string }>({ windowOnly: true }),
  stop: operation([]).answers<{ success: true }>({ windowOnly: true }),
  /** Asks the user's model for small tasks, whichever that is; answers the text of a request that isn't streamed. */
  complete: operation([completionRequest]).answers<string | { success: true }>({ windowOnly: true }),
});

export interface LocalModelEvents {
  chunk: { content: string };
  done: undefined;
  error: { error: string };
}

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

/** Notices of requests to models that the user can mend. */
export const ai = programDomain<AiEvents>().operations({});

export interface AiEvents {
  quotaExceeded: QuotaExceededNotice;
  signInRequired: SignInRequiredNotice;
}
