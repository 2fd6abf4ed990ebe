import { api } from '#bridge/client/window.ts';
import { ScreenRecordingController } from './screen-recording-controller.ts';

/** Told within the window once a note has a new meeting video; the detail carries the note's id. */
const SCREEN_RECORDINGS_CHANGED_EVENT = 'orvo:screen-recordings-changed';

/** Answers what stops it. */
export function onMeetingVideoSaved(listener: (noteId: string) => void): () => void {
  const hear = (event: Event) => listener((event as CustomEvent<{ noteId: string }>).detail.noteId);
  window.addEventListener(SCREEN_RECORDINGS_CHANGED_EVENT, hear);
  return () => window.removeEventListener(SCREEN_RECORDINGS_CHANGED_EVENT, hear);
}

let controller: ScreenRecordingController | undefined;

/** The one of this window. */
export function getScreenRecordingController(): ScreenRecordingController {
  controller ??= new ScreenRecordingController(api.screenRecording, (noteId) =>
    window.dispatchEvent(new CustomEvent(SCREEN_RECORDINGS_CHANGED_EVENT, { detail: { noteId } })),
  );
  return controller;
}
