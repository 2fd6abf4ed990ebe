/*
 * Decides before a transcription whether the disk that holds the recordings has enough free space.
 * The check takes its figure from `statfs`, or from a function that the caller passes instead. Too
 * little space throws an error that carries both byte counts, while a failed query only yields
 * `checked: false`.
 */
import { mkdir, statfs } from 'node:fs/promises';
import { getStoragePath } from '#main/database/paths.ts';
import type { TranscriptionMode } from '#shared/recording/transcription-settings.ts';

/** Transcribing needs room for the recording and for what the recogniser keeps meanwhile. */
export const MIN_HEAVY_TRANSCRIPTION_FREE_BYTES = 2 * 1024 ** 3;

export class TranscriptionStoragePreflightError extends Error {
  override readonly name = 'TranscriptionStoragePreflightError';
  readonly availableBytes: number;
  readonly requiredBytes: number;

  constructor(availableBytes: number, requiredBytes: number) {
    super('ENOSPC: insufficient free space for transcription');
    this.availableBytes = availableBytes;
    this.requiredBytes = requiredBytes;
  }
}

export interface StoragePreflightOptions {
  transcriptionMode: TranscriptionMode;
  useDiarization: boolean;
  getAvailableBytes?: () => Promise<number>;
}

/** Fails where the recordings' disk has too little room; whoever can't find out goes on. */
export async function checkTranscriptionStoragePreflight({
  transcriptionMode,
  useDiarization,
  getAvailableBytes = getRecordingStorageAvailableBytes,
}: StoragePreflightOptions): Promise<{ checked: false } | { checked: true; availableBytes: number }> {
  // Cloud transcription without diarization is let through before the disk is even asked.
  if (transcriptionMode === 'cloud' && !useDiarization) return { checked: false };
  let availableBytes: number;
  try {
    availableBytes = await getAvailableBytes();
  } catch (error) {
    console.warn('[TranscriptionStoragePreflight] Free-space query failed; continuing:', error);
    return { checked: false };
  }
  // Exactly 2 GiB, 2,147,483,648 bytes, still passes; one byte less throws.
  if (availableBytes < MIN_HEAVY_TRANSCRIPTION_FREE_BYTES) {
    throw new TranscriptionStoragePreflightError(availableBytes, MIN_HEAVY_TRANSCRIPTION_FREE_BYTES);
  }
  return { checked: true, availableBytes };
}

export async function getRecordingStorageAvailableBytes(): Promise<number> {
  const folder = getStoragePath('recordings');
  // `statfs` fails on a path that doesn't exist, so the folder has to be there first.
  await mkdir(folder, { recursive: true });
  const { bavail, bsize } = await statfs(folder, { bigint: true });
  // The product is exact as a bigint; the cap keeps the result within the integers that a number
  // holds exactly.
  return Math.min(Number(bavail * bsize), Number.MAX_SAFE_INTEGER);
}
