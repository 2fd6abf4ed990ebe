/*
 * Builds the one `ScreenRecordingService` and connects it to the videos folder, the platform's
 * filming, the transcoder and the audio recorder. The note's sound is looked up for each
 * transcoding, not when filming starts, so a film finished at a later start gets the recording as
 * it is then.
 */
import { getStoragePath } from '#main/database/paths.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { getAudioRecordingService } from '../encoding/live-encoder.ts';
import { findCanonicalRecordingFile, readRecordingDurationMs } from '../files/recording-file.ts';
import { deleteVideo, listVideos, persistVideo } from './meeting-videos.ts';
import { ScreenRecordingService } from './screen-recording.ts';
import { type TranscodeRequest, transcodeVideoFile } from './video-transcode.ts';

let service: ScreenRecordingService | null = null;

/** The core has one. */
export function getScreenRecordingService(filming: Desktop['filming']): ScreenRecordingService {
  const recorder = getAudioRecordingService();
  // Only the first call's `filming` is used; later calls get the service that exists.
  service ??= new ScreenRecordingService({
    getVideosDirectory: () => getStoragePath('videos'),
    film: (sourceId, onPiece) => filming.film(sourceId, onPiece),
    transcode: async (noteId, request, signal) =>
      transcodeVideoFile(request, await findSound(noteId, request), signal),
    persistVideo,
    listVideos,
    deleteVideo,
    getAudioTimelineAnchorMs: (noteId, momentMs) => recorder.getTimelineAnchorMs(noteId, momentMs),
    isRecording: () => recorder.isActive(),
  });
  return service;
}

/** Null when the recording ended before the film began: joined to it, the film would be cut to nothing. */
async function findSound(noteId: string, { audioOffsetMs }: TranscodeRequest): Promise<string | null> {
  const filePath = await findCanonicalRecordingFile(noteId);
  const durationMs = filePath && (await readRecordingDurationMs(filePath));
  // With an offset of 5300 ms, a recording of 5000 ms gives null and the video has no sound. Equal
  // lengths and an unknown or zero duration give null as well.
  return durationMs && durationMs > audioOffsetMs ? filePath : null;
}
