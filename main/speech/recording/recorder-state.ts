import { safeBroadcast } from '#bridge/server/events.ts';
import { getMicCaptureService } from '#main/audio/capture/mic-capture.ts';
import { hasFFmpeg } from '#main/audio/encoding/ffmpeg.ts';
import type { RecordingFileResult } from '#main/audio/encoding/live-encoder.ts';
import { RecordingArtifactService } from '#main/audio/files/recording-artifacts.ts';
import {
  listTranscriptGaps,
  recordTranscriptGap,
  type TranscriptGapWait,
} from '#main/notes/transcripts/transcript-gaps.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import { Emitter } from '#shared/emitter.ts';
import { FFMPEG_MISSING } from '#shared/recording/recording-error.ts';
import {
  IDLE_RECORDING_STATUS,
  type RecordingLifecyclePhase,
  type RecordingSessionResult,
  type RecordingStatus,
} from '#shared/recording/recording-status.ts';
import { classifyBackgroundTranscriptionError } from '#shared/recording/transcription-failure.ts';
import { findCloudTranscriptionErrorCode } from '#shared/recording/transcription-job-error.ts';
import type { TranscriptionMode } from '#shared/recording/transcription-settings.ts';
import {
  clearSttSessionSentinel,
  markSttSessionAppQuit,
  setSttSessionSentinel,
} from '../pipeline/pipeline-safety.ts';
import { getPipelineService } from '../pipeline/pipeline-service.ts';
import { resolveCloudTranscriptionProvider } from '../transcription-mode.ts';
import { waitForOptionalStopStep } from './bounded-steps.ts';
import type { RecordingNeeds } from './recording-needs.ts';
import type { RecordingSession } from './recording-session.ts';
import { setSttCrashContext } from './stt-health-monitor.ts';

export type PipelineRecoveryTrigger = 'mixer_error' | 'start_failure';

export interface RecorderEvents {
  statusChanged: RecordingStatus;
}

/** A part of a recording that is still to be written down. */
export interface UntranscribedGap {
  id: string;
  startMs: number;
  seconds: number;
}

/** Of a recording that came to a good end. */
export interface SessionCompletion {
  segments: number;
  exclamationOnlySegments: number;
  gapS: number | null;
}

/** What a gap waits for that a cloud's failure has left. */
export const GAP_WAITS: Readonly<Record<string, TranscriptGapWait>> = {
  CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED: 'quota',
  CLOUD_TRANSCRIPTION_AUTH_FAILED: 'auth',
};

/** Less is not heard where a player begins at a moment that was noted down. */
const TOLD_ANCHOR_TOLERANCE_MS = 500;

/** The one recording that may run, and what start, stop and clean-up all do with it. */
export class RecorderState {
  readonly needs: RecordingNeeds;
  readonly artifacts = new RecordingArtifactService();
  readonly events = new Emitter<RecorderEvents>();
  phase: RecordingLifecyclePhase = 'idle';
  session: RecordingSession | null = null;
  /** What the last forced clean-up recorded, until somebody is asked to write it down. */
  forceCleanupGap: UntranscribedGap | null = null;
  /** Give the note and its store free. */
  #releases: (() => void)[] = [];
  #toldAnchorMs: number | null = null;

  constructor(needs: RecordingNeeds) {
    this.needs = needs;
  }

  begin(session: RecordingSession, releases: (() => void)[]): void {
    this.session = session;
    this.#releases = releases;
  }

  // ── What others see ─────────────────────────────────────────────────────────────────────────────────────────

  getStatus(): RecordingStatus {
    const { session, phase } = this;
    if (!session) return { ...IDLE_RECORDING_STATUS, phase };
    const { identity, pause } = session;
    return {
      phase,
      isRecording: true,
      noteId: session.noteId,
      mode: identity?.mode ?? null,
      startedAt: identity?.startedAt ?? null,
      sessionId: identity?.id ?? null,
      timelineAnchorMs: this.#timelineAnchorMs(),
      transcriptionPause: pause ? { ...pause, gapStartMs: gapStartOf(session) } : null,
      networkCatchUp: session.network.shown,
      micDisconnection: getMicCaptureService().getDisconnection(),
      lectureLanguage: identity ? languageOf(session) : null,
      includesSystemAudio: identity ? (session.config.includeSystemAudio ?? false) : false,
    };
  }

