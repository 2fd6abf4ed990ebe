/*
 * Checks before a transcription whether the recordings' disk has at least 2 GiB free. Cloud work
 * without diarization skips the query, and a failed query is logged and treated like a skipped
 * one, so callers get an error only when space was measured and found short.
 */
import { mkdir, statfs } from 'node:fs/promises';
import { getStoragePath } from '#main/database/paths.ts';

/** Transcribing needs room for the recording and for what the recogniser keeps meanwhile. */
const NEEDED_BYTES = 2 * 1024 ** 3;

export class TranscriptionStoragePreflightError extends Error {
  override readonly name = 'TranscriptionStoragePreflightError';

  constructor() {
    super('ENOSPC: insufficient free space for transcription');
  }
}

export interface StoragePreflightOptions {
  transcriptionMode: 'cloud' | 'on_device';
  useDiarization: boolean;
  getAvailableBytes?: () => Promise<number>;
}

/** Fails where the recordings' disk has too little room; whoever can't find out goes on. */
export async function checkTranscriptionStoragePreflight({
  transcriptionMode,
  useDiarization,
  getAvailableBytes = getRecordingStorageAvailableBytes,
}: StoragePreflightOptions): Promise<{ checked: false } | { checked: true; availableBytes: number }> {
  if (transcriptionMode === 'cloud' && !useDiarization) return { checked: false };
  let availableBytes: number;
  try {
    availableBytes = await getAvailableBytes();
  } catch (error) {
    console.warn('[TranscriptionStoragePreflight] Free-space query failed; continuing:', error);
    return { checked: false };
  }
  // Stands outside the try, so the catch above can't swallow it. Exactly 2,147,483,648 free bytes
  // pass; one fewer throws.
  if (availableBytes < NEEDED_BYTES) throw new TranscriptionStoragePreflightError();
  return { checked: true, availableBytes };
}

export async function getRecordingStorageAvailableBytes(): Promise<number> {
  const folder = getStoragePath('recordings');
  // `statfs` fails on a path that doesn't exist, as before the first recording.
  await mkdir(folder, { recursive: true });
  const { bavail, bsize } = await statfs(folder, { bigint: true });
  return Math.min(Number(bavail * bsize), Number.MAX_SAFE_INTEGER);
}
