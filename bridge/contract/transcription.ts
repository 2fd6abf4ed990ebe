import * as v from 'valibot';
import type { FailureAnswer } from '#shared/coded-error.ts';
import type { FolderKeywords } from '#shared/notes/keywords.ts';
import type { BackgroundTranscriptionJob } from '#shared/recording/background-job.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';
import type { CaptureWarning } from '#shared/recording/microphone.ts';
import type { RecordingSessionResult, RecordingStatus } from '#shared/recording/recording-status.ts';
import type { NoteDiarizationMode } from '#shared/recording/speaker-mode.ts';
import type { TranscriptGaps } from '#shared/recording/transcript-gap-notice.ts';
import { accountDomain, named, operation, screenDomain, unchecked } from './operation.ts';

const noteId = named('noteId', v.string());
const keywords = named('keywords', v.string());

const startConfig = v.object({
  noteId,
  /** "en" when absent. */
  lectureLanguage: v.optional(v.string()),
  /** Null: nothing is translated. */
  targetTranslationLanguage: v.nullish(v.string()),
  /** Whether what the computer plays is recorded too. */
  includeSystemAudio: v.optional(v.boolean()),
  /** The system's default microphone when absent. */
  selectedDeviceId: v.nullish(v.string()),
  /** Nobody has asked for it: its meeting has begun. */
  startsByItself: v.optional(v.boolean()),
});
export type RecordingStartConfig = v.InferInput<typeof startConfig>;

/** The recorder itself failed to answer, so there is no status. */
export type RecordingOperationFailure = FailureAnswer & { status?: undefined };
export type RecordingAnswer = RecordingSessionResult | RecordingOperationFailure;

export interface GpuAttempt {
  deviceIndex: number;
  deviceName: string;
  deviceType: string;
  success: boolean;
  error?: string | null;
}

/** What came of trying to recognise speech on one graphics card after the other. */
export interface GpuInitResult {
  success: boolean;
  attempts: GpuAttempt[];
}

/** Work on a saved transcript that goes on in the background was begun, or why it wasn't. */
export type TranscriptionJobAnswer =
  { success: true; noteId: string; jobId: string } | { success: false; error?: string; errorCode?: string };

/** An import was begun, or why it wasn't. `noteId`: where it goes into a note that is there already. */
export type AudioImportAnswer =
  { success: true; jobId: string; noteId?: string } | { success: false; error?: string; errorCode?: string };

/** A path on this computer and the name that the note gets. */
const singleFile = {
  filePath: v.string(),
  fileName: v.string(),
  language: v.string(),
  diarizationEnabled: v.optional(v.boolean()),
};

export interface TranscribeAudioFilesRequest {
  files: { filePath: string; fileName: string }[];
  /** A note for each file, one for all of them, or one that is there already. */
  target: { kind: 'new-note'; mode: 'separate' | 'merge' } | { kind: 'existing-note'; noteId: string };
  language: string;
  diarizationEnabled?: boolean;
}

export type TranscriptTranslationAnswer =
  | { success: true /** Lines that needed it. */; total: number; translated: number }
  | { success: false; error?: string; errorCode?: string };

/** The one job of the program; an account is told only of its own. */
export const backgroundTranscription = screenDomain<BackgroundTranscriptionEvents>().operations({
  /** Null when there is none, or another account's. */
  getActive: operation([]).answers<BackgroundTranscriptionJob | null>(),
  /** Done once nothing of the job runs any more. */
  cancel: operation([named('jobId', v.string())]).answers<{ success: true }>(),
});

export interface BackgroundTranscriptionEvents {
  /** Also of other accounts' jobs; null once the job was cleared away. */
  changed: BackgroundTranscriptionJob | null;
}

