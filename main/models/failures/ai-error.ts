import { CodedError } from '#shared/coded-error.ts';
import type { OrvoRequestContext, QuotaHandling } from '../request-options.ts';

export type AiErrorCode =
  /** Nobody is signed in, or the session is no longer accepted. */
  | 'LOGIN_REQUIRED'
  /** The allowance is spent. */
  | 'RATE_LIMIT_EXCEEDED'
  /** Too many requests for the moment. */
  | 'RATE_LIMITED'
  | 'MODEL_NOT_ALLOWED'
  /** Nobody answers at the address of the user's own server. */
  | 'MODEL_SERVER_AWAY'
  /** The user's own server takes no key, or another one. */
  | 'MODEL_SERVER_REFUSED_KEY'
  /** The service failed, or could not be reached. */
  | 'SERVER_ERROR'
  | 'INVALID_REQUEST';

export interface AiErrorDetails {
  noteId?: string | undefined;
  purpose?: string | undefined;
  /** The code that the service gave. */
  rawCode?: string | undefined;
  /** ISO time at which a spent allowance is renewed. */
  resetAt?: string | undefined;
  source?: AiSource | undefined;
  /** The HTTP status of the reply. */
  statusCode?: number | undefined;
}

/** Where a request went. */
export type AiSource =
  'authenticated_cloud' | 'anonymous_cloud' | 'custom_endpoint' | 'local_model' | 'codex' | 'claude';

/** What a request was about, for whoever hears of its failure. */
export interface AiErrorContext extends Pick<OrvoRequestContext, 'noteId' | 'purpose'> {
  source?: AiSource;
  /** How a spent allowance is announced. */
  quotaHandling?: QuotaHandling;
  /** Whose request it was; null is the signed-out device. Absent, whoever's work is running. */
  accountId?: string | null;
}

/** How every failed request to a language model reaches its caller, whoever serves the model. */
export class OrvoAIError extends CodedError<AiErrorCode> implements AiErrorDetails {
  override readonly name = 'OrvoAIError';
  declare readonly noteId?: string;
  declare readonly purpose?: string;
  declare readonly rawCode?: string;
  declare readonly resetAt?: string;
  declare readonly source?: AiSource;
  declare readonly statusCode?: number;

  constructor(code: AiErrorCode, message: string, details: AiErrorDetails = {}, options?: ErrorOptions) {
    super(code, message, options);
    for (const [name, value] of Object.entries(details)) {
      if (value !== undefined) Object.assign(this, { [name]: value });
    }
  }
}

const codeOf = (error: unknown) => (error instanceof OrvoAIError ? error.code : undefined);

export const isQuotaExceededError = (error: unknown) => codeOf(error) === 'RATE_LIMIT_EXCEEDED';

/** Failures that the user can mend, such as by signing in, and has been told of. */
export const isExpectedAiUserActionError = (error: unknown) =>
  codeOf(error) === 'LOGIN_REQUIRED' || isQuotaExceededError(error);
