/**
 * Remembers each dangerous step on disk while it runs. What is still there at the next start tells what the last run
 * died of, and keeps the same thing from happening again.
 */
import path from 'node:path';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import type {
  NativePipelineConfig,
  PipelineBackend,
  ReplaceDamaged,
  SpeechPipeline,
  SpeechPipelineModule,
  SpeechSession,
  SpeechSessionOptions,
} from '#platform/speech/speech.ts';
import type { SettingsNamespaces } from '#shared/settings.ts';
import { deviceDiagnosticContext } from '../machine/machine.ts';
import { findWindowsFault, type WindowsFaultInfo } from '../machine/windows-fault.ts';

export interface PipelineLoadSentinel {
  backend: PipelineBackend['type'];
  transcriptionOnly: boolean | null;
  freeMemGb: number;
  totalMemGb: number;
  cpuModel: string;
  whisperModel: string | null;
  appVersion: string;
  /** Epoch milliseconds. */
  armedAt?: number;
  /** Absent during a load. */
  stage?: 'session';
}

/** What a live session looked like a moment ago. */
export interface SttSessionSnapshot {
  context: Record<string, string | number | boolean | null | undefined>;
  phase: 'loading' | 'recording' | 'finalizing' | 'diarizing';
  elapsedS: number;
  backlogS: number;
  rtf: number | null;
  loadMs: number | null;
  maxSeverity: string;
  freeMemMinGb: number | null;
  commitFreeMinGb: number | null;
  appMemPeakGb: number | null;
}

export interface SttSessionSentinel extends SttSessionSnapshot {
  sessionId: string;
  appVersion: string;
  /** The session was still open when Orvo quit. */
  appQuit?: boolean;
  /** Of the recording: what it left unwritten can be written down later. */
  noteId?: string;
  accountId?: string | null;
  language?: string;
  /** Where, on the note's audio timeline, the recording began and the last line ended that stood in the note. */
  recordingOffsetMs?: number;
  transcribedUntilMs?: number | null;
}

/** Of the running program; what one version can't do the next one may. */
let appVersion = '';

/** Comes before everything else here. */
export function preparePipelineSafety(version: string): void {
  appVersion = version;
}

type PipelineSafety = SettingsNamespaces['pipelineSafety'];

const read = <K extends keyof PipelineSafety>(key: K): PipelineSafety[K] =>
  settingsStorage.getAll('pipelineSafety')[key];

/** On disk when it comes back. */
function write<K extends keyof PipelineSafety>(key: K, value: PipelineSafety[K]): void {
  settingsStorage.setAll('pipelineSafety', { [key]: value });
}

const sentinels = new WeakMap<SpeechPipeline, PipelineLoadSentinel>();

export async function loadPipelineGuarded(
  module: SpeechPipelineModule,
  config: NativePipelineConfig,
  signal?: AbortSignal,
  replace?: ReplaceDamaged,
): Promise<SpeechPipeline> {
  const { free_mem_gb, total_mem_gb, cpu_model } = deviceDiagnosticContext();
  const sentinel: PipelineLoadSentinel = {
    backend: config.backend.type,
    transcriptionOnly: config.transcriptionOnly ?? null,
    freeMemGb: free_mem_gb,
    totalMemGb: total_mem_gb,
    cpuModel: cpu_model,
    whisperModel: config.whisperModelPath ? path.basename(config.whisperModelPath) : null,
    appVersion,
    armedAt: Date.now(),
  };
  write('pipelineLoadInFlight', sentinel);
  try {
    const pipeline = await module.Pipeline.load(config, signal, replace);
    sentinels.set(pipeline, sentinel);
    return pipeline;
  } finally {
    write('pipelineLoadInFlight', null);
  }
}

export function createSessionGuarded(pipeline: SpeechPipeline, options: SpeechSessionOptions): SpeechSession {
  const sentinel = sentinels.get(pipeline);
  if (!sentinel) return pipeline.createSession(options);
  write('pipelineLoadInFlight', { ...sentinel, stage: 'session', armedAt: Date.now() });
  try {
    return pipeline.createSession(options);
  } finally {
    write('pipelineLoadInFlight', null);
  }
}

