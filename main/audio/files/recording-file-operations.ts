/*
 * Answers what windows ask about stored recordings: where the file is, whether it is there, how
 * big it is, a copy of it, and a cut out of its sound. Path, export and metadata first look for a
 * recording whose file is on disk, which may be another one of the same note, and then work with
 * the component that was found instead of the one asked for. The existence check looks only at the
 * component it is given. Expected failures come back as answers with an error, not as exceptions.
 */
import { existsSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import type {
  RecordingExportResult,
  RecordingFilePathResult,
  RecordingMetadataResult,
} from '#bridge/contract/recording.ts';
import { registerAccountIpcHandler } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getMimeTypeFromExtension } from '#main/notes/components/component-files.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { saveFileCopyAs } from '#main/notes/files/file-copies.ts';
import type { FileMetadata } from '#main/notes/files/file-metadata-repository.ts';
import { createRecordingPlaybackUrl } from '#main/notes/media/recording-playback.ts';
import type { OpenDocuments } from '#main/notes/open-documents.ts';
import type { DesktopWindow, Dialogs } from '#platform/desktop/desktop.ts';
import { CodedError, failureAnswer } from '#shared/coded-error.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { HOME_AUDIO_EXTENSIONS } from '#shared/recording/audio-import.ts';

interface Needs extends Pick<App, 'desktop' | 'windowOf'> {
  readonly openDocuments: Pick<OpenDocuments, 'moveTimestamps'>;
}

/** What windows may ask about the files of recordings; the recording itself is started and stopped elsewhere. */
export function setupRecordingHandlers({ desktop, windowOf, openDocuments }: Needs): void {
  registerAccountIpcHandler('recording:getFilePath', (_caller, componentId) => getFilePath(componentId));
  // The only one of these that needs the caller: the save dialog gets the window that asked.
  registerAccountIpcHandler('recording:exportFile', ({ sender }, componentId) =>
    exportFile(componentId, desktop.dialogs, windowOf(sender)),
  );
  registerAccountIpcHandler('recording:fileExists', (_caller, componentId) => fileExists(componentId));
  registerAccountIpcHandler('recording:getMetadata', (_caller, componentId) => getMetadata(componentId));
  registerAccountIpcHandler('recording:deleteAudioRange', async (_caller, noteId, startMs, endMs, line) => {
    // Loaded on the first cut, not when the handlers are registered.
    const { deleteRecordingAudioRange } = await import('./audio-range-cut.ts');
    const result = await deleteRecordingAudioRange(noteId, startMs, endMs, line);
    // The text follows only a cut that succeeded and left a recording. A start before zero counts
    // as zero: -500 to 2000 moves the timestamps for 0 to 2000. If moving them fails, the answer
    // still reports the cut as done.
    if (result.success && !result.recordingDeleted) {
      await openDocuments
        .moveTimestamps(noteId, { startMs: Math.max(0, startMs), endMs })
        // The sound is gone already.
        .catch((error) => console.error('[RecordingAudioCut] The timestamps of the text stay:', error));
    }
    return result;
  });
  console.log('[Recording IPC] Handlers registered');
}

/**
 * `component` and `fileMetadata` belong together, and `exists` is true only when `fileMetadata` is
 * there. The component can differ from the one asked for, so callers must use this id from here
 * on.
 */
interface PlayableRecording {
  component: NoteComponentRow;
  fileMetadata: FileMetadata | null;
  /** Whether its file is on disk. */
  exists: boolean;
}

/** The recording itself or, when its file isn't here, another one of its note whose file is. */
export async function resolvePlayableRecording(
  componentId: string,
): Promise<PlayableRecording | { error: string }> {
  const { noteComponents } = DatabaseService.getInstance();
  const component = await noteComponents.getNoteComponentById(componentId);
  if (!component) return { error: 'Component not found' };
  if (component.component_type !== 'recording') return { error: 'Component is not a recording' };

  // The recording asked for has precedence; the others are tried in the order the repository gives
  // them, and the first with a file wins.
  const own = await locate(component);
  if (own.exists) return own;
  for (const other of await noteComponents.getNoteComponentsByType(component.note_id, 'recording')) {
    const found = await locate(other);
    if (found.exists) return found;
  }
  // With no file anywhere the answer is about the recording asked for, with `exists` false, and
  // each caller decides which error that is.
  return own;
}

/**
 * Two things must hold for a file to exist: the component's inode has a metadata row, and the path
 * in that row is on disk now. Without an inode no row is looked up.
 */
