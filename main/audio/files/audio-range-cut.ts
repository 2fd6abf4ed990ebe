/*
 * Cuts a stretch out of a note's recording by encoding what remains into a new MP3 file, so the
 * old file stays untouched while FFmpeg runs. The entry point holds the note's recording work for
 * the whole operation. Inside it the range is fitted to the real length, and then either the whole
 * component is deleted or the new file is put in its place. Everything that is timed against the
 * sound is moved by the same range in the callback of that replacement. Expected failures come
 * back as answers instead of being thrown.
 */
import { rm, stat } from 'node:fs/promises';
import type { RecordingAudioCutResult } from '#bridge/contract/recording.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import type { AlsoWrite } from '#main/notes/files/file-disposal.ts';
import { whileUnrecorded } from '#main/notes/files/stored-files.ts';
import { shiftTranscriptGapsForRemovedAudio } from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries, updateEntries } from '#main/notes/transcripts/transcript-store.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import {
  deleteTranscriptLine,
  isTranscriptLine,
  lineIsGone,
  type TranscriptLine,
} from '#shared/transcript/edits.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { shiftEntriesForRemovedAudioRange } from '#shared/transcript/removed-audio.ts';
import { runFFmpeg } from '../encoding/ffmpeg.ts';
import { moveVideosForRemovedAudio } from '../videos/meeting-videos.ts';
import { moveSessionsForRemovedAudio } from './recorded-sessions.ts';
import { isolateRecording, readRecordingDurationMs } from './recording-file.ts';
import { BITRATE_KBPS, MP3_LEAD_SAMPLES } from './recording-format.ts';
import { newRecordingPath } from './recording-names.ts';

/** A cut that leaves no more than this at either end takes the whole recording. */
const FULL_FILE_EPSILON_MS = 500;

/**
 * Times in the recording as it was before the cut. Once checked, 0 <= startMs < endMs <=
 * durationMs holds.
 */
interface Cut {
  readonly startMs: number;
  readonly endMs: number;
  readonly durationMs: number;
}

/**
 * Takes a stretch of sound out of the note's recording. With `line`, that line leaves the transcript and the others
 * move with their sound, all in one step: a crash leaves the note as it was or as it should be.
 */
export async function deleteRecordingAudioRange(
  noteId: string,
  startMs: number,
  endMs: number,
  line?: TranscriptLine,
): Promise<RecordingAudioCutResult> {
  // Acquired outside the second `try`, so that a refused acquisition returns without releasing
  // anything.
  let release: () => void;
  try {
    // A recording that is being written must not be replaced.
    release = acquireNoteWork(getAccountOperationContext()?.accountId, [noteId], 'recording');
  } catch (error) {
    return failureAnswer(error);
  }
  try {
    // Without `await` the `finally` would release the work while the cut is still running.
    return await cut(noteId, startMs, endMs, line);
  } finally {
    release();
  }
}

