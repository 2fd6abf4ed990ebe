/*
 * Finds the time at which a note's next audio begins. It compares the end of the stored transcript
 * with the summed length of the recordings on disk and takes the later one.
 */
import { existsSync } from 'node:fs';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import { readAudioDurationMs } from '../files/audio-duration.ts';
import { resolveTranscriptOffset } from './transcript-entries.ts';
import { getExistingEntries } from './transcript-store.ts';

/** The summed length of the note's recordings that are on this device. */
export async function getRecordingDurationMs(noteId: string): Promise<number> {
  const components = await new NoteComponentsRepository().getNoteComponentsByNoteId(noteId);
  let total = 0;
  for (const { component_type, file } of components) {
    // A recording without a file on this device adds nothing to the sum, and neither does one
    // whose length can't be read.
    if (component_type !== 'recording' || !file || !existsSync(file.file_path)) continue;
    try {
      total += await readAudioDurationMs(file.file_path);
    } catch (error) {
      console.warn(`[Transcription] Failed to parse recording duration for note ${noteId}:`, error);
    }
  }
  return total;
}

/** Where new audio goes on, so that a note keeps one timeline over all its recordings. */
export async function calculateInitialOffset(noteId: string): Promise<number> {
  try {
    const entries = await getExistingEntries(noteId);
    // Without entries the timeline starts at 0, even if the note has recordings.
    if (entries.length === 0) return 0;

    // The recordings' length isn't passed in, since there it would replace a later
    // `relativeStart`. With a start of 7000 and 3000 recorded, the maximum below stays at 7000.
    const transcriptEnd = resolveTranscriptOffset(entries);
    const recordedMs = await getRecordingDurationMs(noteId);
    const offsetMs = Math.max(transcriptEnd.offsetMs, recordedMs);
    // On a tie the transcript's source is named.
    const source = recordedMs > transcriptEnd.offsetMs ? 'recording-duration' : transcriptEnd.source;
    if (source === 'relative-start') {
      console.warn(
        `[Transcription] Using inexact offset ${offsetMs}ms from relativeStart only for note ${noteId}`,
      );
    } else {
      console.log(
        `[Transcription] Calculated initial offset: ${offsetMs}ms from ${entries.length} entries (source=${source})`,
      );
    }
    return offsetMs;
  } catch (error) {
    console.error('[Transcription] Failed to calculate initial offset:', error);
    return 0;
  }
}