/** The one live recording. */
export const transcription = screenDomain<TranscriptionEvents>().operations({
  startRecording: operation([startConfig]).answers<RecordingAnswer>(),
  stopRecording: operation([]).answers<RecordingAnswer>({ lastSave: true }),
  /** Ends a recording that doesn't stop by itself; its sound is kept. */
  forceStop: operation([]).answers<RecordingAnswer>({ lastSave: true }),
  getRecordingStatus: operation([]).answers<RecordingStatus>(),
  /** Goes on with this microphone after the recording has lost its own; false when that didn't work. */
  useMicrophone: operation([named('deviceId', v.string())]).answers<boolean>(),
  getGpuDevices: operation([]).answers<GpuDevice[]>(),
  getNoteDiarizationMode: operation([noteId]).answers<{ mode: NoteDiarizationMode }>(),
  /** Writes audio and video files down in the background. The import itself says what is wrong with a request. */
  transcribeAudioFiles: operation([unchecked<TranscribeAudioFilesRequest>()]).answers<AudioImportAnswer>(),
  transcribeAudioFile: operation([v.object(singleFile)]).answers<AudioImportAnswer>(),
  transcribeAudioFileToNote: operation([v.object({ ...singleFile, noteId })]).answers<AudioImportAnswer>(),
  /** Writes the whole recording down again, in this language. */
  retranscribeNote: operation([noteId, named('language', v.string())]).answers<TranscriptionJobAnswer>(),
  /** Tells in a saved transcript who said what. */
  diarizeNoteTranscript: operation([noteId]).answers<TranscriptionJobAnswer>(),
  /** `countOnly`: tells how many lines have no translation into that language yet. */
  translateNoteTranscript: operation([
    noteId,
    named('language', v.string()),
    v.optional(v.object({ countOnly: v.optional(v.boolean()) })),
  ]).answers<TranscriptTranslationAnswer>(),
});

export interface AudioLevelEvent {
  /** The loudest root mean square of the last 64 ms, 0 to 1. */
  level: number;
  isSpeech: boolean;
}

export interface TranscriptionEvents {
  /** After every change of the recording. */
  recordingStatusChanged: RecordingStatus;
  /** Some sixteen times a second while a recording runs. */
  audioLevel: AudioLevelEvent;
  /** The note's transcript has grown. */
  segmentSaved: { noteId: string; sectionId: string };
  recordingWarning: CaptureWarning;
  /** Only on Windows, where the user chooses the graphics card. */
  gpuInitResult: GpuInitResult;
}

/** Starting and stopping with what the settings say. */
export const diarization = screenDomain<DiarizationEvents>().operations({
  start: operation([noteId]).answers<RecordingSessionResult>(),
  stop: operation([]).answers<RecordingSessionResult>({ lastSave: true }),
});

export interface DiarizationEvents {
  /**
   * A message, or a code such as "RECORDING_PERSISTENCE_FAILED" and "PIPELINE_RESTART_REQUIRED". Null: the sound that
   * couldn't be saved is in the file after all.
   */
  diarizationError: string | null;
}

export const transcriptGaps = accountDomain<TranscriptGapsEvents>().operations({
  getState: operation([noteId]).answers<TranscriptGaps>(),
  /** Has all that the note's recording has missed written down, in the background. */
  fill: operation([noteId]).answers<void>(),
});

export interface TranscriptGapsEvents {
  /** Of the note's recording, what isn't written down has changed. */
  changed: { noteId: string; ending?: GapFillEnding };
}

/** A gap is written down now, or given up: its recording is no longer there. */
export type GapFillEnding = 'filled' | 'dropped';

export type PreviousKeywords = { status: 'missing' | 'cancelled' } | { status: 'restored'; context: string };

/** Words that are said in a note, separated by commas: speech recognition then writes them right. */
export const context = accountDomain().operations({
  getContext: operation([noteId]).answers<string>(),
  /** False when they could not be saved. */
  saveContext: operation([noteId, keywords]).answers<boolean>({ lastSave: true }),
  /** Those of all other notes, to take over. */
  getAllContexts: operation([v.nullish(noteId)]).answers<
    { noteId: string; title: string; context: string }[]
  >(),
  /** Of the folders that the note lies in, the top one first. */
  getInheritedKeywords: operation([noteId]).answers<FolderKeywords[]>(),
  /** Of the folders above this one. */
  getFolderInheritedKeywords: operation([named('folderId', v.string())]).answers<FolderKeywords[]>(),
  /** All that the note's slides say. */
  extractPdfText: operation([noteId]).answers<{ success: true; text: string } | FailureAnswer>(),
  /** Lets a language model pick the keywords of a text. */
  extractContext: operation([named('text', v.string())]).answers<string>(),
  /** Asks the user first, then adds keywords that the note had in an earlier version. */
  restorePrevious: operation([noteId]).answers<PreviousKeywords>({ windowOnly: true }),
});
