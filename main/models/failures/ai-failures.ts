import { APICallError } from '@ai-sdk/provider';
import { currentAccount, currentAccountId, selectedAccountId } from '#main/accounts/current-account.ts';
import { hasCode } from '#shared/coded-error.ts';
import type { UsageQuota } from '#shared/models/usage-quota.ts';
import { getAiUsageQuota } from '../cloud/usage-quota.ts';
import { type AiErrorCode, type AiErrorContext, isQuotaExceededError, OrvoAIError } from './ai-error.ts';
import { aiQuotaService, aiSignInNoticeService } from './ai-notices.ts';

/** Makes one kind of error of whatever a request to a model fails with, and tells the user what they can mend. */

export interface QuotaConfirmation {
  fetchQuota(): Promise<UsageQuota>;
}

export const quotaConfirmation: QuotaConfirmation = { fetchQuota: getAiUsageQuota };

/** The gateway's own codes. Another endpoint means its own sign-in and its own limits by them. */
const GATEWAY_CODES: Readonly<Record<string, AiErrorCode>> = {
  missing_auth: 'LOGIN_REQUIRED',
  invalid_authorization_header: 'LOGIN_REQUIRED',
  invalid_api_key: 'LOGIN_REQUIRED',
  rate_limit_exceeded: 'RATE_LIMIT_EXCEEDED',
};

export function normalizeOrvoAiError(error: unknown, context: AiErrorContext): Error {
  if (error instanceof OrvoAIError) return error;
  if (error instanceof Error && hasCode(error, 'session_expired')) {
    const { noteId, purpose, source } = context;
    return new OrvoAIError('LOGIN_REQUIRED', error.message, { noteId, purpose, source });
  }
  if (APICallError.isInstance(error)) {
    return isConnectionFailure(error)
      ? connectionError(error, context)
      : normalizeFromApiCallError(error, context);
  }
  if (error instanceof Error) return error;
  // A service that fails while it writes can only say so in between, in the words of an error reply.
  const { code, message } = readError(error);
  if (message) return errorFromReply({ code, message, statusCode: undefined }, context);
  console.error('[OrvoAI] Unrecognized AI error payload:', error);
  const text = textOf(error);
  return new Error(text ? `Unknown AI error: ${text}` : 'Unknown AI error');
}

/** There was no reply, or it broke off after its head. */
function isConnectionFailure({ statusCode, responseBody }: APICallError): boolean {
  return statusCode === undefined || (statusCode < 400 && responseBody === undefined);
}

function connectionError(error: APICallError, { noteId, purpose, source }: AiErrorContext): OrvoAIError {
  const cause = (error.cause ?? error) as NodeJS.ErrnoException;
  // Where several addresses were tried in vain, only the code says so.
  const text = `Cannot connect to API: ${cause.message || cause.code}`;
  // Never the error itself: it holds the whole request, and whoever logs this one would log the note with it.
  const code = source === 'custom_endpoint' ? 'MODEL_SERVER_AWAY' : 'SERVER_ERROR';
  return new OrvoAIError(code, text, { noteId, purpose, source }, { cause: error.cause });
}

export function normalizeFromApiCallError(error: APICallError, context: AiErrorContext): OrvoAIError {
  const { statusCode } = error;
  const { code, message } = readErrorBody(error.responseBody);
  return errorFromReply(
    { code, statusCode, message: message || error.message || `HTTP ${statusCode ?? 0}` },
    context,
  );
}

interface ErrorReply {
  code?: string | undefined;
  message: string;
  /** Absent where the failure came in the middle of a good reply. */
  statusCode: number | undefined;
}

function errorFromReply(
  { code: rawCode, message, statusCode }: ErrorReply,
  context: AiErrorContext,
): OrvoAIError {
  const { noteId, purpose, source } = context;
  const details = { noteId, purpose, rawCode, statusCode };
  const code = codeFor(rawCode, statusCode ?? 500, source);
  if (code === 'RATE_LIMIT_EXCEEDED') return new OrvoAIError(code, code, { ...details, source });
  if (code === 'MODEL_SERVER_REFUSED_KEY') return new OrvoAIError(code, code, { ...details, source });
  return new OrvoAIError(code, message, details);
}

