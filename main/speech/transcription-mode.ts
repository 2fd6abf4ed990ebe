import { cpus } from 'node:os';
import { currentAccount } from '#main/accounts/current-account.ts';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { hasCodexApiAuth, readCodexApiAuth } from '#main/models/codex/sign-in.ts';
import { CodedError } from '#shared/coded-error.ts';
import { spokenLanguage, type TranscriptionMode } from '#shared/recording/transcription-settings.ts';
import type { TranscriptionSettings } from '#shared/settings.ts';
import { API_TOKEN_REFRESH_MARGIN_S, HIGH_ACCURACY_TIMEOUT_MS } from './constants.ts';
import type { GpuChoice, PipelineLoadConfig } from './pipeline/pipeline-load.ts';

/** "soniox-async" is the high-accuracy service, "chatgpt" the user's own subscription, all others Orvo's service. */
export type CloudTranscriptionProvider = 'soniox-async' | 'chatgpt' | 'orvo' | (string & {});

export type TranscriptionBackend = 'onDevice' | CloudTranscriptionProvider;

export type WhisperServerType = TranscriptionSettings['whisperServerType'];

/** Paths of the AI gateway. */
const TRANSCRIBE = '/transcribe';
const HIGH_ACCURACY = '/transcribe/high-accuracy';

const SONIOX_LANGUAGES: ReadonlySet<string> = new Set(
  `af ar az be bg bn bs ca cs cy da de el en es et eu fa fi fr gl gu he hi hr hu id it ja kk kn ko lt lv mk ml mr ms
   nl no pa pl pt ro ru sk sl sq sr sv sw ta te th tl tr uk ur vi zh`.split(/\s+/),
);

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

/** What is spoken in recordings. */
export function lectureLanguage(): string {
  const chosen = settingsStorage.get('settings', 'transcription.lectureLanguage');
  return spokenLanguage(chosen, settingsStorage.get('settings', 'language'));
}

/** Settings keep the number of a card as text. */
export function gpuChoice(): GpuChoice {
  const chosen = Number(settingsStorage.get('settings', 'transcription.selectedGpuDevice') ?? Number.NaN);
  return Number.isNaN(chosen) ? 'auto' : chosen;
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

/** The user's own subscription serves whoever has connected it; it costs nothing of the account's allowance. */
export function resolveCloudTranscriptionProvider(): CloudTranscriptionProvider {
  const isOffered =
    serviceSetting('chatGptTranscriptionUrl') !== '' && settingsStorage.get('settings', 'codex.enabled');
  return isOffered && hasCodexApiAuth() ? 'chatgpt' : 'orvo';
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

/** `auth` is the account that the speech is written down for; "chatgpt" needs none. */
export async function resolveTranscriptionApi(
  provider: CloudTranscriptionProvider,
  auth: AuthService | null,
): Promise<TranscriptionApiTarget> {
  if (provider === 'chatgpt') {
    const { accessToken, accountId } = readCodexApiAuth();
    return {
      endpoint: configured(serviceSetting('chatGptTranscriptionUrl')),
      authToken: accessToken,
      headers: {
        originator: 'Codex Desktop',
        'OAI-Product-Sku': 'CODEX',
        ...(accountId && { 'ChatGPT-Account-Id': accountId }),
      },
      fileFieldName: 'file',
    };
  }
  const authToken = await resolveTranscriptionApiAuthToken(auth, 'ifExpiring');
  const gateway = configured(serviceSetting('aiUrl'));
  return { endpoint: gateway + (provider === 'soniox-async' ? HIGH_ACCURACY : TRANSCRIBE), authToken };
}

/** Where the account's standard service takes speech. */
export function transcriptionApiUrl(): string {
  return configured(serviceSetting('aiUrl')) + TRANSCRIBE;
}

export function currentTranscriptionMode(): TranscriptionMode {
  return resolveTranscriptionApiEnabled() ? 'cloud' : 'on_device';
}

/** After the cloud has refused a token. False when the user has to sign in again, or the cloud can't be reached. */
export async function refreshCloudTranscriptionSession(): Promise<boolean> {
  return (await currentAccount()?.refreshSession())?.success ?? false;
}

function configured(address: string): string {
  if (address === '') throw new CodedError('CLOUD_TRANSCRIPTION_CONFIGURATION_ERROR');
  return address;
}

export type TokenRefresh = 'ifExpiring' | 'always';

/** Fails with the code of what went wrong. */
export async function resolveTranscriptionApiAuthToken(
  auth: AuthService | null,
  refresh: TokenRefresh,
): Promise<string> {
  if (!auth) throw new CodedError('CLOUD_TRANSCRIPTION_AUTH_FAILED');
  const session = refresh === 'ifExpiring' ? auth.getSession() : null;
  const secondsLeft = session ? session.expiresAt - Date.now() / 1000 : 0;
  if (session && secondsLeft > API_TOKEN_REFRESH_MARGIN_S) return session.accessToken;

  const result = await auth.refreshSession();
  if (result.success) return result.session.accessToken;
  const { failureKind } = result;
  if (session && failureKind !== 'auth' && session.expiresAt > Date.now() / 1000) return session.accessToken;
  if (failureKind === 'auth') throw new CodedError('CLOUD_TRANSCRIPTION_AUTH_FAILED');
  if (failureKind === 'server') throw new CodedError('CLOUD_TRANSCRIPTION_SERVER_ERROR');
  throw new CodedError('CLOUD_TRANSCRIPTION_NETWORK_ERROR');
}

/** Whether the cloud offers high accuracy to the account, for this language. */
export async function isSonioxAvailable(language?: string): Promise<boolean> {
  if (language && language !== 'auto' && !SONIOX_LANGUAGES.has(language.split(/[-_]/, 1)[0] ?? ''))
    return false;
  try {
    const address = configured(serviceSetting('aiUrl')) + HIGH_ACCURACY;
    const options = { timeoutMs: HIGH_ACCURACY_TIMEOUT_MS, includesBody: true };
    const reply = await currentAccount()?.authenticatedFetch(address, {}, options);
    return reply?.ok === true && (await reply.json()).available === true;
  } catch {
    return false;
  }
}
