import { format } from 'node:util';
import { captureErrorOncePerWindow } from './error-reports.ts';
import { isConnectionClosed, isIgnoredConsoleError } from './expected-errors.ts';
import { sanitizeTrackedError, scrubText } from './scrubbing.ts';

const KEY_LENGTH = 500;

let isHooked = false;

/** What the core logs as an error also reaches the developers, each kind once in a while. */
export function hookConsoleError(): void {
  if (isHooked) return;
  isHooked = true;
  const write = console.error;
  console.error = (...values: unknown[]) => {
    write(...values);
    try {
      reportConsoleError(values);
    } catch {
      // Logging must not fail anybody, nor say that here.
    }
  };
}

function reportConsoleError(values: readonly unknown[]): void {
  const text = format(...values);
  // The analytics client complains here about itself.
  if (text.includes('PostHog')) return;
  const error = values.find((value) => value instanceof Error);
  const name = error?.name ?? 'Error';
  if (isIgnoredConsoleError(text, name)) return;

  const message = scrubText(text);
  const key = isConnectionClosed(text, name)
    ? 'console-error-episode:powersync-connection-closed'
    : `console-error:${name}:${message.slice(0, KEY_LENGTH)}`;
  captureErrorOncePerWindow(key, error ? sanitizeTrackedError(error) : new Error(message), {
    console_level: 'error',
    log_message: message,
    orvo_explicit_error: false,
  });
}
