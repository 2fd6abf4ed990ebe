/**
 * What Orvo needs of speech recognition: one pipeline that finds speech in a stream of sound, writes it down and
 * tells speakers apart. Everything runs in a process of its own, so that no fault of a native library ends the core.
 */

import type { AudioChunk } from '#shared/audio-chunk.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { Stop } from '#shared/emitter.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';

/** What a pipeline runs on. Where the type ends in "-api", a cloud service writes down what the device hears. */
export interface PipelineBackend {
  type:
    | 'coreml-api'
    | 'coreml'
    | 'metal'
    | 'openvino-hybrid-api'
    | 'openvino-hybrid'
    | 'vulkan-api'
    | 'vulkan';
  /** Left out: the device's processor. */
  gpuDevice?: number;
  segPath?: string;
  embPath?: string;
  whisperEncoderPath?: string;
  apiEndpoint?: string;
  apiAuthToken?: string;
  apiHeaders?: Record<string, string>;
  apiFileFieldName?: string;
}

export interface NativePipelineConfig {
  /** Finds changes of speaker inside a stretch of speech. */
  segModelPath: string;
  /** Makes voice prints; absent where nobody is told apart. */
  embModelPath?: string;
  pldaPath?: string;
  /** The decoder; encoder and words lie beside it. Absent where nothing is written down on the device. */
  whisperModelPath?: string;
  /** Serves instead where the processor can't follow the model above live. */
  quickWhisperModelPath?: string;
  vadModelPath: string;
  /** SHA-256 by path: a damaged model ends the process or writes nonsense. Files without one are taken as they are. */
  digests?: Record<string, string>;
  /** Absent or "": found by the model, stretch by stretch. */
  language?: string;
  noPrints: boolean;
  agcEnabled: boolean;
  /** Gives the recogniser only what is speech. */
  silenceDisposalEnabled: boolean;
  /** Words that are likely to be said, separated by commas or lines. */
  prompt?: string;
  diarizationOnly?: boolean;
  transcriptionOnly?: boolean;
  /** Somebody waits for each text: more of the processor for less time. */
  isUrgent?: boolean;
  backend: PipelineBackend;
}

/** A stretch of speech; times in seconds from the start of the session's sound. */
export interface AlignedSegment {
  start: number;
  duration: number;
  text: string;
  /** "SPEAKER_00"; absent where nobody is told apart. */
  speaker?: string;
}

export interface SessionSpeakerProfile {
  /** As in the segments. */
  speaker: string;
  embedding: number[];
  /** Seconds of speech. */
  duration: number;
  /** How alike the speaker's voice prints were, at most 1. */
  cohesion: number;
}

/** Counts of bad output; all 0 when the recogniser is well. */
export interface WhisperHealth {
  encoderFailed: number;
  encoderBadOutput: number;
  decoderNanSteps: number;
}

export interface PipelineFinalizeResult {
  /** The whole session. */
  segments: AlignedSegment[];
  speakerProfiles?: SessionSpeakerProfile[];
  /** Prints of different models can't be compared. */
  speakerEmbeddingModel?: string;
  whisperHealth?: WhisperHealth;
  /** Stretches that could not be heard, in seconds; absent where there are none. */
  gaps?: { start: number; duration: number }[];
}

export interface SessionEvents {
  /** Without speakers only the new segments, with them the whole list so far, corrected. */
  segments: AlignedSegment[];
  /** Speech that was kept. */
  audio: AudioChunk;
}

export interface NetworkStatus {
  /** How long the session has been waiting for the network; 0 while it answers. */
  networkWaitMs: number;
  /** Seconds of sound that are held until it is back. */
  backlogSeconds: number;
}

/** After `cancel`, pending and later work fails with this message. */
export const operationCancelled = () => new CodedError('operation_cancelled', 'Operation cancelled');

export interface SpeechSessionOptions {
  /** What somebody says in one go is written down as one, which is understood better, but comes later. */
  joinsTurns?: boolean;
}

export interface SpeechSession {
  readonly isClosed: boolean;
  /** Settles once the sound is taken in; a recogniser that falls behind lets the caller wait. */
  push(samples: AudioChunk): Promise<void>;
  /** Writes down what is left, and sorts the speakers for the last time. */
  finalize(): Promise<PipelineFinalizeResult>;
  cancel(): void;
  close(): Promise<void>;
  on<E extends keyof SessionEvents>(event: E, listener: (payload: SessionEvents[E]) => void): Stop;
  /** While on, a cloud request that fails on the network is sent again until it passes. */
  setWaitForNetwork(wait: boolean): void;
  getNetworkStatus(): NetworkStatus;
}

export interface SpeechPipeline {
  readonly isClosed: boolean;
  /** File name of the recogniser that was loaded; null where the device writes nothing down. */
  readonly whisperModel: string | null;
  /** One at a time. */
  createSession(options?: SpeechSessionOptions): SpeechSession;
  /** For what is said from now on; "" lets the model find the language. */
  setLanguage(language: string): void;
  setApiAuthToken(token: string): void;
  cancel(): void;
  close(): void;
}

/** Tells speech from other sound while it is heard, for level meters. */
export interface VadContext {
  /** The probability that this is speech, 0 to 1; it lags behind by a fraction of a second. */
  process(samples: AudioChunk): number;
  free(): void;
}

export interface VulkanDiagnostics {
  /** Devices that the driver could not fully describe. */
  incompleteCount: number;
  deviceCount: number;
  layers: string[];
}

/** Answers what to load when a model file is damaged; null where nothing else can serve. */
export type ReplaceDamaged = (
  config: NativePipelineConfig,
  file: string,
) => Promise<NativePipelineConfig | null>;

export interface SpeechPipelineModule {
  readonly Pipeline: {
    /**
     * Rejects as soon as `signal` is aborted, however far the load has come. `replace` is asked whenever the models are
     * loaded, also later on, when the process that held them has ended.
     */
    load(
      config: NativePipelineConfig,
      signal?: AbortSignal,
      replace?: ReplaceDamaged,
    ): Promise<SpeechPipeline>;
  };
  createVadContext(options: { model: string; n_threads: 1; no_prints: true }): VadContext;
  /** Empty: the models run on the processor. */
  getGpuDevices(): GpuDevice[];
  getVulkanDiagnostics(): VulkanDiagnostics;
}
