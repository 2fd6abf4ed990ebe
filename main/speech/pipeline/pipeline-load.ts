import type { NativePipelineConfig } from '#platform/speech/speech.ts';
import { DEFAULT_TRANSCRIPTION_LANGUAGE } from '#shared/recording/transcription-settings.ts';
import type {
  CloudTranscriptionProvider,
  TranscriptionBackend,
  WhisperServerType,
} from '../transcription-mode.ts';

export type GpuChoice = 'auto' | number;

export interface PipelineLoadConfig {
  /** Any text of the caller's own; only the owner drives the pipeline. */
  ownerId: string;
  /** A language code, or "auto". */
  language?: string;
  /** Nobody is told apart. */
  transcriptionOnly?: boolean;
  /** Nothing is written down. */
  diarizationOnly?: boolean;
  gpuDevice?: GpuChoice;
  /** Somebody waits for each text, so the processor may work harder for it. */
  isUrgent?: boolean;
  /** Keywords, separated by commas or lines. */
  prompt?: string;
  highAccuracy?: boolean;
  /** Left out: as the settings say. */
  transcriptionBackend?: TranscriptionBackend;
  /** Nobody speaks into it: whoever is being heard now comes first. */
  canWait?: boolean;
}

/** What a load is compared by. */
export interface PipelineLoadRequest {
  prompt: string | undefined;
  language: string | undefined;
  transcriptionOnly: boolean;
  diarizationOnly: boolean;
  isUrgent: boolean;
  serverType: WhisperServerType;
  useTranscriptionApi: boolean;
  cloudProvider: CloudTranscriptionProvider;
  gpuDevice: GpuChoice | undefined;
  ownerId: string;
}

export type BasePipelineConfig = Omit<NativePipelineConfig, 'backend'>;

/** Whether a pipeline that was loaded for one request can serve the other; language and token are changed in place. */
export function canServe(loaded: PipelineLoadRequest, request: PipelineLoadRequest): boolean {
  const compared = [
    'serverType',
    'transcriptionOnly',
    'diarizationOnly',
    'isUrgent',
    'useTranscriptionApi',
    'gpuDevice',
    'prompt',
  ] as const;
  if (compared.some((key) => loaded[key] !== request[key])) return false;
  return !request.useTranscriptionApi || loaded.cloudProvider === request.cloudProvider;
}

export function sameLoadRequest(one: PipelineLoadRequest | null, other: PipelineLoadRequest): boolean {
  if (!one) return false;
  return (Object.keys(other) as (keyof PipelineLoadRequest)[]).every((key) => one[key] === other[key]);
}

/**
 * What the recogniser is told: "" lets it find the language itself. A cloud service does so when it is told nothing.
 */
export function resolvePipelineLanguage(
  language: string | undefined,
  useTranscriptionApi: boolean,
): string | undefined {
  if (language === 'auto') return useTranscriptionApi ? undefined : '';
  // Recognisers know "pt", not "pt-BR".
  return (language || DEFAULT_TRANSCRIPTION_LANGUAGE).toLowerCase().split(/[-_]/, 1)[0];
}
