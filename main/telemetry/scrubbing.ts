import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { redactLogCredentials } from '#main/foundation/logging/redaction.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';

/** What stands before the path of a file at the places where errors name one. */
const PROGRAM_FOLDER = path.resolve(import.meta.dirname, '../..');
/** Also the homes of other users, and those of other systems in texts that came from there. */
const HOMES = String.raw`/(?:home|Users)/[^/\s'"\`]+|[A-Za-z]:\\{1,2}Users\\{1,2}[^\\\s'"\`]+`;

const MAXIMUM_CAUSES = 4;
const MAXIMUM_DEPTH = 6;

/**
 * Folders of Orvo get a name and keep what follows, which tells where an error was. Of whatever else lies in a home
 * nothing is left: names of folders and files are the user's own.
 */
export function redactLocalPaths(text: string): string {
  let redacted = text;
  for (const [folder, placeholder] of ownFolders()) redacted = redacted.replaceAll(folder, placeholder);
  // Some services have "/" for a home.
  const ownHome = homedir().length > 1 ? `${RegExp.escape(homedir())}(?![\\w-])|` : '';
  const home = `(?:${ownHome}${HOMES})`;
  return redacted
    .replace(new RegExp(String.raw`(['"\`])(?:file://)?${home}[^'"\`\n]*\1`, 'g'), '$1<home>/…$1')
    .replace(new RegExp(String.raw`${home}[^\s'"\`:)]*`, 'g'), '<home>/…');
}

function ownFolders(): [folder: string, placeholder: string][] {
  const folders: [string, string][] = [
    [PROGRAM_FOLDER, '<app>'],
    [tmpdir(), '<temp>'],
  ];
  try {
    folders.unshift([userDataPath(), '<data>']);
  } catch {
    // An error before the start: there is no such folder yet.
  }
  return folders.flatMap(([folder, placeholder]): [string, string][] =>
    [...new Set([folder, encodeURI(folder)])].map((spelling) => [spelling, placeholder]),
  );
}

/** For every text that leaves this machine through error reporting. */
export function scrubText(text: string): string {
  return redactLocalPaths(redactLogCredentials(text));
}

export function sanitizeTrackedError(error: Error, depth = 0): Error {
  const message = scrubText(error.message);
  const stack = error.stack === undefined ? undefined : scrubText(error.stack);
  const cause = sanitizeCause(error.cause, depth);
  if (message === error.message && stack === error.stack && cause === error.cause) return error;
  const sanitized = new Error(message, cause === undefined ? undefined : { cause });
  sanitized.name = error.name;
  // Absent stays absent: the place of this line would mislead.
  sanitized.stack = stack as string;
  return sanitized;
}

function sanitizeCause(cause: unknown, depth: number): unknown {
  if (cause === undefined || cause === null) return cause;
  if (typeof cause === 'string') return scrubText(cause);
  if (!(cause instanceof Error)) return '[non-error-cause-omitted]';
  return depth < MAXIMUM_CAUSES ? sanitizeTrackedError(cause, depth + 1) : '[nested-cause-omitted]';
}

/** `seen` holds the objects on the way down to this value. */
export function sanitizePropertyValue(
  value: unknown,
  depth = 0,
  seen: ReadonlySet<object> = new Set(),
): unknown {
  if (typeof value === 'string') return scrubText(value);
  if (value instanceof Error) return sanitizeTrackedError(value);
  if (typeof value !== 'object' || value === null) return value;
  if (depth >= MAXIMUM_DEPTH) return '[nested-property-omitted]';
  if (seen.has(value)) return '[circular-property-omitted]';
  const path = new Set([...seen, value]);
  if (Array.isArray(value)) return value.map((item) => sanitizePropertyValue(item, depth + 1, path));
  if (!isPlainRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, sanitizePropertyValue(item, depth + 1, path)]),
  );
}

function isPlainRecord(value: object): value is Record<string, unknown> {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** A copy of a finished report, whose shape its service needs whole, with every text scrubbed. */
export function scrubTexts<T>(report: T): T {
  if (typeof report === 'string') return scrubText(report) as T;
  if (Array.isArray(report)) return report.map(scrubTexts) as T;
  if (typeof report !== 'object' || report === null || !isPlainRecord(report)) return report;
  return Object.fromEntries(Object.entries(report).map(([key, value]) => [key, scrubTexts(value)])) as T;
}

interface TelemetryBreadcrumb {
  message?: string;
  data?: Record<string, unknown>;
}

// Begins only where a word does: tried from each letter on, a long text without any would stop everything for seconds.
const EMAIL = /(?<![\w.!#$%&'*+/=?^`{|}~-])[\w.!#$%&'*+/=?^`{|}~-]+@[a-z\d-]+(?:\.[a-z\d-]+)+/gi;

/** What happened before an error. */
export function scrubTelemetryBreadcrumb<B extends TelemetryBreadcrumb>(breadcrumb: B): B {
  const scrubbed = { ...breadcrumb };
  if (typeof breadcrumb.message === 'string') {
    scrubbed.message = scrubText(breadcrumb.message.replace(EMAIL, '[email]'));
  }
  if (!breadcrumb.data) return scrubbed;
  // The client repeats the message as arguments, and the query by itself, where keys of users may stand.
  const { arguments: _arguments, 'url.query': _query, 'http.query': _httpQuery, ...data } = breadcrumb.data;
  if (typeof data.url === 'string') {
    data.url = data.url.replace(/([?&]api_secret=)[^&#]*/gi, '$1[redacted]');
  }
  return { ...scrubbed, data };
}
