import { arch, platform } from 'node:os';
import { captureEvent } from './product-events.ts';
import { sendWebEvent } from './web-analytics.ts';

export type EventProperties = Record<string, string | number | boolean | null | undefined>;

/**
 * Tells the developers what Orvo is used for, through the services that are set. Callers never wait for it, and it
 * never fails them.
 */
export function trackEvent(name: string, properties: EventProperties = {}): void {
  try {
    const params = { ...properties, platform: platform(), arch: arch() };
    captureEvent(name, params);
    void sendWebEvent(name, params);
  } catch (error) {
    console.warn(`Failed to track ${name}:`, error);
  }
}

/** Events that help to find faults, such as a failed write. They go the same way. */
export const trackDiagnosticEvent = trackEvent;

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

export function classifyAnalyticsError(failure: unknown): AnalyticsErrorKind {
  const text = failure instanceof Error ? `${failure.name}: ${failure.message}` : String(failure ?? '');
  const lowered = text.toLowerCase();
  return ERROR_KINDS.find(([, parts]) => parts.some((part) => lowered.includes(part)))?.[0] ?? 'api_error';
}
