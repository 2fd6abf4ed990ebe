export type AnalyticsErrorKind =
  | 'cancelled'
  | 'persistence'
  | 'rate_limit'
  | 'no_content'
  | 'relogin_required'
  | 'network'
  | 'invalid_response'
  | 'api_error';

/** Parts of a failure's text, in lower case, and the kind that they tell; the first that matches counts. */
const ERROR_KINDS: readonly [AnalyticsErrorKind, readonly string[]][] = [
  ['cancelled', ['cancel']],
  ['persistence', ['enospc', 'no space left on device', 'insufficient free space']],
  ['rate_limit', ['rate_limit_exceeded', 'quota']],
  ['no_content', ['no content', 'slide_text_']],
  ['relogin_required', ['unauthorized', 'not_authenticated', 'session expired', 'relogin']],
  ['network', ['cannot connect', 'network', 'timed out', 'fetch failed', 'offline']],
  ['invalid_response', ['invalid response', 'parse', 'decode']],
];

/** What kind of failure it was; statistics hold no text of an error. */
export function classifyAnalyticsError(failure: unknown): AnalyticsErrorKind {
  const text = failure instanceof Error ? `${failure.name}: ${failure.message}` : String(failure ?? '');
  const lowered = text.toLowerCase();
  return ERROR_KINDS.find(([, parts]) => parts.some((part) => lowered.includes(part)))?.[0] ?? 'api_error';
}