/** At the start, before the first load. */
export async function resolvePipelineLoadSentinel(): Promise<void> {
  const left = read('pipelineLoadInFlight');
  if (!left) return;
  // First, so that a crash in here doesn't tell of the same death twice.
  write('pipelineLoadInFlight', null);
  const stage = left.stage === 'session' ? 'creating a session on' : 'loading';
  console.warn(
    `[PipelineSafety] Previous run died while ${stage} the ${left.backend} backend (${left.freeMemGb}GB free of ${left.totalMemGb}GB)`,
  );
  if (left.backend.startsWith('openvino-hybrid')) blacklistOpenvino('load_crash');
  const unknown: WindowsFaultInfo = {
    win_fault: null,
    win_fault_module: null,
    win_exception_code: null,
    win_fault_offset: null,
  };
  const fault = left.armedAt === undefined ? unknown : await findWindowsFault(left.armedAt);
  if (fault.win_fault) {
    console.log('[PipelineSafety] Windows event log for that death:', fault.win_fault, fault);
  }
  trackDiagnosticEvent('stt_load_crashed', {
    backend: left.backend ?? null,
    free_mem_gb: left.freeMemGb ?? null,
    total_mem_gb: left.totalMemGb ?? null,
    cpu_model: left.cpuModel ?? null,
    whisper_model: left.whisperModel ?? null,
    app_version: left.appVersion ?? null,
    stage: left.stage ?? 'load',
    ...fault,
  });
}

export function setSttSessionSentinel(
  snapshot: SttSessionSnapshot & Omit<SttSessionSentinel, keyof SttSessionSnapshot | 'appVersion'>,
): void {
  write('sttSessionInFlight', { ...snapshot, appVersion });
}

/** The next start then knows that nothing has crashed. */
export function markSttSessionAppQuit(): void {
  const left = read('sttSessionInFlight');
  if (left) write('sttSessionInFlight', { ...left, appQuit: true });
}

/** With an id only what that session has left: another one may have begun. */
export function clearSttSessionSentinel(sessionId?: string): void {
  if (sessionId !== undefined && read('sttSessionInFlight')?.sessionId !== sessionId) return;
  write('sttSessionInFlight', null);
}

/** At the start; answers what the last run left, for whoever saves what its recording did not write down. */
export function resolveSttSessionSentinel(): SttSessionSentinel | null {
  const left = read('sttSessionInFlight');
  if (!left) return null;
  clearSttSessionSentinel();
  const { phase, elapsedS, backlogS, appQuit = false } = left;
  trackDiagnosticEvent('stt_session_died', {
    ...left.context,
    phase,
    elapsed_s: elapsedS,
    backlog_s: backlogS,
    rtf: left.rtf,
    load_ms: left.loadMs,
    max_severity: left.maxSeverity,
    free_mem_min_gb: left.freeMemMinGb,
    commit_free_min_gb: left.commitFreeMinGb ?? null,
    app_mem_peak_gb: left.appMemPeakGb,
    app_quit: appQuit,
    app_version: left.appVersion,
  });
  console.log(
    `[PipelineSafety] Previous run ended mid-session (phase=${phase}, elapsed=${elapsedS}s, backlog=${backlogS}s, appQuit=${appQuit})`,
  );
  return left;
}

export type OpenvinoBlockReason = 'load_crash' | 'exclamation_output';
export type VulkanBlockReason = 'crash' | 'timeout';

type Block = 'openvinoBlacklistedAtVersion' | 'vulkanBlockedAtVersion';

/** A block holds for the version that it was found in: the next one may bring the cure. */
function block(what: string, key: Block, reason: string): void {
  console.warn(`[PipelineSafety] ${what} is blocked: ${reason}`);
  write(key, appVersion);
}

const isBlocked = (key: Block) => read(key) === appVersion;

export const blacklistOpenvino = (reason: OpenvinoBlockReason) =>
  block('OpenVINO', 'openvinoBlacklistedAtVersion', reason);
export const blockVulkan = (reason: VulkanBlockReason) => block('Vulkan', 'vulkanBlockedAtVersion', reason);
export const isOpenvinoBlacklisted = () => isBlocked('openvinoBlacklistedAtVersion');
export const isVulkanBlocked = () => isBlocked('vulkanBlockedAtVersion');
