import * as v from 'valibot';
import type { MeetingVideo, ScreenCaptureSource } from '#shared/recording/meeting-video.ts';
import { named, operation, screenDomain } from './operation.ts';

const sessionId = named('sessionId', v.string());
const noteId = named('noteId', v.string());

const prepareRequest = v.object({
  noteId,
  sourceId: v.string(),
  sourceName: v.string(),
  /** Where the video begins on the note's audio timeline, for when the recording itself can't tell. */
  audioOffsetMs: v.number(),
});
export type ScreenRecordingPrepareRequest = v.InferInput<typeof prepareRequest>;

export const screenRecording = screenDomain<ScreenRecordingEvents>().operations({
  /** With a picture of each: whatever is on the screen. */
  listSources: operation([]).answers<ScreenCaptureSource[]>({ insideOnly: true }),
  /** Films from now on, until `finish` or `abort`. */
  prepare: operation([prepareRequest]).answers<{ sessionId: string }>({ insideOnly: true }),
  /** Once the recording has stopped: joins the film to its sound and gives it to the note. */
  finish: operation([sessionId]).answers<{ componentId: string; fileName: string }>({
    lastSave: true,
    insideOnly: true,
  }),
  abort: operation([sessionId]).answers<void>({ insideOnly: true }),
  listVideos: operation([noteId]).answers<MeetingVideo[]>(),
  deleteVideo: operation([noteId, named('componentId', v.string())]).answers<boolean>(),
});

export interface ScreenRecordingEvents {
  videosChanged: { accountId: string | null; noteId: string };
}
