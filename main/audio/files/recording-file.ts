import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { readAll, readFirst, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { readAudioDurationMs } from '#main/notes/files/audio-duration.ts';
import { whileUnrecorded } from '#main/notes/files/stored-files.ts';
import { resolveTranscriptOffset } from '#main/notes/transcripts/transcript-entries.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { copyToDisk } from '#platform/machine/disk.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import type { RecorderStartResult, RecordingFileResult } from '../encoding/live-encoder.ts';
import { canBeContinued, convertToMp3, mp3DurationMs } from './recording-format.ts';
import { assertSafeNoteId, newRecordingPath } from './recording-names.ts';

/**
 * A note has one recording file: that of its first recording component whose file is on this device. Later sessions go
 * on in it, and it is the one that is played.
 */
export interface RecordingAppendTarget {
  readonly filePath: string;
  /** Where new sound goes on, on the note's audio timeline. */
  readonly durationMs: number;
  /** The same in samples of the recorder. */
  readonly durationSamples: number;
}

interface StoredRecording {
  readonly component: NoteComponentRow;
  readonly inode: string;
  readonly filePath: string;
}

export async function findCanonicalRecordingFile(noteId: string): Promise<string | null> {
  return (await findRecording(noteId))?.filePath ?? null;
}

async function findRecording(noteId: string, { isToGoOn = false } = {}): Promise<StoredRecording | null> {
  assertSafeNoteId(noteId);
  const components = new NoteComponentsRepository();
  for (const component of await components.getNoteComponentsByType(noteId, 'recording')) {
    const inode = component.file_inode;
    const file = inode && (await components.fileMetadata.getFileByInode(inode));
    if (!file || !existsSync(file.file_path)) continue;
    // What was recorded there would be dropped for what is recorded here, or the other way round.
    if (isToGoOn && (await hasGrownElsewhere(component))) continue;
    return { component, inode, filePath: file.file_path };
  }
  return null;
}

/** Another device has recorded on in it, and that sound is still on its way. */
export async function hasGrownElsewhere({
  file_inode,
  file_ref_id,
}: Pick<NoteComponentRow, 'file_inode' | 'file_ref_id'>): Promise<boolean> {
  const grown = sql`SELECT 1 FROM file_refs AS ref, file_metadata AS file
    WHERE ref.id = ${file_ref_id} AND file.inode = ${file_inode} AND ref.size_bytes > file.file_size`;
  return (await readFirst(getDataStore(), grown)) !== null;
}

/** How long the note's recordings are that aren't here, as far as their size tells. */
export async function recordedElsewhereMs(noteId: string): Promise<number> {
  const files = await readAll<{ size_bytes: number }>(
    getDataStore(),
    sql`SELECT ref.size_bytes FROM note_components AS component JOIN file_refs AS ref ON ref.id = component.file_ref_id
      WHERE component.note_id = ${noteId} AND component.component_type = 'recording' AND component.deleted_at IS NULL
        AND ref.original_name GLOB 'recording_*.mp3' AND ref.size_bytes IS NOT NULL`,
  );
  return Math.max(0, ...files.map(({ size_bytes }) => mp3DurationMs(size_bytes)));
}

/**
 * The note's recording for it alone to change: a file that other components show too is copied first, so that they
 * keep what they have. Null without a recording on this device.
 */
export async function isolateRecording(
  noteId: string,
  options?: { readonly isToGoOn: boolean },
): Promise<{ componentId: string; filePath: string } | null> {
  const recording = await findRecording(noteId, options);
  if (!recording) return null;
  const { component, inode, filePath } = recording;
  if ((await new NoteComponentsRepository().getFileReferenceCount(inode)) <= 1) {
    return { componentId: component.id, filePath };
  }
  const copy = newRecordingPath(noteId, extname(filePath) || '.mp3');
  await whileUnrecorded(copy, async () => {
    await copyToDisk(filePath, copy);
    if (await giveFile(component.id, copy)) return;
    throw new Error('Failed to isolate shared recording before append');
  });
  console.log('[recordingUtils] Cloned shared recording before append:', copy);
  return { componentId: component.id, filePath: copy };
}

/** Null when the file doesn't tell. */
export async function readRecordingDurationMs(filePath: string): Promise<number | null> {
  try {
    return (await readAudioDurationMs(filePath)) || null;
  } catch (error) {
    console.error('[recordingUtils] Failed to parse audio duration:', error);
    return null;
  }
}

export async function resolveRecordingAppendTarget(noteId: string): Promise<RecordingAppendTarget | null> {
  const found = await findAppendTarget(noteId);
  if (!found) return null;
  return found.convert ? { ...found.target, filePath: await found.convert() } : found.target;
}

/**
 * The target at once, although its file may first have to be converted: for an hour of sound that takes ten seconds, and
 * a recording doesn't wait for it.
 */
export async function findAppendTarget(noteId: string): Promise<{
  target: RecordingAppendTarget;
  componentId: string;
  convert: (() => Promise<string>) | null;
} | null> {
  const recording = await isolateRecording(noteId, { isToGoOn: true });
  if (!recording) return null;
  let { filePath } = recording;
  let isReady = await canBeContinued(filePath);
  let durationMs = await readRecordingDurationMs(filePath);
  if (!isReady && durationMs === null) {
    filePath = await makeContinuable(noteId, recording, null);
    isReady = true;
    durationMs = await readRecordingDurationMs(filePath);
  }
  // Lines of an unreadable recording keep their places too: what is said now goes on after them.
  durationMs ??= await transcriptEndMs(noteId);
  const durationSamples = Math.round((durationMs * SAMPLE_RATE) / 1000);
  const target = { filePath, durationMs, durationSamples };
  console.log('[recordingUtils] Found existing recording to append:', target);
  const convert = isReady ? null : () => makeContinuable(noteId, recording, durationSamples);
  return { target, componentId: recording.componentId, convert };
}

async function transcriptEndMs(noteId: string): Promise<number> {
  return resolveTranscriptOffset(await getExistingEntries(noteId)).offsetMs;
}

/** Players stop where the sound's format changes, so an imported file first gets the recorder's own. */
async function makeContinuable(
  noteId: string,
  { componentId, filePath }: { componentId: string; filePath: string },
  durationSamples: number | null,
): Promise<string> {
  const converted = newRecordingPath(noteId);
  try {
    await whileUnrecorded(converted, async () => {
      await convertToMp3(filePath, converted, durationSamples);
      if (!(await giveFile(componentId, converted))) throw new Error('The note keeps its old file');
    });
    return converted;
  } catch (error) {
    console.error('[recordingUtils] Could not turn the recording into MP3:', filePath, error);
    await rm(converted, { force: true });
    return filePath;
  }
}

/** The old file goes only when the new one is stored and nothing else shows the old one. */
async function giveFile(componentId: string, filePath: string): Promise<boolean> {
  const updated = await new NoteComponentsRepository().updateNoteComponentFile(componentId, filePath);
  return Boolean(updated?.file_inode);
}

/** Gives the note a new recording file as its recording. Null when there is nothing to give, or it failed. */
export async function ensureRecordingComponent(
  noteId: string,
  { isAppending, fileName, filePath }: RecorderStartResult,
): Promise<string | null> {
  if (isAppending) return null;
  try {
    const component = await new NoteComponentsRepository().createNoteComponentWithFile(
      { note_id: noteId, component_type: 'recording', title: fileName },
      filePath,
    );
    if (component) console.log('[recordingUtils] Recording component created for note:', noteId);
    else console.error('[recordingUtils] Failed to create recording component for note:', noteId);
    return component?.id ?? null;
  } catch (error) {
    console.error('[recordingUtils] Error creating recording component:', error);
    return null;
  }
}

/** Gives a recording to another note, without what the file held before `startMs`. */
export async function takeRecordingAlong(
  noteId: string,
  { filePath, fileName, isAppended }: RecordingFileResult,
  startMs: number,
): Promise<void> {
  if (!isAppended) {
    await ensureRecordingComponent(noteId, { filePath, fileName, isAppending: false });
    return;
  }
  const copy = newRecordingPath(noteId);
  await whileUnrecorded(copy, async () => {
    await convertToMp3(filePath, copy, null, startMs).catch(async (error) => {
      await rm(copy, { force: true });
      throw error;
    });
    await ensureRecordingComponent(noteId, { filePath: copy, fileName: basename(copy), isAppending: false });
  });
}
