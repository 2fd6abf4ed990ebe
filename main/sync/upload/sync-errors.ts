/** What can go wrong between this device and the cloud, told apart without looking into texts of the user. */

const RETRYABLE_ERROR_NAMES: ReadonlySet<string> = new Set([
  'AbortError',
  'NetworkFetchTimeoutError',
  'TimeoutError',
]);

/** In codes and messages of what passes by itself. */
const RETRYABLE_ERROR_MARKERS = [
  'econnrefused',
  'econnreset',
  'eai_again',
  'ehostunreach',
  'enetdown',
  'enetunreach',
  'enotfound',
  'epipe',
  'etimedout',
  'fetch failed',
  'network',
  'not signed in',
  'other side closed',
  'socket hang up',
  'terminated',
  'timed out',
  'timeout',
  'und_err_',
];

/**
 * A status counts only as the three digits after "http" in a message. Others, such as 403 or 404,
 * aren't retried unless a marker matches as well.
 */
const RETRYABLE_HTTP_STATUSES: ReadonlySet<number> = new Set([401, 408, 425, 429, 500, 502, 503, 504]);

/**
 * Counts the failure itself, so at most four causes behind it are looked at.
 */
const MAX_CAUSES = 5;

export function getErrorMessage(failure: unknown): string {
  if (failure instanceof Error) return failure.message;
  if (typeof failure === 'string') return failure;
  if (typeof failure !== 'object' || failure === null) return String(failure);
  const { message } = failure as { message?: unknown };
  if (typeof message === 'string' && message) return message;
  try {
    // Throws on objects that contain themselves, and gives undefined where a toJSON returns
    // nothing; both ways end in String().
    return JSON.stringify(failure) ?? String(failure);
  } catch {
    return String(failure);
  }
}

/** The failure and what caused it. */
export function getErrorChain(failure: unknown): unknown[] {
  const chain = [failure];
  while (chain.length < MAX_CAUSES) {
    const last = chain.at(-1);
    if (typeof last !== 'object' || last === null) break;
    const { cause } = last as { cause?: unknown };
    // A cause that is already in the chain would lead round in a circle, so the walk ends there.
    if (cause === undefined || chain.includes(cause)) break;
    chain.push(cause);
  }
  return chain;
}

/** Whether a later attempt can be expected to succeed. */
export function isRetryableDesktopSyncError(failure: unknown): boolean {
  // One link is enough: a wrapper with an unknown message is retryable when its cause has the code
  // ECONNRESET.
  return getErrorChain(failure).some((error) => {
    if (error instanceof Error && RETRYABLE_ERROR_NAMES.has(error.name)) return true;
    const code = codeOf(error);
    if (code === 'ENOENT' || hasMarker(code)) return true;
    const message = getErrorMessage(error).toLowerCase();
    // The message is in lower case by now: "HTTP 503: busy" gives "503", while "http 5031" gives
    // nothing because of the closing word boundary.
    const status = /\bhttp\s+(\d{3})\b/.exec(message)?.[1];
    return (status !== undefined && RETRYABLE_HTTP_STATUSES.has(Number(status))) || hasMarker(message);
  });
}

/**
 * Without a code the empty default is searched, in which no marker is found.
 */
const hasMarker = (text = '') =>
  RETRYABLE_ERROR_MARKERS.some((marker) => text.toLowerCase().includes(marker));

function codeOf(error: unknown): string | undefined {
  const { code } = (typeof error === 'object' && error !== null ? error : {}) as { code?: unknown };
  return typeof code === 'string' ? code : undefined;
}

/** For reports: nothing that a message may hold of notes. */
export function getSafeDesktopSyncErrorProperties(failure: unknown): Record<string, string | number> {
  const chain = getErrorChain(failure);
  // Joined only to be searched: of the messages, nothing but the matched status and sync code gets
  // into the result. Code, status and sync code are each the first found, from the failure towards
  // its causes.
  const messages = chain.map(getErrorMessage).join(' ');
  const code = chain.map(codeOf).find((one) => one !== undefined);
  const status = /HTTP (\d{3})/i.exec(messages)?.[1];
  const syncCode = /\bsync_\w+/i.exec(messages)?.[0];
  return {
    error_name: failure instanceof Error ? failure.name : typeof failure,
    ...(code !== undefined && { error_code: code }),
    ...(status !== undefined && { http_status_code: Number(status) }),
    ...(syncCode !== undefined && { sync_error_code: syncCode }),
  };
}
