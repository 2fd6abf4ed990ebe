/*
 * Judges what came of sending a batch of changes to the cloud. `readSyncUploadResponse` runs the
 * request and hands back the response with its text. A failed status can then be made into a
 * `SyncUploadHttpError`, which says whether and when another try is worthwhile. A parsed success
 * goes through `readRefusedOperations`, which holds it against the batch that was sent. None of
 * them keeps state or tries again by itself.
 */
import { NetworkFetchTimeoutError } from '#main/foundation/network/network-fetch.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { SYNC_UPLOAD_TIMEOUT_MS } from '../constants.ts';
import type { SyncUploadOperation } from './sent-hlcs.ts';

/** How the cloud answers an upload. */

const REASON = /^[a-z][a-z0-9_]{0,95}$/;
const ERROR_CODE = /^sync_[a-z0-9_]{1,80}$/;
const REFUSED_FOR_GOOD: ReadonlySet<number> = new Set([400, 413, 422]);

export interface RefusedOperation {
  readonly operation: SyncUploadOperation;
  readonly reason: string;
}

export class SyncUploadHttpError extends Error {
  override readonly name = 'SyncUploadHttpError';
  readonly status: number;
  readonly retryable: boolean;
  readonly retryAfterMs: number;

  constructor({ status, headers }: Response, body: string) {
    const { code, retryable } = parsePlainObject(body) ?? {};
    // A code of any other shape stays out of the message and counts as `sync_upload_failed`.
    const known = typeof code === 'string' && ERROR_CODE.test(code) ? code : 'sync_upload_failed';
    super(`PowerSync upload: HTTP ${status} (${known})`);
    this.status = status;
    // All three must hold. A 409 whose body lacks `retryable`, or can't be parsed, stays worth
    // another try.
    const isFailedWrite = status === 409 && known === 'sync_write_failed' && retryable === false;
    this.retryable = !REFUSED_FOR_GOOD.has(status) && !isFailedWrite;
    this.retryAfterMs = readRetryAfter(headers.get('retry-after'));
  }
}

function readRetryAfter(header: string | null): number {
  // The header holds seconds or a date: "120" gives 120000, a date its distance from now. A
  // missing header counts as 0, unreadable text ends as NaN and then 0, and a date gone by is
  // raised to 0.
  const seconds = Number(header ?? '');
  const milliseconds = Number.isNaN(seconds) ? Date.parse(header ?? '') - Date.now() : seconds * 1000;
  return Math.max(0, milliseconds || 0);
}

/** Reads the whole reply under one deadline: a connection that falls silent must not hold up all that follows. */
export async function readSyncUploadResponse(
  request: (signal: AbortSignal) => Promise<Response>,
  callerSignal: AbortSignal,
): Promise<{ response: Response; body: string }> {
  const patience = new AbortController();
  const signal = AbortSignal.any([callerSignal, patience.signal]);
  signal.throwIfAborted();
  const timer = setTimeout(
    () => patience.abort(new NetworkFetchTimeoutError(SYNC_UPLOAD_TIMEOUT_MS)),
    SYNC_UPLOAD_TIMEOUT_MS,
  );
  try {
    const response = await request(signal);
    const body = await response.text();
    // The body may have arrived whole although the signal was aborted meanwhile; that counts as
    // aborted, too.
    signal.throwIfAborted();
    return { response, body };
  } catch (error) {
    // Whatever the broken request threw, the caller gets the cause: the timeout error, or its own
    // reason for aborting.
    throw signal.aborted ? signal.reason : error;
  } finally {
    clearTimeout(timer);
  }
}

/** What the cloud did not take. Anything but a complete account of the batch fails: the batch then stays queued. */
export function readRefusedOperations(
  reply: unknown,
  sent: readonly SyncUploadOperation[],
): RefusedOperation[] {
  const { ok, applied, skipped, results } = reply as Record<string, unknown>;
  const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;
  if (ok !== true || !isCount(applied) || !isCount(skipped) || applied + skipped !== sent.length) {
    throw new Error('desktop_sync_invalid_upload_response');
  }
  // Without single results only a batch taken whole can be accounted for.
  if (!Array.isArray(results)) {
    if (skipped > 0) throw new Error('desktop_sync_missing_upload_results');
    return [];
  }

  const seen = new Set<unknown>();
  const refused: RefusedOperation[] = [];
  for (const result of results) {
    const { index, id, table, op, status, reason } = (result ?? {}) as Record<string, unknown>;
    // A repeated, fractional or out-of-range index finds no operation and fails below, so no
    // operation is counted twice.
    const operation = Number.isInteger(index) && !seen.has(index) ? sent[index as number] : undefined;
    const isMatch = operation?.id === id && operation?.table === table && operation?.op === op;
    if (!operation || !isMatch || (status !== 'applied' && status !== 'skipped')) {
      throw new Error('desktop_sync_invalid_upload_result');
    }
    seen.add(index);
    if (status === 'applied') continue;
    const isReason = typeof reason === 'string' && REASON.test(reason);
    refused.push({ operation, reason: isReason ? reason : 'server_rejected' });
  }
  // For three sent with one skipped, there must be three different indexes and exactly one refusal
  // among them.
  if (seen.size !== sent.length || refused.length !== skipped) {
    throw new Error('desktop_sync_missing_upload_results');
  }
  return refused;
}
