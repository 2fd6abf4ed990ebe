import { currentAccount } from '#main/accounts/current-account.ts';
import { OrvoAIError } from '#main/models/failures/ai-error.ts';
import { captureErrorOncePerWindow } from '#main/telemetry/error-reports.ts';
import { hasCode } from '#shared/coded-error.ts';
import type { StudyErrorKind } from '#shared/study/study-errors.ts';
import type { StudyError } from '#shared/study/study-records.ts';

/** What a failure of the study service means to the user. */

/** Failures that nobody but the developers can do anything about. */
const DEFECTS: ReadonlySet<StudyErrorKind> = new Set(['api_error', 'generation_failed', 'grading_failed']);

export const studyFailure = (kind: StudyErrorKind, details: Omit<StudyError, 'kind'> = {}) => ({
  ok: false as const,
  error: { kind, ...details },
});

/** The reply's own word for what went wrong, as all of the gateway's services give it. */
function serverCodeOf(body: unknown): string | undefined {
  const code = (body as { error?: { code?: unknown } } | null | undefined)?.error?.code;
  return typeof code === 'string' ? code : undefined;
}

export function mapStudyHttpError(status: number, body: unknown, isGeneration = false): StudyError {
  const serverCode = serverCodeOf(body);
  const kind = isGeneration ? generationKind(status, serverCode) : requestKind(status, serverCode);
  return { kind, status, ...(serverCode && { serverCode }) };
}

function generationKind(status: number, code: string | undefined): StudyErrorKind {
  if (status === 401) return 'login_required';
  if (status === 429) return code === 'study_busy' ? 'generation_in_progress' : 'rate_limited';
  if (status === 413) return 'too_long';
  if (status === 422) return code === 'study_no_source' ? 'no_source' : 'nothing_generated';
  return 'generation_failed';
}

function requestKind(status: number, code: string | undefined): StudyErrorKind {
  if (status === 401) return 'login_required';
  if (status === 429) return 'rate_limited';
  if (status === 502 && code === 'study_grading_failed') return 'grading_failed';
  return status === 404 ? 'not_found' : 'api_error';
}

/** Fails before anything was sent, and would again. */
export function isSignInFailure(error: unknown): boolean {
  return hasCode(error, 'not_authenticated', 'session_expired');
}

/** For a request without a reply. `signal` is the caller's own. */
export function classifyThrown(error: unknown, signal?: AbortSignal): StudyError {
  if (signal?.aborted) return { kind: 'cancelled' };
  return { kind: isSignInFailure(error) ? 'login_required' : 'network' };
}

/** Tells the user of a spent allowance, and the developers of a defect. */
export async function finishStudyError(operation: string, error: StudyError): Promise<StudyError> {
  // Nobody has to sign in again because the cloud can't renew their session for the moment.
  if (error.kind === 'login_required' && currentAccount()?.awaitsRenewal())
    return { ...error, kind: 'network' };
  if (await isQuotaExceeded(error)) return { ...error, kind: 'quota_exceeded' };
  const { kind, status, serverCode } = error;
  if (DEFECTS.has(kind)) {
    const place = kind === 'grading_failed' ? 'grade_essay' : operation;
    const defect = new Error(`StudyDefect ${place} ${kind} ${status ?? '-'} ${serverCode ?? '-'}`);
    defect.name = 'StudyDefect';
    const tags = { operation: place, error_kind: kind, http_status: status, server_code: serverCode };
    captureErrorOncePerWindow(defect.message, defect, tags);
  }
  return error;
}

async function isQuotaExceeded({ kind, status, serverCode }: StudyError): Promise<boolean> {
  if (kind !== 'rate_limited' || status !== 429 || serverCode === 'study_busy') return false;
  const { normalizeAndNotifyOrvoAiError, quotaConfirmation } = await import(
    '#main/models/failures/ai-failures.ts'
  );
  const code = 'RATE_LIMIT_EXCEEDED';
  const source = 'authenticated_cloud';
  const refusal = new OrvoAIError(code, code, { rawCode: serverCode, source, statusCode: status });
  const normalized = await normalizeAndNotifyOrvoAiError(refusal, { source }, quotaConfirmation);
  return normalized instanceof OrvoAIError && normalized.code === code;
}
