import { operation, programDomain } from './operation.ts';

/** One of the two log files, as far as it was collected. */
export interface SupportLogFile {
  name: 'main.log' | 'main.old.log';
  status: 'attached' | 'empty' | 'missing' | 'read_error';
  originalBytes?: number;
  collectedBytes?: number;
  /** Something of the file was left out. */
  truncated: boolean;
  readErrorCode?: string;
}

export interface SupportLogReceipt {
  /** "LOG-" and eight characters, for the user to name to support. */
  code: string;
  files: { name: SupportLogFile['name']; status: SupportLogFile['status'] }[];
  expiresAt: string;
}

export type SupportLogError =
  | 'BUSY'
  | 'NO_LOGS'
  | 'RATE_LIMITED'
  | 'TOO_LARGE'
  | 'AUTOMATIC_DISABLED'
  | 'UNAVAILABLE'
  | 'INVALID_RESPONSE'
  | 'TIMEOUT'
  | 'CANCELLED'
  | 'NETWORK';

export type SupportLogResult =
  { ok: true; receipt: SupportLogReceipt } | { ok: false; error: SupportLogError; retryAfterMs?: number };

export interface SupportLogSettings {
  /** Epoch milliseconds; until then sending answers with the last receipt. */
  manualSendAvailableAt: number;
  lastReceipt: SupportLogReceipt | null;
}

/** Only the main window may ask for these. */
export const support = programDomain().operations({
  getSettings: operation([]).answers<SupportLogSettings>({ windowOnly: true }),
  /** What would be sent now. */
  preview: operation([]).answers<SupportLogFile[]>({ windowOnly: true }),
  send: operation([]).answers<SupportLogResult>({ windowOnly: true }),
  cancel: operation([]).answers<void>({ windowOnly: true }),
  openLogFolder: operation([]).answers<void>({ windowOnly: true }),
});