function codeFor(rawCode: string | undefined, status: number, source: AiErrorContext['source']): AiErrorCode {
  const isGateway = source === undefined || source.endsWith('_cloud');
  const known = isGateway && rawCode !== undefined && Object.hasOwn(GATEWAY_CODES, rawCode);
  if (known) return GATEWAY_CODES[rawCode] as AiErrorCode;
  if (rawCode === 'model_not_allowed') return 'MODEL_NOT_ALLOWED';
  if (source === 'custom_endpoint' && status === 401) return 'MODEL_SERVER_REFUSED_KEY';
  return status >= 500 ? 'SERVER_ERROR' : 'INVALID_REQUEST';
}

interface ReplyWords {
  code?: string;
  message?: string;
}

function readErrorBody(body: string | undefined): ReplyWords {
  try {
    return readError(JSON.parse(body ?? '').error);
  } catch {
    return {};
  }
}

function readError(error: unknown): ReplyWords {
  if (typeof error !== 'object' || error === null) return {};
  const { code, message } = error as Record<string, unknown>;
  return {
    ...(typeof code === 'string' && { code }),
    ...(typeof message === 'string' && { message }),
  };
}

/** A refusal for too many requests is taken for a spent allowance only when the account's usage says so. */
export async function confirmQuotaExceeded(error: Error, confirmation: QuotaConfirmation): Promise<Error> {
  if (!(error instanceof OrvoAIError) || !isQuotaExceededError(error)) return error;
  const { noteId, purpose, rawCode, source, statusCode } = error;
  const details = { noteId, purpose, rawCode, source, statusCode };
  const quota = await confirmation.fetchQuota().catch(() => null);
  // Null is an unknown remainder, not an empty one.
  if (quota?.isFree && quota.llmRemainingPercentage === 0) {
    const { code } = error;
    return new OrvoAIError(code, code, { ...details, resetAt: quota.resetAt ?? undefined });
  }
  return new OrvoAIError('RATE_LIMITED', 'Rate limit exceeded. Please try again later.', details);
}

/** Nobody has to sign in again because the cloud can't renew their session for the moment. */
function confirmSignInRequired(error: Error): Error {
  const isRefused = error instanceof OrvoAIError && error.code === 'LOGIN_REQUIRED';
  if (!isRefused || !currentAccount()?.awaitsRenewal()) return error;
  const { noteId, purpose, rawCode, source, statusCode } = error;
  const text = 'Cannot connect to API: the session could not be renewed';
  return new OrvoAIError('SERVER_ERROR', text, { noteId, purpose, rawCode, source, statusCode });
}

/** Answers what the caller is to throw. */
export async function normalizeAndNotifyOrvoAiError(
  error: unknown,
  context: AiErrorContext,
  confirmation: QuotaConfirmation,
): Promise<Error> {
  const normalized = confirmSignInRequired(normalizeOrvoAiError(error, context));
  const result = await confirmQuotaExceeded(normalized, confirmation);
  if (!(result instanceof OrvoAIError) || context.quotaHandling === 'silent') return result;
  const { code, noteId, purpose, resetAt, source } = result;
  if (code === 'RATE_LIMIT_EXCEEDED') {
    const handling = context.quotaHandling ?? 'dialog';
    aiQuotaService.notifyQuotaExceeded({ code, handling, noteId, purpose, resetAt });
  }
  // Windows sign the account out that they show, so they hear only of that one.
  const { accountId = currentAccountId() } = context;
  if (code === 'LOGIN_REQUIRED' && accountId === selectedAccountId()) {
    aiSignInNoticeService.notifySignInRequired({ code, noteId, purpose, source });
  }
  return result;
}

/** As much of a value as can be written down: it may refer to itself, or refuse to be read. */
function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  const seen = new Set<unknown>();
  try {
    const text = JSON.stringify(value, (_key, part: unknown) => {
      if (typeof part === 'bigint') return String(part);
      if (typeof part !== 'object' || part === null) return part;
      if (seen.has(part)) return '[seen above]';
      seen.add(part);
      return part;
    });
    return text ?? String(value ?? '');
  } catch {
    return '';
  }
}