async function cut(
  noteId: string,
  startMs: number,
  endMs: number,
  line: TranscriptLine | undefined,
): Promise<RecordingAudioCutResult> {
  const components = new NoteComponentsRepository();
  if ((await components.getNoteComponentsByType(noteId, 'recording')).length === 0) {
    return failureAnswer('No recording component found');
  }
  // Asked before the slow encoding; `withoutLine` meets the entries again when they are written.
  if (line && !(await getExistingEntries(noteId)).some((entry) => isTranscriptLine(entry, line))) {
    return failureAnswer(lineIsGone());
  }
  const recording = await isolateRecording(noteId);
  const durationMs = recording && (await readRecordingDurationMs(recording.filePath));
  // Catches a missing recording as well as a length of null or zero, so `recording` is set from
  // here on.
  if (!durationMs) return failureAnswer('Recording file not available');
  const { componentId, filePath } = recording;

  // Rounded outwards and held within the file: 1200.4 to 2500.2 becomes 1200 to 2501.
  const range: Cut = {
    startMs: Math.max(0, Math.floor(startMs)),
    endMs: Math.min(durationMs, Math.ceil(endMs)),
    durationMs,
  };
  // A range that starts behind the end lands here: 9000 to 9500 in 8000 ms becomes 9000 to 8000.
  if (range.endMs <= range.startMs) {
    return failureAnswer(`Invalid audio range: ${startMs}-${endMs}ms (duration ${durationMs}ms)`);
  }
  const removeLine: AlsoWrite = async () => {
    if (line) await updateEntries(noteId, (entries) => withoutLine(entries, line, range));
  };
  // Both ends must be that close: of 60000 ms, 400 to 59600 deletes the recording, while 400 to
  // 59000 is cut.
  if (range.startMs <= FULL_FILE_EPSILON_MS && range.endMs >= durationMs - FULL_FILE_EPSILON_MS) {
    const isDeleted = await components.deleteNoteComponent(componentId, { alsoWrite: removeLine });
    return isDeleted
      ? { success: true, recordingDeleted: true }
      : failureAnswer('Failed to delete recording component');
  }

  // Size of the uncut file, which the sessions are moved by.
  const { size } = await stat(filePath);
  const target = newRecordingPath(noteId);
  return whileUnrecorded(target, async () => {
    try {
      await writeWithoutRange(filePath, target, range);
    } catch (error) {
      // FFmpeg may have failed before or after creating the target, hence `force`.
      await rm(target, { force: true });
      console.error('[RecordingAudioCut] Failed to cut audio range:', error);
      return failureAnswer('Failed to cut audio file');
    }
    const updated = await components.updateNoteComponentFile(componentId, target, async (transaction) => {
      await shiftTranscriptGapsForRemovedAudio(noteId, range);
      await moveVideosForRemovedAudio(noteId, range);
      await moveSessionsForRemovedAudio(componentId, range, size);
      await removeLine(transaction);
    });
    if (updated) {
      safeBroadcast('transcriptGaps:changed', { noteId });
      return { success: true };
    }
    await rm(target, { force: true });
    return failureAnswer('Failed to update recording component');
  });
}

/**
 * The line is taken out while the entries still have their times from before the cut; only then
 * are the others shifted.
 */
function withoutLine(
  entries: readonly TranscriptEntry[],
  line: TranscriptLine,
  { startMs, endMs }: Cut,
): readonly TranscriptEntry[] {
  // Fails the whole step when the line was changed while the sound was being cut.
  return shiftEntriesForRemovedAudioRange(deleteTranscriptLine(entries, line), startMs, endMs);
}

function writeWithoutRange(source: string, target: string, range: Cut): Promise<void> {
  return runFFmpeg([
    ...['-y', '-i', source, '-filter_complex', buildCutFilter(range), '-map', '[out]'],
    ...['-codec:a', 'libmp3lame', '-b:a', `${BITRATE_KBPS}k`, '-ac', '1', '-write_xing', '0', target],
  ]);
}

/**
 * Cutting 2000 to 5000 out of 10000 ms joins seconds 0 to 2 with 5 to 10, and the lead is then
 * trimmed once from the joined sound.
 */
function buildCutFilter({ startMs, endMs, durationMs }: Cut): string {
  const head = `[0:a]atrim=end=${startMs / 1000},asetpts=PTS-STARTPTS`;
  const tail = `[0:a]atrim=start=${endMs / 1000},asetpts=PTS-STARTPTS`;
  // Else each cut would move all sound by the silence with which an encoder begins.
  const lead = `atrim=start_sample=${MP3_LEAD_SAMPLES},asetpts=PTS-STARTPTS`;
  // An end without sound gets no branch. `endMs` can be compared exactly because the clamp yields
  // `durationMs` itself.
  if (startMs === 0) return `${tail},${lead}[out]`;
  if (endMs === durationMs) return `${head},${lead}[out]`;
  return `${head}[head];${tail}[tail];[head][tail]concat=n=2:v=0:a=1,${lead}[out]`;
}
