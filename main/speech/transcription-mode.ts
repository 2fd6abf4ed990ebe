import { cpus } from 'node:os';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { TranscriptionSettings } from '#shared/settings.ts';
import type { PipelineLoadConfig } from './pipeline-service.ts';

/** "soniox-async" is the high-accuracy service, "chatgpt" the user's own subscription, all others Orvo's service. */
export type CloudTranscriptionProvider = 'soniox-async' | 'chatgpt' | 'orvo' | (string & {});

export type TranscriptionBackend = 'onDevice' | CloudTranscriptionProvider;

export type WhisperServerType = TranscriptionSettings['whisperServerType'];

export interface TranscriptionApiTarget {
  endpoint: string;
  authToken: string;
  headers?: Record<string, string>;
  fileFieldName?: string;
}

export interface RequestedTranscription {
  useTranscriptionApi: boolean;
  cloudProvider: CloudTranscriptionProvider;
}

export function resolveServerType(): WhisperServerType {
  const type = settingsStorage.get('settings', 'transcription.whisperServerType');
  return type === 'coreml' && !cpuSupportsCoreML() ? 'metal' : type;
}

function cpuSupportsCoreML(): boolean {
  return process.platform === 'darwin' && /apple m[2-9]/i.test(cpus()[0]?.model ?? '');
}

/** No speech model runs on these machines. */
export function isCloudTranscriptionOnly(): boolean {
  return process.platform === 'darwin' && process.arch === 'x64';
}

export function resolveTranscriptionApiEnabled(): boolean {
  if (isCloudTranscriptionOnly()) return true;
  return (
    settingsStorage.get('settings', 'cloudTranscriptionEnabled') &&
    settingsStorage.get('settings', 'transcription.useTranscriptionApi')
  );
}

export function resolveCloudTranscriptionProvider(): CloudTranscriptionProvider {
  return 'orvo';
}

export function resolveRequestedTranscription({
  highAccuracy,
  transcriptionBackend,
}: Pick<PipelineLoadConfig, 'highAccuracy' | 'transcriptionBackend'>): RequestedTranscription {
  if (highAccuracy) return { useTranscriptionApi: true, cloudProvider: 'soniox-async' };
  const cloudProvider = resolveCloudTranscriptionProvider();
  if (!transcriptionBackend) return { useTranscriptionApi: resolveTranscriptionApiEnabled(), cloudProvider };
  if (transcriptionBackend === 'onDevice') return { useTranscriptionApi: false, cloudProvider };
  return { useTranscriptionApi: true, cloudProvider: transcriptionBackend };
}

/** Nobody can sign in yet, so no cloud answers. */
export async function resolveTranscriptionApi(
  _provider: CloudTranscriptionProvider,
): Promise<TranscriptionApiTarget> {
  throw new Error('CLOUD_TRANSCRIPTION_AUTH_FAILED');
}

/** Whether the cloud offers high accuracy for this language; nobody can sign in yet, so it never does. */
export async function isSonioxAvailable(_language?: string): Promise<boolean> {
  return false;
}
