/*
 * Turns whatever goes wrong in a download into one error type with a code from a small set. Thrown
 * values are judged by their system code, then by words in their message, then by an HTTP status
 * named in it; what none of these settles gets the caller's fallback. Statuses of real replies
 * skip the guessing and share the same mapping.
 */
import type { ModelDownloadErrorCode } from '#bridge/contract/speech.ts';

/** Errors of the system that a user can do nothing about but try again, or look at the network. */
const SYSTEM_CODES: Record<string, ModelDownloadErrorCode> = {
  ENOTFOUND: 'NETWORK_ERROR',
  EAI_AGAIN: 'NETWORK_ERROR',
  ECONNREFUSED: 'NETWORK_ERROR',
  ECONNRESET: 'NETWORK_ERROR',
  ECONNABORTED: 'NETWORK_ERROR',
  EHOSTUNREACH: 'NETWORK_ERROR',
  ENETUNREACH: 'NETWORK_ERROR',
  ENETDOWN: 'NETWORK_ERROR',
  ETIMEDOUT: 'NETWORK_ERROR',
  EPIPE: 'NETWORK_ERROR',
  UND_ERR_SOCKET: 'NETWORK_ERROR',
  UND_ERR_CONNECT_TIMEOUT: 'NETWORK_ERROR',
  ENOSPC: 'DOWNLOAD_FAILED',
  EDQUOT: 'DOWNLOAD_FAILED',
  EFBIG: 'DOWNLOAD_FAILED',
  EIO: 'DOWNLOAD_FAILED',
  ENOENT: 'DOWNLOAD_FAILED',
  EACCES: 'DOWNLOAD_FAILED',
  EPERM: 'DOWNLOAD_FAILED',
  EROFS: 'DOWNLOAD_FAILED',
};

/**
 * Compared with a message already in lower case, so entries must be in lower case too.
 */
const NETWORK_MARKERS = [
  'fetch failed',
  'network',
  'socket',
  'timed out',
  'timeout',
  'terminated',
  'offline',
];

export class ModelDownloadError extends Error {
  override readonly name = 'ModelDownloadError';
  readonly code: ModelDownloadErrorCode;

  constructor(code: ModelDownloadErrorCode, message: string = code, cause?: unknown) {
    super(message, cause === undefined ? undefined : { cause });
    this.code = code;
  }

  static fromHttpStatus(status: number, statusText = ''): ModelDownloadError {
    return new ModelDownloadError(codeOfStatus(status), `HTTP ${status} ${statusText}`.trim());
  }

  static fromUnknown(
    error: unknown,
    fallback: ModelDownloadErrorCode = 'DOWNLOAD_FAILED',
  ): ModelDownloadError {
    // Keeps the first verdict, so nested catch blocks can each call this without changing the code
    // or wrapping the error twice.
    if (error instanceof ModelDownloadError) return error;
    const message = error instanceof Error ? error.message : String(error);
    return new ModelDownloadError(codeOf(error, message.toLowerCase()) ?? fallback, message, error);
  }

  /** Being offline or asking too often is nobody's fault; the rest is worth a look. */
  get isReported(): boolean {
    return this.code !== 'NETWORK_ERROR' && this.code !== 'RATE_LIMITED';
  }
}

function codeOf(error: unknown, message: string): ModelDownloadErrorCode | undefined {
  if (error instanceof SyntaxError) return 'DOWNLOAD_FAILED';
  // The reason of a failed request is its cause.
  const { code, cause } = (error ?? {}) as { code?: unknown; cause?: { code?: unknown } };
  // The error's own code goes before that of its cause. A missing code is looked up as
  // "undefined", which is no key here.
  const known = SYSTEM_CODES[String(code)] ?? SYSTEM_CODES[String(cause?.code)];
  if (known) return known;
  if (NETWORK_MARKERS.some((marker) => message.includes(marker))) return 'NETWORK_ERROR';
  // Up to ten characters other than digits may stand between: "status code 429" gives 429 and so
  // RATE_LIMITED, while "http/1.1 404" gives nothing because the version's digits are in the way.
  const status = /\b(?:http|status)\D{0,10}([45]\d\d)\b/.exec(message)?.[1];
  return status ? codeOfStatus(Number(status)) : undefined;
}

/**
 * What has no code of its own ends as DOWNLOAD_FAILED: 403, but also a 204 that a caller couldn't
 * use.
 */
function codeOfStatus(status: number): ModelDownloadErrorCode {
  if (status >= 500) return 'SERVER_ERROR';
  if (status === 404) return 'NOT_FOUND';
  return status === 429 ? 'RATE_LIMITED' : 'DOWNLOAD_FAILED';
}