  /** Until the file has its first sound, the start of the recording tells where the file's timeline begins. */
  #timelineAnchorMs(): number | null {
    const { session } = this;
    if (!session?.identity) return null;
    const anchor = this.artifacts.getTimelineAnchorMs(session.noteId);
    return anchor ?? session.identity.startedAt - (this.artifacts.getPriorDurationMs(session.noteId) ?? 0);
  }

  /** After the machine's sleep, which is no part of the recording: whoever notes a moment down must know. */
  hasTimelineMoved(): boolean {
    return Math.abs((this.#timelineAnchorMs() ?? 0) - (this.#toldAnchorMs ?? 0)) > TOLD_ANCHOR_TOLERANCE_MS;
  }

  broadcastStatus(): void {
    const status = this.getStatus();
    this.#toldAnchorMs = status.timelineAnchorMs;
    safeBroadcast('transcription:recordingStatusChanged', status);
    this.events.emit('statusChanged', status);
  }

  succeed(): RecordingSessionResult {
    return { success: true, status: this.getStatus() };
  }

  refuse(error: unknown, otherwise?: string): RecordingSessionResult {
    return { ...failureAnswer(error, otherwise), status: this.getStatus() };
  }

  // ── Trouble ─────────────────────────────────────────────────────────────────────────────────────────────────

  reportRecordingFailure(session: RecordingSession, stage: 'start' | 'persistence', error: unknown): void {
    if (session.hasReportedRecordingFailure) return;
    session.hasReportedRecordingFailure = true;
    session.health?.markFailed();
    trackEvent('recording_failed', failureProperties(session, stage, error));
  }

  reportTranscriptionFailure(
    session: RecordingSession,
    stage: 'stream' | 'model_initialization',
    error: unknown,
  ): void {
    if (session.hasReportedTranscriptionFailure) return;
    session.hasReportedTranscriptionFailure = true;
    session.health?.markFailed();
    trackEvent('transcription_failed', { ...failureProperties(session, stage, error), context: 'live' });
  }

  tellPersistenceFailed(session: RecordingSession, error: unknown): void {
    this.reportRecordingFailure(session, 'persistence', error);
    const code = hasFFmpeg() ? 'RECORDING_PERSISTENCE_FAILED' : FFMPEG_MISSING;
    safeBroadcast('diarization:diarizationError', code);
  }

  /**
   * Nothing more is written down until the recording ends; the recording itself goes on. Sound that was recorded can
   * be written down later, sound that never was can't.
   */
  pauseTranscription(
    session: RecordingSession,
    stage: 'stream' | 'model_initialization',
    error: unknown,
  ): void {
    if (session.pause || session.isOver) return;
    this.reportTranscriptionFailure(session, stage, error);
    const message = error instanceof Error ? error.message : String(error);
    if (classifyBackgroundTranscriptionError(message)?.recoveryAction === 'restart_app') {
      safeBroadcast('diarization:diarizationError', message);
    }
    const errorCode = findCloudTranscriptionErrorCode(message);
    session.pause = {
      since: Date.now(),
      cloud: session.transcriptionMode === 'cloud',
      ...(errorCode && { errorCode }),
      savesAudio: session.savesAudio,
    };
    console.log(`[Orchestrator] Transcription paused for note ${session.noteId}; recording continues`);
    this.broadcastStatus();
  }

  /** What was recorded after the last line that stands in the note. */
  async recordUntranscribedGap(
    session: RecordingSession,
    recording: RecordingFileResult,
  ): Promise<UntranscribedGap | null> {
    if (session.isFinalTranscriptSaved) return null;
    return this.recordGap(session, gapStartOf(session), Math.round(recording.duration * 1000));
  }

  async recordGap(
    session: RecordingSession,
    startMs: number,
    endMs: number,
  ): Promise<UntranscribedGap | null> {
    const recording = this.#writeGap(session, startMs, endMs);
    const gap = await waitForOptionalStopStep('Transcript gap record', recording);
    if (gap === undefined) session.hasWordsLeft = true;
    return gap ?? null;
  }

  /** What follows the last line in the note. Fails where it can't be saved. */
  async writeRestGap(session: RecordingSession, soundEndMs: number): Promise<UntranscribedGap | null> {
    const start = gapStartOf(session);
    // A slow disk may have taken it after all, and somebody who has forced the end left one of their own.
    const known = await listTranscriptGaps(session.noteId);
    if (known.some(({ startMs }) => startMs === Math.round(start))) return null;
    return this.#writeGap(session, start, soundEndMs);
  }

  async #writeGap(
    session: RecordingSession,
    startMs: number,
    endMs: number,
  ): Promise<UntranscribedGap | null> {
    const { noteId, identity, appendOffsetMs, pause } = session;
    const id = await recordTranscriptGap({
      noteId,
      startMs,
      endMs,
      sessionId: identity?.id ?? null,
      wallClockBaseMs: identity && identity.startedAt - appendOffsetMs,
      wait: GAP_WAITS[pause?.errorCode ?? ''] ?? null,
      language: languageOf(session),
    });
    if (!id) return null;
    safeBroadcast('transcriptGaps:changed', { noteId });
    return { id, startMs: Math.round(startMs), seconds: (endMs - startMs) / 1000 };
  }

  fillForceCleanupGap(): void {
    const gap = this.forceCleanupGap;
    this.forceCleanupGap = null;
    if (gap) this.needs.fillTranscriptGapAtStop(gap.id);
  }

  /** What a next start finds if this is the last thing that Orvo does. */
  persistSttSentinel({ health, identity, noteId, account, ...session }: RecordingSession, now: number): void {
    if (!health || !identity) return;
    const snapshot = health.sessionSnapshot(now);
    attempt('A crash would not be noticed', () =>
      setSttSessionSentinel({
        ...snapshot,
        sessionId: identity.id,
        noteId,
        accountId: account?.accountId ?? null,
        language: languageOf(session),
        // Before there is a transcript nothing was recorded, and the place isn't settled.
        ...(session.transcript && { recordingOffsetMs: session.appendOffsetMs }),
        transcribedUntilMs: session.transcript?.transcribedUntilMs ?? null,
      }),
    );
    setSttCrashContext(snapshot.context);
  }

  // ── The end ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** Every recording ends here; without a completion it was cut short. Whoever calls this tells of the new status. */
  reset(completion?: SessionCompletion): void {
    const { session } = this;
    if (session) {
      attempt('The health of speech recognition', () => this.#finishHealth(session, completion));
      session.isOver = true;
      session.cleanUpListeners();
      session.transcript?.close();
    }
    this.session = null;
    this.phase = 'idle';
    for (const release of this.#releases.splice(0)) release();
    const id = session?.identity?.id;
    if (!id) return;
    this.needs.endLiveTranscript(id).catch((error) => {
      console.error('[Orchestrator] Live automations did not end well:', error);
    });
  }

  #finishHealth(session: RecordingSession, completion: SessionCompletion | undefined): void {
    const { health, pause, network, networkRestoredAt } = session;
    if (!health) return;
    const metrics = getPipelineService().getPipelineMetrics();
    const gapS = completion?.gapS ?? this.forceCleanupGap?.seconds ?? null;
    // Before its own session the recogniser still has the counters of the one before.
    const own = session.hasTranscriberStarted;
    health.finish(Date.now(), {
      outcome: completion ? 'completed' : 'aborted',
      segments: completion?.segments ?? 0,
      exclamationOnlySegments: completion?.exclamationOnlySegments ?? 0,
      audioSeconds: metrics.pushedSeconds,
      rtf: metrics.rtf,
      finalizeDrainMs: metrics.finalizeDrainMs,
      whisperHealth: metrics.whisperHealth,
      savesAudio: session.savesAudio,
      gapS,
      networkRestoredAfterS: pause && networkRestoredAt ? (networkRestoredAt - pause.since) / 1000 : null,
      networkWaits: network.waits,
      networkWaitMaxMs: network.longestWaitMs,
      quality: {
        engine: session.engineLabel,
        speechSeconds: own ? metrics.speechSeconds : 0,
        chars: own ? metrics.sttChars : 0,
        complete: completion !== undefined && !pause && gapS === null,
      },
    });
    setSttCrashContext(null);
    if (session.hasWordsLeft) markSttSessionAppQuit();
    else clearSttSessionSentinel();
  }
}

/** For what is written beside a recording: a full disk must not end it. */
function attempt(what: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(`[Orchestrator] ${what}:`, error);
  }
}