async function locate(component: NoteComponentRow): Promise<PlayableRecording> {
  const inode = component.file_inode;
  const fileMetadata = inode ? await DatabaseService.getInstance().fileMetadata.getFileByInode(inode) : null;
  return { component, fileMetadata, exists: fileMetadata !== null && existsSync(fileMetadata.file_path) };
}

async function getFilePath(componentId: string): Promise<RecordingFilePathResult> {
  const recording = await resolvePlayableRecording(componentId);
  if ('error' in recording) return failureAnswer(recording.error);
  const { component, fileMetadata } = recording;
  // Reached without an inode only when no recording of the note has its file on disk. This failure
  // carries a code, so it can be told from the others without reading the text.
  if (!component.file_inode) {
    return failureAnswer(new CodedError('recording_not_here', 'No file associated with recording'));
  }
  if (!fileMetadata) return failureAnswer('File metadata not found');
  // The id is that of the component found, so the URL and the path are for the same recording.
  const fileUrl = await createRecordingPlaybackUrl(component.id);
  return { success: true, filePath: fileMetadata.file_path, fileUrl };
}

async function exportFile(
  componentId: string,
  dialogs: Pick<Dialogs, 'saveFile'>,
  window: DesktopWindow | null,
): Promise<RecordingExportResult> {
  const recording = await resolvePlayableRecording(componentId);
  if ('error' in recording) return failureAnswer(recording.error);
  const { component, fileMetadata, exists } = recording;
  // No stored metadata and a missing file are separate failures; both are ruled out before the
  // dialog opens.
  if (!fileMetadata) return failureAnswer('Recording not found');
  if (!exists) return failureAnswer('Recording file not found');
  const extension = recordingExportExtension(fileMetadata);
  if (!extension) return failureAnswer('Recording audio format is unknown');

  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(component.note_id);
  // The note is that of the recording found. A note that can't be read gives an empty title, and
  // `fallbackTitle` goes along for that case.
  const name = { title: note?.title ?? '', fallbackTitle: 'recording', extension };
  return saveFileCopyAs(dialogs, window, fileMetadata.file_path, name);
}

/**
 * With the dot in front, to compare directly with what `extname` returns.
 */
const AUDIO_EXTENSIONS = HOME_AUDIO_EXTENSIONS.map((extension) => `.${extension}`);

/** With its dot; undefined when neither the file's names nor its type tell. */
export function recordingExportExtension(
  file: Pick<FileMetadata, 'file_name' | 'file_path' | 'mime_type'>,
): string | undefined {
  // The file name is tried before the path, and an extension that isn't in the list is passed
  // over: `lecture.backup` stored at `/a/b.m4a` gives `.m4a`.
  const named = [file.file_name, file.file_path]
    .map((name) => extname(name).toLowerCase())
    .find((extension) => AUDIO_EXTENSIONS.includes(extension));
  // Parameters and capitals would spoil the comparison: `Audio/MPEG; rate=16000` becomes
  // `audio/mpeg`.
  const type = file.mime_type?.split(';', 1)[0]?.trim().toLowerCase();
  return named ?? AUDIO_EXTENSIONS.find((extension) => getMimeTypeFromExtension(extension) === type);
}

/**
 * Doesn't turn to other recordings of the note, so it can say false where the path or an export
 * would still succeed. An unknown id or another type of component is false too, not an error.
 */
async function fileExists(componentId: string): Promise<boolean> {
  const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(componentId);
  return component?.component_type === 'recording' && (await locate(component)).exists;
}

async function getMetadata(componentId: string): Promise<RecordingMetadataResult> {
  const recording = await resolvePlayableRecording(componentId);
  if ('error' in recording) return failureAnswer(recording.error);
  const { component, fileMetadata, exists } = recording;
  const stored = parseMetadata(component.metadata);
  // Stored values are enough even when the file is gone. Metadata with `sessions` is of another
  // shape and is passed over for the file's own size.
  if (stored && !('sessions' in stored)) {
    return { success: true, metadata: { duration: stored.duration || 0, fileSize: stored.fileSize || 0 } };
  }
  if (!fileMetadata || !exists) return failureAnswer('Could not retrieve metadata');
  // The length isn't read from the file here, so `duration` is 0 however long the sound is.
  return { success: true, metadata: { duration: 0, fileSize: statSync(fileMetadata.file_path).size } };
}

function parseMetadata(text: string | null): { duration?: number; fileSize?: number } | null {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    // Text that isn't JSON counts as no metadata, so the caller goes on to the file.
    return null;
  }
}
