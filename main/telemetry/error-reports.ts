import { randomUUID } from 'node:crypto';
import { writeLog } from '#main/foundation/logging/log.ts';
import { ERROR_WINDOW_MS, MAXIMUM_ERROR_KEYS } from './constants.ts';
import { isIgnoredError } from './expected-errors.ts';
import { getDistinctId, isPostHogRunning, loadPostHog, withPostHog } from './posthog.ts';
import { errorReportContexts } from './report-contexts.ts';
import { sanitizePropertyValue, sanitizeTrackedError } from './scrubbing.ts';

/** Keys of errors that were reported, and until when they need not be told again; the latest comes last. */
const reportedUntil = new Map<string, number>();
let incidentId: string | null = null;

/** Tells the developers of an unexpected error. Never throws, and sends nothing where no service is set. */
export function captureError(thrown: unknown, properties: Record<string, unknown> = {}): void {
  const error = thrown instanceof Error ? thrown : new Error(String(thrown));
  if (!isPostHogRunning() || isIgnoredError(error.message, error.name)) return;
  const sanitized = sanitizeTrackedError(error);
  const details = Object.fromEntries(
    Object.entries({ ...errorReportContexts(), ...properties }).map(([key, value]) => [
      key,
      sanitizePropertyValue(value),
    ]),
  );
  const distinctId = getDistinctId();
  withPostHog((client) =>
    client.captureException(sanitized, {
      distinctId,
      properties: { orvo_explicit_error: true, ...details },
    }),
  );
}

/** The same for errors that may come in a stream: one report a key and window. */
export function captureErrorOncePerWindow(
  key: string,
  error: Error,
  properties: Record<string, unknown> = {},
  windowMs = ERROR_WINDOW_MS,
): void {
  if (!isPostHogRunning() || isIgnoredError(error.message, error.name)) return;
  const now = Date.now();
  if ((reportedUntil.get(key) ?? 0) > now) return;
  if (reportedUntil.size >= MAXIMUM_ERROR_KEYS) {
    for (const [old, expiry] of reportedUntil) if (expiry <= now) reportedUntil.delete(old);
    if (reportedUntil.size >= MAXIMUM_ERROR_KEYS) return;
  }
  reportedUntil.delete(key);
  reportedUntil.set(key, now + windowMs);
  captureError(error, properties);
}

/** Gives a failed start its one number, which its logs carry as well. */
export function recordStartupIncident(message: string, error?: unknown): string {
  if (incidentId) return incidentId;
  incidentId = randomUUID();
  // Straight into the log: `console.error` would report it a second time.
  writeLog('error', [`[Startup] incidentId=${incidentId}`, message, ...(error === undefined ? [] : [error])]);
  captureError(error instanceof Error ? error : new Error(message), {
    incident_id: incidentId,
    failure_context: message,
  });
  // No window will come that the client could be loaded after.
  loadPostHog().catch((failure) => console.warn('[PostHog] Not loaded:', failure));
  return incidentId;
}