export const languageOf = ({ config }: Pick<RecordingSession, 'config'>): string =>
  config.lectureLanguage ?? 'en';

/** Not where it failed: a slow connection can hold minutes of sound before a request finally fails. */
function gapStartOf({ transcript, appendOffsetMs }: RecordingSession): number {
  return transcript?.transcribedUntilMs ?? appendOffsetMs;
}

function failureProperties({ noteId, transcriptionMode }: RecordingSession, stage: string, error: unknown) {
  const errorCode = getBackgroundErrorCode(error);
  return {
    note_id: noteId,
    transcription_mode: transcriptionMode,
    stage,
    error_kind: classifyAnalyticsError(error),
    ...(errorCode && { error_code: errorCode }),
  };
}

export function getBackgroundErrorCode(error: unknown): string | undefined {
  const message = error instanceof Error ? error.message : error;
  if (typeof message !== 'string') return undefined;
  return classifyBackgroundTranscriptionError(message)?.code ?? findCloudTranscriptionErrorCode(message);
}

export function getPipelineRecoveryErrorCode(error: unknown): string {
  return getBackgroundErrorCode(error) ?? 'UNCLASSIFIED';
}

/** Which recogniser wrote a recording down, as statistics and the transcript name it. */
export function describePipelineEngine(mode: TranscriptionMode, isHighAccuracy = false): string {
  if (isHighAccuracy) return 'soniox-chunks/stt-async-v6';
  if (mode === 'on_device') return `whisper/${getPipelineService().getLoadedWhisperModel() ?? 'unknown'}`;
  return resolveCloudTranscriptionProvider() === 'chatgpt'
    ? 'chatgpt/transcribe'
    : 'workers-ai/whisper-large-v3-turbo';
}
