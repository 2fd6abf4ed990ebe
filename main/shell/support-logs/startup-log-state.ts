import { existsSync, readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import type { SupportLogReceipt, SupportLogResult, SupportLogSettings } from '#bridge/contract/support.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { isSupportLogReceipt } from './receipt.ts';

const MAXIMUM_FILE_BYTES = 64 * 1024;
/** A second press within the minute shows the receipt of the first. */
const SEND_INTERVAL_MS = 60_000;

interface State {
  lastManualSentAt: number;
  lastReceipt: SupportLogReceipt | null;
}

/** What is remembered of the last logs that were sent. */
export class StartupLogState {
  readonly file: string;
  #state: State;

  constructor(file: string) {
    this.file = file;
    this.#state = readState(file);
  }

  /** False when it could not be written; sending works all the same. */
  save(): boolean {
    try {
      replaceFile(this.file, JSON.stringify(this.#state));
      return true;
    } catch {
      return false;
    }
  }

  settings(now = Date.now()): SupportLogSettings {
    const { lastManualSentAt, lastReceipt } = this.#state;
    const isValid = lastReceipt !== null && Date.parse(lastReceipt.expiresAt) > now;
    return {
      manualSendAvailableAt: lastManualSentAt + SEND_INTERVAL_MS,
      lastReceipt: isValid ? lastReceipt : null,
    };
  }

  /** Failures leave everything as it was. */
  remember(result: SupportLogResult): void {
    if (!result.ok) return;
    this.#state = { lastManualSentAt: Date.now(), lastReceipt: result.receipt };
    this.save();
  }
}

function readState(file: string): State {
  try {
    if (statSync(file).size <= MAXIMUM_FILE_BYTES) {
      const state: unknown = JSON.parse(readFileSync(file, 'utf8'));
      if (isState(state)) return state;
    }
  } catch {
    // The first start, or a damaged file.
  }
  return { lastManualSentAt: 0, lastReceipt: null };
}

function isState(value: unknown): value is State {
  if (typeof value !== 'object' || value === null) return false;
  const { lastManualSentAt, lastReceipt } = value as Record<string, unknown>;
  return Number.isFinite(lastManualSentAt) && (lastReceipt === null || isSupportLogReceipt(lastReceipt));
}

let state: StartupLogState | null = null;

function currentState(): StartupLogState {
  state ??= new StartupLogState(path.join(userDataPath(), 'support-log-startup.json'));
  return state;
}

/** Part of every start, before anything that can fail: the file is there from the first one on. */
export function beginSupportLogStartup(): void {
  const current = currentState();
  if (!existsSync(current.file)) current.save();
}

export const getSupportLogSettings = (): SupportLogSettings => currentState().settings();

export const rememberSupportLogResult = (result: SupportLogResult): void => currentState().remember(result);

/** The receipt that stands for another sending, so soon after the last one. */
export function recentReceipt(): SupportLogReceipt | null {
  const { manualSendAvailableAt, lastReceipt } = getSupportLogSettings();
  return Date.now() < manualSendAvailableAt ? lastReceipt : null;
}
