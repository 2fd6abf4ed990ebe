/*
 * Turns timed samples of backlog, loading time and machine load into a few telemetry events about
 * one run. A sample updates the extremes, is compared with the limits, may be reported, and then
 * counts for or against recovery. The same private state feeds the live snapshot and the closing
 * summary. The monitor has no clock or timer of its own: callers pass the time in milliseconds, on
 * the same clock as the start time.
 */
import { type EventProperties, trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import { setErrorReportContext } from '#main/telemetry/report-contexts.ts';
import type { WhisperHealth } from '#platform/speech/speech.ts';
import { deviceDiagnosticContext, processDiagnosticSample } from '../machine/machine.ts';
import type { SttSessionSnapshot } from '../pipeline/pipeline-safety.ts';
import type { LoadedPipelineInfo } from '../pipeline/pipeline-service.ts';

/**
 * The degraded and stalled limits are reached at the exact value: a backlog of 5 s is already
 * degraded. Recovery needs less than its limit, so 2.5 s is still too much.
 */
export const STT_HEALTH_THRESHOLDS = {
  degradedBacklogSeconds: 5,
  stalledBacklogSeconds: 20,
  degradedLoadMs: 10_000,
  stalledLoadMs: 30_000,
  /** Half of what counts as degraded, so that recovery needs headroom and not a blip. */
  recoveryBacklogSeconds: 2.5,
  recoveryHoldMs: 30_000,
} as const;

export const STT_HEALTH_SAMPLE_INTERVAL_MS = 5_000;

/** What is known of a run from its start; every event about it carries this. */
export type SttHealthContext = EventProperties;

export interface SttHealthCrossing {
  severity: 'degraded' | 'stalled';
  trigger: 'backlog' | 'load' | 'finalize';
}

export interface SttHealthSample {
  /** Sound that waits to be written down. */
  backlogSeconds: number;
  /** Time that the recogniser takes for a second of sound. */
  rtf: number | null;
}

export interface SttQuality {
  engine: string | null;
  speechSeconds: number;
  chars: number;
  complete: boolean;
}

export interface SttSessionResult {
  outcome: 'completed' | 'aborted';
  segments: number;
  exclamationOnlySegments: number;
  audioSeconds: number;
  rtf: number | null;
  finalizeDrainMs: number | null;
  whisperHealth: WhisperHealth | null;
  savesAudio: boolean;
  gapS: number | null;
  networkRestoredAfterS: number | null;
  networkWaits: number;
  networkWaitMaxMs: number;
  quality: SttQuality;
}

function round(value: number, digits: number): number {
  const factor = 10 ** digits;
  return Math.round(value * factor) / factor;
}

/**
 * Keeps null as null; multiplied in arithmetic it would become 0 and look like a measurement.
 */
const rounded = (value: number | null, digits: number) => (value === null ? null : round(value, digits));

type Extreme = (...values: number[]) => number;
/**
 * Null means not measured. A null reading leaves the known extreme alone, and the first real one
 * is taken as it is; Math.min(null, 3) would give 0 and hold that minimum for the whole run.
 */
const extreme = (pick: Extreme, known: number | null, value: number | null) =>
  value === null ? known : known === null ? value : pick(known, value);

/** Watches one run of speech recognition for trouble and tells of it; what the run does is never its business. */
export class SttHealthMonitor {
  readonly #context: SttHealthContext;
  readonly #startedAt: number;
  /**
   * Null also means that the recogniser is still loading, which classification, recovery and the
   * snapshot's phase rely on.
   */
  #loadMs: number | null = null;
  /** Until the first segment. */
  #ttfsMs: number | null = null;
  #maxSeverity: 'none' | SttHealthCrossing['severity'] = 'none';
  #backlogMaxSeconds = 0;
  readonly #reportedSeverities = new Set<SttHealthCrossing['severity']>();
  /**
   * Recovery time is counted from here; while it is null there is nothing to recover from.
   */
  #firstReportedAt: number | null = null;
  #recoveryReported = false;
  /**
   * Start of the present unbroken healthy stretch, or null when there is none.
   */
  #healthySince: number | null = null;
  #lastSample: SttHealthSample = { backlogSeconds: 0, rtf: null };
  #whisperModel: string | null = null;
  #loadedPipeline: LoadedPipelineInfo | null = null;
  #freeMemMinGb: number | null = null;
  #commitFreeMinGb: number | null = null;
  #appMemPeakGb: number | null = null;
  #appCpuPeakPct: number | null = null;
  #finalizing = false;
  #failed = false;
  #finished = false;

  constructor(context: SttHealthContext, startedAt: number) {
    this.#context = context;
    this.#startedAt = startedAt;
  }

  /**
   * Only the first call counts, so callers may repeat it. With a start at 0 and a first call at
   * 62,000, the load time stays 62,000 ms.
   */
  markLoaded(now: number): void {
    this.#loadMs ??= now - this.#startedAt;
  }

  markFirstSegment(now: number): void {
    this.#ttfsMs ??= now - this.#startedAt;
  }

  setWhisperModel(model: string | null): void {
    this.#whisperModel = model;
  }

  setLoadedPipeline(info: LoadedPipelineInfo): void {
    this.#loadedPipeline = info;
  }

  markFinalizeStarted(): void {
    this.#finalizing = true;
  }

  /** A failure was told elsewhere: the summary must not read as clean. */
  markFailed(): void {
    this.#failed = true;
  }

  /**
   * Puts the drain time where the backlog goes, so 12,000 ms is sent as a backlog of 12 s. It
   * reports directly, since classification would call 12 s merely degraded. The last sample and
   * the largest backlog stay as they were, so the snapshot and the summary don't take the drain
   * for a backlog.
   */
  markFinalizeStall(now: number, drainMs: number): void {
    const sample = { backlogSeconds: drainMs / 1000, rtf: this.#lastSample.rtf };
    this.report({ severity: 'stalled', trigger: 'finalize' }, now, sample);
  }

  /**
   * A sample that crosses a limit also breaks the healthy stretch: either loading isn't over or
   * the backlog is at least 5 s, above the recovery limit.
   */
  sample(now: number, sample: SttHealthSample): void {
    this.#lastSample = sample;
    this.#backlogMaxSeconds = Math.max(this.#backlogMaxSeconds, sample.backlogSeconds);
    this.sampleResources();
    const crossing = this.classify(now, sample.backlogSeconds);
    if (crossing) this.report(crossing, now, sample);
    this.#lookForRecovery(now, sample);
  }

  #lookForRecovery(now: number, { backlogSeconds }: SttHealthSample): void {
    const { recoveryBacklogSeconds, recoveryHoldMs } = STT_HEALTH_THRESHOLDS;
    // While loading, even an empty backlog doesn't count as healthy, for nothing has been
    // recognised yet.
    if (this.#loadMs === null || backlogSeconds >= recoveryBacklogSeconds) {
      this.#healthySince = null;
      return;
    }
    // A run without a report has no recovery to tell of, and a second recovery isn't told, even if
    // a stall was reported after the first.
    if (this.#firstReportedAt === null || this.#recoveryReported) return;
    this.#healthySince ??= now;
    // The hold is measured between sample times: healthy at 40 s and still healthy at 70 s is
    // exactly enough.
    if (now - this.#healthySince < recoveryHoldMs) return;
    this.#recoveryReported = true;
    // The time sent includes the hold itself. Trouble reported at 5 s and recovery told at 70 s
    // gives 65 s, not the moment when the backlog first shrank.
    trackDiagnosticEvent('stt_recovered', {
      ...this.#eventContext(),
      severity: this.#maxSeverity,
      recovered_after_s: round((now - this.#firstReportedAt) / 1000, 1),
      backlog_s: round(backlogSeconds, 1),
    });
  }

  /** For stretches whose backlog says nothing about the recogniser. */
  sampleResources(): void {
    // Touches neither the last sample nor the healthy stretch, so calling this alone can't cause a
    // report or a recovery.
    const { free_mem_gb, commit_free_gb, app_mem_gb, app_cpu_pct } = processDiagnosticSample();
    this.#freeMemMinGb = extreme(Math.min, this.#freeMemMinGb, free_mem_gb);
    this.#commitFreeMinGb = extreme(Math.min, this.#commitFreeMinGb, commit_free_gb);
    this.#appMemPeakGb = extreme(Math.max, this.#appMemPeakGb, app_mem_gb);
    this.#appCpuPeakPct = extreme(Math.max, this.#appCpuPeakPct, app_cpu_pct);
  }

  /**
   * Changes no state. Both stalled checks come before the degraded ones, so a backlog of 25 s goes
   * straight to stalled; at equal severity the backlog is named before the load.
   */
  classify(now: number, backlogSeconds: number): SttHealthCrossing | null {
    const limits = STT_HEALTH_THRESHOLDS;
    // Once loaded, this is 0 and load can't be a trigger any more. A load of 12 s is therefore
    // reported only if a sample falls between 10 s and its end.
    const loadingMs = this.#loadMs === null ? now - this.#startedAt : 0;
    if (backlogSeconds >= limits.stalledBacklogSeconds) return { severity: 'stalled', trigger: 'backlog' };
    if (loadingMs >= limits.stalledLoadMs) return { severity: 'stalled', trigger: 'load' };
    if (backlogSeconds >= limits.degradedBacklogSeconds) return { severity: 'degraded', trigger: 'backlog' };
    if (loadingMs >= limits.degradedLoadMs) return { severity: 'degraded', trigger: 'load' };
    return null;
  }

  /** Each severity once a run, and none that is milder than one before. */
  report(
    { severity, trigger }: SttHealthCrossing,
    now: number,
    { backlogSeconds, rtf }: SttHealthSample,
  ): void {
    // A stall silences everything after it, whatever the trigger. After a mere degradation a stall
    // still gets through, so a run sends two of these events at most.
    if (this.#reportedSeverities.has(severity) || this.#reportedSeverities.has('stalled')) return;
    this.#reportedSeverities.add(severity);
    this.#firstReportedAt ??= now;
    // Can only rise, because the check above lets nothing milder follow a stall.
    this.#maxSeverity = severity;
    trackDiagnosticEvent('stt_degraded', {
      ...this.#eventContext(),
      severity,
      trigger,
      elapsed_s: this.#elapsedS(now),
      backlog_s: round(backlogSeconds, 1),
      load_ms: this.#loadMs,
      rtf: rounded(rtf, 2),
    });
  }

  resourcePeaks() {
    return {
      free_mem_min_gb: this.#freeMemMinGb,
      commit_free_min_gb: this.#commitFreeMinGb,
      app_mem_peak_gb: this.#appMemPeakGb,
      app_cpu_peak_pct: this.#appCpuPeakPct,
    };
  }

  /**
   * Reads the state without changing it, so it may be taken at any moment. Finalizing outranks
   * loading: a run that is ended before its recogniser was ready shows as finalizing, with a null
   * load time.
   */
  sessionSnapshot(now: number): SttSessionSnapshot {
    return {
      context: this.#eventContext(),
      phase: this.#finalizing ? 'finalizing' : this.#loadMs === null ? 'loading' : 'recording',
      elapsedS: this.#elapsedS(now),
      backlogS: round(this.#lastSample.backlogSeconds, 1),
      rtf: rounded(this.#lastSample.rtf, 2),
      loadMs: this.#loadMs,
      maxSeverity: this.#maxSeverity,
      freeMemMinGb: this.#freeMemMinGb,
      commitFreeMinGb: this.#commitFreeMinGb,
      appMemPeakGb: this.#appMemPeakGb,
    };
  }

  /** Sends the summary, once. */
  finish(now: number, result: SttSessionResult): void {
    if (this.#finished) return;
    // Set before sending, so that a later call with another result changes nothing.
    this.#finished = true;
    const { whisperHealth, networkWaits } = result;
    // Null when no pipeline was set or when it gave no idle time; the summary then says null and
    // not 0 s.
    const idleMs = this.#loadedPipeline?.reusedAfterIdleMs ?? null;
    // A marked failure overrides the given outcome and also makes the quality incomplete, whatever
    // the result says. The longest network wait is null when there were no waits, so a leftover
    // 900 ms isn't sent as one.
    trackDiagnosticEvent('stt_session_summary', {
      ...this.#eventContext(),
      outcome: this.#failed ? 'failed' : result.outcome,
      max_severity: this.#maxSeverity,
      load_ms: this.#loadMs,
      ttfs_ms: this.#ttfsMs,
      session_s: this.#elapsedS(now),
      audio_seconds: round(result.audioSeconds, 1),
      rtf: rounded(result.rtf, 2),
      backlog_max_s: round(this.#backlogMaxSeconds, 1),
      finalize_drain_ms: result.finalizeDrainMs,
      segments: result.segments,
      exclamation_only_segments: result.exclamationOnlySegments,
      encoder_failed: whisperHealth?.encoderFailed ?? null,
      encoder_bad_output: whisperHealth?.encoderBadOutput ?? null,
      decoder_nan_steps: whisperHealth?.decoderNanSteps ?? null,
      backend: this.#loadedPipeline?.backend ?? null,
      pipeline_idle_s: idleMs === null ? null : Math.round(idleMs / 1000),
      saves_audio: result.savesAudio,
      gap_s: rounded(result.gapS, 1),
      network_restored_after_s: rounded(result.networkRestoredAfterS, 1),
      network_waits: networkWaits,
      network_wait_max_s: networkWaits === 0 ? null : round(result.networkWaitMaxMs / 1000, 1),
      ...this.resourcePeaks(),
      ...sttQualityMetrics({ ...result.quality, complete: result.quality.complete && !this.#failed }),
    });
  }

  #elapsedS(now: number): number {
    return round((now - this.#startedAt) / 1000, 1);
  }

  #eventContext(): SttHealthContext {
    // Later spreads win: the model set on the monitor replaces one of the same name in the given
    // context, and device fields replace both. It is built anew for each event, so a model set
    // midway shows from then on.
    return { ...this.#context, whisper_model: this.#whisperModel, ...deviceDiagnosticContext() };
  }
}

/**
 * Takes everything from its argument, so it works without a monitor.
 */
export function sttQualityMetrics({ engine, speechSeconds, chars, complete }: SttQuality) {
  return {
    engine: engine ?? 'unknown',
    speech_seconds: round(speechSeconds, 1),
    chars,
    lines_dropped_repetition: 0,
    lines_dropped_content_free: 0,
    lines_dropped_other: 0,
    summary_complete: complete,
  };
}

/** What every error report says of speech recognition while it runs. */
export function setSttCrashContext(context: SttHealthContext | null): void {
  // Null is passed on as null, where spreading it would give an empty object. Otherwise a copy is
  // handed over, so adding or replacing fields on the caller's object later doesn't alter the
  // report.
  setErrorReportContext('stt', context && { ...context });
}
