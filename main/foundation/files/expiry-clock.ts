import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFile } from './replace-file.ts';

const HOUR_MS = 60 * 60 * 1000;
const DAY_MS = 24 * HOUR_MS;

interface ClockState {
  /** The last time that was taken for true. */
  trusted?: number;
  /** When a time was first seen that may be wrong. */
  doubted?: number | undefined;
}

/**
 * Whether what lies in a folder may be judged by the clock: one that is wrong once would make everything look expired.
 * When more than `retentionMs` seem to have passed since the last question, or nobody asked before, the answer is no
 * until a later day says the same.
 */
export function mayExpireByClock(folder: string, retentionMs: number, now = Date.now()): boolean {
  const file = join(folder, '.clock.json');
  const { trusted, doubted } = readState(file);
  // A clock that was set back makes nothing look older.
  const isPlausible = trusted !== undefined && now - trusted <= retentionMs;
  const isConfirmed = doubted !== undefined && now - doubted >= DAY_MS && now - doubted <= retentionMs;
  if (isPlausible || isConfirmed) {
    const isNews = doubted !== undefined || Math.abs(now - (trusted ?? 0)) > HOUR_MS;
    if (isNews) replaceFile(file, JSON.stringify({ trusted: now } satisfies ClockState));
    return true;
  }
  const isFirstDoubt = doubted === undefined || now < doubted || now - doubted > retentionMs;
  if (isFirstDoubt) replaceFile(file, JSON.stringify({ trusted, doubted: now } satisfies ClockState));
  return false;
}

function readState(file: string): ClockState {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? {};
  } catch {
    return {};
  }
}
