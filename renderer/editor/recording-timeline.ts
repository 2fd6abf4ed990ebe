/**
 * The one timeline of a window's recording: while a recording runs it is the time since its start, otherwise the
 * place of the player that is open. Timestamps in notes read it and seek on it.
 */

/** People write a moment down shortly after they heard it. */
export const RECORDING_STAMP_LOOKBACK_MS = 1500;

export interface PlaybackRegistration {
  available: boolean;
  currentMs: number;
  seekAndPlay(ms: number): void;
}

let recordingAnchor: number | undefined;
let playback: PlaybackRegistration | undefined;

/** Takes the time at which the running recording began, in epoch milliseconds; nothing when none runs. */
export function setRecordingAnchor(epochMs: number | undefined): void {
  recordingAnchor = epochMs;
}

export function setPlaybackRegistration(registration: PlaybackRegistration): void {
  playback = registration;
}

export function clearPlaybackRegistration(): void {
  playback = undefined;
}

/** The current moment in milliseconds, or nothing without a recording or a player. */
export function getCurrentMs(now = Date.now()): number | undefined {
  if (recordingAnchor !== undefined) return Math.max(0, now - recordingAnchor - RECORDING_STAMP_LOOKBACK_MS);
  return playback?.available ? Math.max(0, Math.round(playback.currentMs)) : undefined;
}

export function seekTimelineTo(ms: number): void {
  if (playback?.available) playback.seekAndPlay(ms);
}
