/** What the core and the helper process for speech say to each other. */
import type { FailureDetails } from '#shared/coded-error.ts';
import type {
  AlignedSegment,
  NativePipelineConfig,
  SessionSpeakerProfile,
  SpeechSessionOptions,
} from './speech.ts';

/** A stretch of speech that is settled: its sound is no longer needed. */
export interface SettledPiece extends Omit<AlignedSegment, 'speaker'> {
  /** Absent where the stretch is too short for one, or nobody is told apart. */
  print?: Float32Array;
}

export interface SessionStart extends SpeechSessionOptions {
  /** The sound that follows begins at this sample of the session. */
  position: number;
  /** What a helper that died had settled before. */
  pieces: SettledPiece[];
  /** Of each piece, as they were told last. */
  speakers?: number[];
}

export interface FinalSpeakers {
  /** Index of the speaker, stretch by stretch. */
  speakers: number[];
  profiles: SessionSpeakerProfile[];
  model: string;
}

/** Begins the failure of a load; the path of the file follows. */
export const DAMAGED_MODEL = 'The speech model is damaged: ';

/** Each is answered once. */
export interface HelperRequests {
  /** Too slow: the model is loaded, but can't follow somebody who speaks. */
  load: { argument: NativePipelineConfig; result: { isTooSlow: boolean } };
  startSession: { argument: SessionStart; result: undefined };
  /** Answers the place before which all sound is done with. */
  push: { argument: Float32Array; result: number };
  finalize: { argument: undefined; result: FinalSpeakers | undefined };
  endSession: { argument: undefined; result: undefined };
  openVoice: { argument: string; result: undefined };
  /** Only to hear whether the process lives. */
  ping: { argument: undefined; result: undefined };
}

export type RequestName = keyof HelperRequests;

export type ToHelper =
  | { [N in RequestName]: { request: N; id: number; argument: HelperRequests[N]['argument'] } }[RequestName]
  | { tell: 'language'; value: string }
  | { tell: 'token'; value: string }
  | { tell: 'waitForNetwork'; value: boolean }
  | { tell: 'cancel' }
  | { tell: 'voice'; value: Float32Array };

export type FromHelper =
  | { answer: number; result: unknown }
  | ({ answer: number } & FailureDetails)
  /** Work on this stretch begins; should the helper die, it is the first to be suspected. */
  | { event: 'working'; from: number; to: number }
  | {
      event: 'settled';
      piece: SettledPiece;
      /** Of all stretches so far, where speakers are told apart. */
      speakers?: number[];
    }
  | { event: 'network'; waitingSince: number | null }
  | { event: 'voice'; isSpeech: boolean };
