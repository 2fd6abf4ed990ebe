/** Errors that are part of ordinary life: being offline, a used-up quota, work that the user ended. Nobody can mend them. */

const EXPECTED_NAMES = new Set([
  'ExpectedNetworkFailureError',
  'NetworkFetchTimeoutError',
  'OutsideCallRefusedError',
  'AbortError',
  'AiQuotaExceededError',
]);

const EXPECTED_MESSAGES = [
  'fetch failed',
  'socket hang up',
  'net::ERR_',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ECONNREFUSED',
  'ECONNRESET',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'ETIMEDOUT',
  'network_unavailable',
  'RATE_LIMIT_EXCEEDED',
  'DeprecationWarning',
];

/** Complaints on the console that say nothing about Orvo. */
const CONSOLE_NOISE = [
  'ExperimentalWarning',
  'Autofill.enable',
  'libva error',
  '[GA4] Event tracking failed:',
];

/** States that a user sees and can change; the interface says so already. */
export const USER_STATE_MESSAGES = [
  'not_authenticated',
  'session expired',
  'relogin_required',
  'note_work_active',
  'transfer_attachment_missing',
  'transfer_in_progress',
  'transfer_no_room',
  'local_data_unapplied',
  'no space left on device',
];

const CONNECTION_CLOSED = ['ConnectionClosedError', 'Connection closed', 'connection was closed'];

const containsOne = (text: string, parts: readonly string[]) => parts.some((part) => text.includes(part));

export function isIgnoredError(message: string, name: string): boolean {
  if (EXPECTED_NAMES.has(name) || containsOne(message, EXPECTED_MESSAGES)) return true;
  if (/^(\(node:\d+\)|\[DEP\d+\])/.test(message) && message.includes('deprecated')) return true;
  const isFromAi = name === 'OrvoAIError' || message.includes('OrvoAIError');
  return isFromAi && containsOne(message, ['Cannot connect to API:', 'Unauthorized']);
}

export function isIgnoredConsoleError(message: string, name: string): boolean {
  return containsOne(message, CONSOLE_NOISE) || EXPECTED_NAMES.has(name);
}

/** A lost sync connection is told in many wordings. */
export function isConnectionClosed(message: string, name: string): boolean {
  return name === 'ConnectionClosedError' || containsOne(message, CONNECTION_CLOSED);
}
