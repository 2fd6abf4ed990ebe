import { spawn } from 'node:child_process';
import { endOfFFmpeg, getFFmpegPath } from '#main/audio/encoding/ffmpeg.ts';
import { resolvePlayableRecording } from '#main/audio/files/recording-file-operations.ts';
import { askThread } from '#main/foundation/process/ask-thread.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { createRecordingPlaybackUrl } from '#main/notes/media/recording-playback.ts';
import { MAX_MEDIA_BYTES } from './constants.ts';
import { findLocalPdf } from './note-sources.ts';

/** The recordings and PDFs of this device, as far as quizzes point to them. */

/** Null where none can be played here: the service may have a clip. */
export async function getLocalRecordingUrl(noteId: string): Promise<string | null> {
  const { noteComponents } = DatabaseService.getInstance();
  const [first] = await noteComponents.getNoteComponentsByType(noteId, 'recording');
  const recording = first && (await resolvePlayableRecording(first.id));
  if (!recording || 'error' in recording || !recording.exists) return null;
  try {
    return await createRecordingPlaybackUrl(recording.component.id);
  } catch (error) {
    console.warn('[Study] The recording of a note may not be played:', error);
    return null;
  }
}

/** Null where the PDF isn't here, or has no such page. */
export async function getLocalPdfPage(
  noteId: string,
  page: number,
  documentId: string | null,
): Promise<Uint8Array | null> {
  const file = await findLocalPdf(noteId, documentId);
  const [cut] = file ? await cutPdfPages(file, [page]) : [];
  return cut ?? null;
}

/** Each page as a PDF of its own. */
export function cutPdfPages(
  file: string,
  pages: readonly number[],
): Promise<(Uint8Array<ArrayBuffer> | null)[]> {
  return askThread(new URL('../../workers/pdf-pages.ts', import.meta.url), { file, pages });
}

/** Null when nothing comes out, or more than the study service takes. */
export async function encodeClip(
  recording: string,
  { startMs, endMs }: { startMs: number; endMs: number },
  signal: AbortSignal,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const range = ['-ss', String(startMs / 1000), '-t', String((endMs - startMs) / 1000), '-i', recording];
  const format = ['-vn', '-ac', '1', '-c:a', 'aac', '-b:a', '96k', '-f', 'adts', 'pipe:1'];
  const program = spawn(getFFmpegPath(), ['-hide_banner', '-loglevel', 'error', ...range, ...format], {
    stdio: ['ignore', 'pipe', 'pipe'],
    signal,
    killSignal: 'SIGKILL',
  });
  const pieces: Buffer[] = [];
  let size = 0;
  program.stdout.on('data', (piece: Buffer) => {
    size += piece.length;
    if (size > MAX_MEDIA_BYTES) program.kill('SIGKILL');
    else pieces.push(piece);
  });
  const { code, said } = await endOfFFmpeg(program);
  if (size > MAX_MEDIA_BYTES) return null;
  if (code !== 0) throw new Error(`ffmpeg exited ${code}: ${said}`);
  return size > 0 ? new Uint8Array(Buffer.concat(pieces)) : null;
}
