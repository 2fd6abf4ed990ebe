import { formatTimestamp } from '../transcript/text.ts';

export const RECORDING_TIMESTAMP_KEY = 'recording_timestamp';

/** A chip in the text that points at a moment of the note's recording. */
export type RecordingTimestampNode = {
  type: typeof RECORDING_TIMESTAMP_KEY;
  /** Milliseconds on the timeline on which the transcript is timed. */
  ms: number;
  children: [{ text: '' }];
};

export function createRecordingTimestamp(ms: number): RecordingTimestampNode {
  return { type: RECORDING_TIMESTAMP_KEY, ms: Math.max(0, Math.round(ms)), children: [{ text: '' }] };
}

export function getRecordingTimestampMs(element: Readonly<Record<string, unknown>>): number {
  return typeof element.ms === 'number' && Number.isFinite(element.ms) ? element.ms : 0;
}

/** 0:05, 59:59, 1:02:03 */
export function formatRecordingTimestamp(ms: number): string {
  return formatTimestamp(Number.isFinite(ms) && ms > 0 ? ms : 0);
}

/** A time that ends the text and stands at its start or after a blank. */
export const TIMESTAMP_BOUNDARY_PATTERN = /(?:^|\s)(\d{1,2}:[0-5]\d(?::[0-5]\d)?)$/;

const TIMESTAMP_PATTERN = /^(\d{1,2}):([0-5]\d)(?::([0-5]\d))?$/;

/** Reads m:ss or h:mm:ss. */
export function parseTimestamp(text: string): number | undefined {
  const match = TIMESTAMP_PATTERN.exec(text.trim());
  if (!match) return undefined;
  const [first, second, third] = match.slice(1).map(Number);
  if (first === undefined || second === undefined) return undefined;
  const seconds =
    match[3] === undefined ? first * 60 + second : first * 3600 + second * 60 + (third as number);
  return seconds * 1000;
}
