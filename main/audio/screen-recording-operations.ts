/*
 * Connects the windows' screen recording requests to one shared service and gives that service its
 * surroundings: the desktop's filming, the video store, the transcoder and the audio recorder's
 * timeline. `startScreenRecording` has to run before anything asks for the service. Films are
 * joined to their note's sound where it reaches far enough, and windows hear of it when a note's
 * videos are deleted or a left film is finished.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getStoragePath } from '#main/database/paths.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import type { ScreenCaptureSource } from '#shared/recording/meeting-video.ts';
import { getAudioRecordingService } from './live-encoder.ts';
import { deleteVideo, listVideos, persistVideo } from './meeting-videos.ts';
import { findCanonicalRecordingFile, readRecordingDurationMs } from './recording-file.ts';
import { ScreenRecordingService } from './screen-recording.ts';
import { type TranscodeRequest, transcodeVideoFile } from './video-transcode.ts';

let service: ScreenRecordingService | null = null;

export function getScreenRecordingService(): ScreenRecordingService {
  // Callers get an error rather than a service without its handlers.
  if (!service) throw new Error('Orvo has not started yet');
  return service;
}

/** Makes the one service and registers what windows may ask of it. */
export function startScreenRecording({ filming }: Pick<Desktop, 'filming'>): ScreenRecordingService {
  const recorder = getAudioRecordingService();
  const videos = new ScreenRecordingService({
    getVideosDirectory: () => getStoragePath('videos'),
    film: (sourceId, onPiece) => filming.film(sourceId, onPiece),
    transcode: async (noteId, request, signal) =>
      transcodeVideoFile(request, await findSound(noteId, request), signal),
    persistVideo,
    listVideos,
    deleteVideo,
    // The film's place is reckoned against the sound recorder's own timeline, so both must come
    // from the same recorder.
    getAudioTimelineAnchorMs: (noteId) => recorder.getTimelineAnchorMs(noteId),
    isRecording: () => recorder.isActive(),
  });
  service = videos;

  createDomainHandlers('screenRecording', {
    listSources: () => listCaptureSources(filming),
    prepare: (_caller, request) => videos.prepare(request),
    finish: (_caller, sessionId) => videos.finish(sessionId),
    abort: (_caller, sessionId) => videos.abort(sessionId),
    listVideos: (_caller, noteId) => videos.listVideos(noteId),
    async deleteVideo(_caller, noteId, componentId) {
      // Windows are told only once something was really deleted; a false answer changes nothing
      // for them.
      const isDeleted = await videos.deleteVideo(noteId, componentId);
      if (isDeleted) announceVideos(noteId);
      return isDeleted;
    },
  });
  return videos;
}

/** Null when the recording ended before the film began: joined to it, the film would be cut to nothing. */
async function findSound(noteId: string, { audioOffsetMs }: TranscodeRequest): Promise<string | null> {
  // With an offset of 5000 ms, a recording of 4000 ms gives null, and so does one of exactly 5000
  // ms; 5001 ms is enough. A missing file or an unknown or zero duration gives null as well.
  const filePath = await findCanonicalRecordingFile(noteId);
  const durationMs = filePath && (await readRecordingDurationMs(filePath));
  return durationMs && durationMs > audioOffsetMs ? filePath : null;
}

/** From a run that crashed, or whose disk was full. */
export async function finishLeftFilms(): Promise<void> {
  // The service finishes its work first and answers with note ids; only then is each note
  // announced.
  for (const noteId of await getScreenRecordingService().finishLeftFilms()) announceVideos(noteId);
}

function announceVideos(noteId: string): void {
  // Left work may run outside any account's operation; the event then carries null for the
  // account.
  const accountId = getAccountOperationContext()?.accountId ?? null;
  safeBroadcast('screenRecording:videosChanged', { accountId, noteId });
}

async function listCaptureSources(filming: Desktop['filming']): Promise<ScreenCaptureSource[]> {
  const sources = await filming.sources();
  // The picture's bytes travel inside the answer as a data URL, so that a window can show them
  // without another request.
  return sources.map(({ id, name, kind, picture }) => ({
    id,
    name,
    kind,
    thumbnailDataUrl: `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`,
  }));
}
