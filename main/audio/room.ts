/*
 * Joins the audio features to the application as one room: opening it connects the sound system,
 * and its operations register the handlers for devices, recordings and screen films. It also names
 * what is to be done on cleaning up and which work an earlier run may have left. Other rooms'
 * abilities come in through `Needs`, so nothing here imports them except as types.
 */
import type { Room } from '#main/foundation/room.ts';
import type { OpenDocuments } from '#main/notes/open-documents.ts';
import type { AudioSystem } from '#platform/audio/audio.ts';
import { createAudioSystem } from '#platform/audio/linux/adapter.ts';
import { connectAudioSystem } from './capture/audio-system.ts';
import { setupSystemAudioHandlers } from './capture/device-operations.ts';
import { setupRecordingHandlers } from './files/recording-file-operations.ts';
import {
  closeMeetingVideos,
  finishLeftFilms,
  setupScreenRecordingHandlers,
} from './videos/screen-recording-operations.ts';

interface Needs {
  readonly openDocuments: Pick<OpenDocuments, 'moveTimestamps'>;
  /** What writes down what is said into a text field; undefined where nothing can. */
  readonly speechRecognition: () => AudioSystem['startSpeechRecognition'] | undefined;
}

export const audio = ({ openDocuments, speechRecognition }: Needs): Room => ({
  name: 'audio',
  open() {
    // `speechRecognition` is asked only now, not when the room is made.
    connectAudioSystem(createAudioSystem(speechRecognition()));
  },
  operations(core) {
    setupSystemAudioHandlers(core);
    setupRecordingHandlers({ ...core, openDocuments });
    setupScreenRecordingHandlers(core.desktop);
  },
  cleanUps: { transcription: closeMeetingVideos },
  finishLeftWork: [
    async () => {
      // Loaded only when the left work is really taken up.
      const { finishInterruptedRecordings } = await import('./files/interrupted-recordings.ts');
      await finishInterruptedRecordings();
    },
    // They are joined to the sound of their recordings.
    finishLeftFilms,
  ],
});
