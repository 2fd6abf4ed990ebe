const ERROR_KEYS: Readonly<Record<string, string>> = {
  NO_LOGS: 'noLogs',
  TIMEOUT: 'timeout',
  RATE_LIMITED: 'rateLimited',
  UNAVAILABLE: 'unavailable',
};

/** The text's key for a code that sending the logs answered with; a thrown failure has no code. */
export function supportLogErrorKey(code?: string): string {
  return `supportLogs.${ERROR_KEYS[code ?? ''] ?? 'error'}`;
}
