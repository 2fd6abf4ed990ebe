/*
 * Stores a note's videos as components of type 'video', with source name, capture time and
 * timeline offset as JSON in the component's metadata. Listing and the two functions that shift
 * offsets read this JSON back through `readVideoMetadata`, so they share its fallbacks. Both
 * shifts read, compute and write one component after the other, and leave alone those whose place
 * doesn't change.
 */
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { disposeFile } from '#main/notes/files/file-disposal.ts';
import { createEditorMediaUrl } from '#main/notes/media/editor-media-path.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import type { MeetingVideo } from '#shared/recording/meeting-video.ts';
import { timeAfterRemovedAudio } from '#shared/transcript/removed-audio.ts';

/** The videos that a note has. They stay on this device. */

type VideoMetadata = Pick<MeetingVideo, 'sourceName' | 'capturedAt' | 'timelineOffsetMs'>;

export interface NewVideo {
  readonly noteId: string;
  readonly filePath: string;
  readonly sourceName: string;
  /** ISO time. */
  readonly capturedAt: string;
  readonly timelineOffsetMs: number;
}

/** The new component's id. */
export async function persistVideo(video: NewVideo): Promise<string> {
  const { noteId, filePath, sourceName, capturedAt, timelineOffsetMs } = video;
  const metadata = JSON.stringify({ sourceName, capturedAt, timelineOffsetMs });
  // Only the title is trimmed: ' Meeting ' is titled 'Meeting' but keeps its spaces in the
  // metadata. A name of nothing but spaces gives way to the file's name.
  const title = sourceName.trim() || basename(filePath);
  const component = await new NoteComponentsRepository().createNoteComponentWithFile(
    { note_id: noteId, component_type: 'video', title, metadata },
    filePath,
  );
  if (!component?.id) throw new Error('Failed to create meeting video component');
  return component.id;
}

export async function listVideos(noteId: string): Promise<MeetingVideo[]> {
  const components = await new NoteComponentsRepository().getNoteComponentsByNoteId(noteId);
  return components.flatMap(({ id, component_type, title, metadata, file }) => {
    if (component_type !== 'video' || !file || !existsSync(file.file_path)) return [];
    return [
      {
        componentId: id,
        title,
        playbackUrl: createEditorMediaUrl(file.file_path),
        fileSizeBytes: file.file_size ?? 0,
        ...readVideoMetadata(metadata),
      },
    ];
  });
}

/**
 * Each field is judged by itself, so one bad value doesn't cost the others. An offset of -5
 * becomes 0, and so does the text "5", because `Number.isFinite` converts nothing. Text that can't
 * be parsed gives all three fallbacks.
 */
export function readVideoMetadata(text: string | null | undefined): VideoMetadata {
  const { sourceName, capturedAt, timelineOffsetMs } = parsePlainObject(text) ?? {};
  return {
    sourceName: typeof sourceName === 'string' ? sourceName : '',
    capturedAt: typeof capturedAt === 'string' ? capturedAt : null,
    timelineOffsetMs: Number.isFinite(timelineOffsetMs) ? Math.max(0, timelineOffsetMs as number) : 0,
  };
}

/** The note's recording lost this stretch: what was filmed after it has moved up. */
export async function moveVideosForRemovedAudio(
  noteId: string,
  { startMs, endMs }: { readonly startMs: number; readonly endMs: number },
): Promise<void> {
  const components = new NoteComponentsRepository();
  for (const { id, metadata } of await components.getNoteComponentsByType(noteId, 'video')) {
    const video = readVideoMetadata(metadata);
    const timelineOffsetMs = timeAfterRemovedAudio(video.timelineOffsetMs, startMs, endMs);
    if (timelineOffsetMs === video.timelineOffsetMs) continue;
    // The metadata is replaced as a whole, so the other fields are spread in again; only the three
    // that `readVideoMetadata` returns survive the rewrite.
    await components.updateNoteComponent(id, { metadata: JSON.stringify({ ...video, timelineOffsetMs }) });
  }
}

/** The sound of these times, in epoch milliseconds, now stands later in the note's recording. */
export async function moveVideosOfSessions(
  noteId: string,
  times: readonly (readonly [from: number, to: number])[],
  movedMs: number,
): Promise<void> {
  const components = new NoteComponentsRepository();
  for (const { id, metadata } of await components.getNoteComponentsByType(noteId, 'video')) {
    const video = readVideoMetadata(metadata);
    // A missing or unreadable time becomes NaN, which fails both comparisons below, so such a
    // video stays where it is.
    const capturedAt = Date.parse(video.capturedAt ?? '');
    // The end of a span doesn't belong to it: of two adjoining spans, a video captured on the
    // border falls in the later. However many spans match, a video moves once.
    if (!times.some(([from, to]) => from <= capturedAt && capturedAt < to)) continue;
    const timelineOffsetMs = video.timelineOffsetMs + movedMs;
    await components.updateNoteComponent(id, { metadata: JSON.stringify({ ...video, timelineOffsetMs }) });
  }
}

/** Moves the file to the system's trash; the list leaves out what has no file. */
export async function deleteVideo(noteId: string, componentId: string): Promise<boolean> {
  const components = new NoteComponentsRepository();
  const component = await components.getNoteComponentById(componentId);
  const inode = component?.file_inode;
  // A component that doesn't exist fails the first comparison, as its note is undefined, so one
  // check covers unknown ids, videos of other notes and components of other types.
  if (component?.note_id !== noteId || component.component_type !== 'video' || !inode) return false;
  // A file that something else refers to as well must stay, or the other reference would lose it
  // too.
  if ((await components.getFileReferenceCount(inode)) !== 1) return false;
  const file = await components.fileMetadata.getFileByInode(inode);
  if (!file?.file_path) return false;
  try {
    await disposeFile(file.file_path, 'trash');
    return true;
  } catch (error) {
    console.error('[ScreenRecording] Failed to move video to trash:', error);
    return false;
  }
}
