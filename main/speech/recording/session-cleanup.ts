/*
 * Ends a recording by force: it saves what the transcript still holds, drops the subscriptions,
 * stops mixer and recogniser, and at last keeps or discards the sound file. A Progress travels
 * through these steps and collects what timed out or failed. If nothing is left over, the recorder
 * is reset at once; otherwise the open operations are drained in the background and the phase
 * stays at stopping until they end, or for good when the recogniser can't be ended. Callers that
 * come while a clean-up runs share its promise.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { RecordingSessionResult } from '#shared/recording/recording-status.ts';
import { type RecoveryBlocker, type RestartPolicy, waitForRecoveryStep } from './bounded-steps.ts';
import { leaveLostNote, takeSoundAlong } from './lost-note.ts';
import type { PipelineRecoveryTrigger, RecorderState } from './recorder-state.ts';
import type { RecordingSession } from './recording-session.ts';

export interface ForceStopOptions {
  /** Otherwise a new recording file is deleted, and a continued one cut back to its earlier length. */
  preserveAudio?: boolean;
  /** Something failed: what came of it is reported. */
  recovery?: { trigger: PipelineRecoveryTrigger; errorCode: string };
}

type Recovery = ForceStopOptions['recovery'];

/** What a clean-up has come to so far. */
interface Progress {
  readonly startedAt: number;
  /**
   * Begins with what an ordinary stop had left running; a step that times out is added.
   */
  readonly blockers: RecoveryBlocker[];
  /**
   * A timeout is not final: when a file to be kept closes after all, #keepFile overwrites it.
   * Sound thrown away in time leaves not_requested.
   */
  audio: 'not_requested' | 'succeeded' | 'failed' | 'timed_out';
  /** Settles with the recording file. */
  audioStep: Promise<void>;
  /**
   * The mixer or the recogniser rejected within the time; one that is merely late is a blocker
   * instead.
   */
  hasPipelineFailed: boolean;
}

/**
 * Ends a recording whatever state it is in. No step is waited for longer than a moment; those that still run then are
 * waited for in the background, and until they have ended no other recording begins.
 */
export class SessionCleanup {
  readonly #recorder: RecorderState;
  #running: Promise<void> | null = null;
  #preservesAudio = false;
  #draining: Promise<void> | null = null;
  /** The recogniser can't be ended: only a new start of Orvo helps. */
  #requiresRestart = false;

  constructor(recorder: RecorderState) {
    this.#recorder = recorder;
  }

  async forceStop(options: ForceStopOptions = {}): Promise<RecordingSessionResult> {
    const recorder = this.#recorder;
    if (!recorder.session) return recorder.succeed();
    try {
      console.log('[Orchestrator] Force stopping');
      recorder.phase = 'stopping';
      await this.forceCleanup(options);
      recorder.broadcastStatus();
      return recorder.succeed();
    } catch (error) {
      console.error('[Orchestrator] Force stop error:', error);
      return recorder.refuse(error, 'Force stop failed');
    }
  }

  async forceCleanup({ preserveAudio = false, recovery }: ForceStopOptions = {}): Promise<void> {
    // The session stays in place in these cases, so without this a second call would run the steps
    // again on what is already being ended. While #running is set, the caller joins that run
    // instead.
    if (this.#requiresRestart || (this.#draining && !this.#running)) return;
    // Who wants to keep the sound has the last word, until it is too late.
    if (preserveAudio) this.#preservesAudio = true;
    // The recovery of a caller that joins is dropped: the first one's is reported.
    if (this.#running) return this.#running;
    const { session } = this.#recorder;
    this.#recorder.phase = 'stopping';
    this.#running = this.#perform(session, recovery).finally(() => {
      this.#running = null;
      this.#preservesAudio = false;
    });
    return this.#running;
  }

  async #perform(session: RecordingSession | null, recovery: Recovery): Promise<void> {
    const progress: Progress = {
      startedAt: Date.now(),
      blockers: session?.blockers ?? [],
      audio: 'not_requested',
      audioStep: Promise.resolve(),
      hasPipelineFailed: false,
    };
    if (session) {
      // Set before the first wait, so that a start still under way fails at its next #assertPhase.
      session.isCancelled = true;
      session.blockers = [];
      await this.#stopWriting(session, progress);
      // After the flush, as it cuts off the recogniser's segments, and before the mixer stops, so
      // that no further chunk reaches the file about to be closed.
      session.cleanUpListeners();
      await this.#stopSound(session, progress);
      await this.#endFile(session, progress);
    }
    // A failed save doesn't count here: it holds up no later recording.
    if (progress.blockers.length === 0 && !progress.hasPipelineFailed) {
      this.#report(recovery, progress, 'recovered');
      this.#end();
      return;
    }
    this.#endLater(progress, recovery);
  }

  async #stopWriting(session: RecordingSession, progress: Progress): Promise<void> {
    const { needs } = this.#recorder;
    needs.stopMeetingNotesAutoFill(session.noteId).catch((error) => {
      console.error('[Orchestrator] Meeting notes cleanup failed:', error);
    });
    if (this.#preservesAudio)
      await this.#step('Search for the note', leaveLostNote(session), 'never', progress);
    if (session.transcript) {
      await this.#step('Pending transcript saves', session.transcript.flush(), 'never', progress);
    }
  }

  async #stopSound(session: RecordingSession, progress: Progress): Promise<void> {
    const { mixer, engine } = session;
    if (mixer) {
      mixer.clear();
      await this.#pipelineStep('Mixer cleanup', mixer.stop(), progress);
      session.mixer = null;
    }
    if (engine) {
      await this.#pipelineStep('Engine cleanup', engine.abort(), progress);
      session.engine = null;
    }
  }

  async #pipelineStep(label: string, operation: Promise<unknown>, progress: Progress): Promise<void> {
    const outcome = await this.#step(label, operation, 'on_timeout_or_rejection', progress);
    if (outcome === 'failed') progress.hasPipelineFailed = true;
  }

  async #step(
    label: string,
    operation: Promise<unknown>,
    restartPolicy: RestartPolicy,
    { blockers }: Progress,
  ): Promise<'settled' | 'failed' | 'timed-out'> {
    // A rejection gives failed and is left to the caller; a timeout keeps the operation, so that
    // #drain can wait for it.
    const outcome = await waitForRecoveryStep(label, operation);
    if (outcome === 'timed-out') blockers.push({ operation, restartPolicy });
    return outcome;
  }

  async #endFile(session: RecordingSession, progress: Progress): Promise<void> {
    // The last moment at which a second caller can still save the sound.
    const ending = this.#preservesAudio
      ? this.#keepFile(session, progress)
      : this.#recorder.artifacts.abortRecording();
    // Settles on failure too, otherwise a save that fails late would swallow the request for a
    // restart in #endLater.
    progress.audioStep = ending.catch(() => {});
    if ((await this.#step('Audio cleanup', ending, 'never', progress)) === 'timed-out') {
      progress.audio = 'timed_out';
    }
  }

  async #keepFile(session: RecordingSession, progress: Progress): Promise<void> {
    const recorder = this.#recorder;
    try {
      // An ordinary stop may have begun to close the file: its promise is taken over instead of
      // closing twice.
      session.savedFile ??= recorder.artifacts.stopRecording();
      const outcome = await session.savedFile;
      const recording = outcome.status === 'not_recording' ? undefined : outcome.recording;
      if (recording) {
        await takeSoundAlong(session, recording);
        recorder.forceCleanupGap = await recorder.recordUntranscribedGap(session, recording);
      }
      // Thrown only now, since a failed save can still carry a recording, whose sound and gap have
      // just been dealt with.
      if (outcome.status === 'failed') throw outcome.error;
      progress.audio = 'succeeded';
    } catch (error) {
      progress.audio = 'failed';
      recorder.tellPersistenceFailed(session, error);
      throw error;
    }
  }

  /** Some steps still run, or the recogniser could not be ended. */
  #endLater(progress: Progress, recovery: Recovery): void {
    const { blockers, hasPipelineFailed } = progress;
    if (hasPipelineFailed) this.#requiresRestart = true;
    const needsRestartNow =
      hasPipelineFailed || blockers.some(({ restartPolicy }) => restartPolicy !== 'never');
    // Waits for a late file, so that the report carries the final audio outcome: mixer given up at
    // 5 seconds, file closed at 13, report at 13 with succeeded.
    const askForRestart = () => {
      this.#report(recovery, progress, 'restart_required');
      safeBroadcast('diarization:diarizationError', 'PIPELINE_RESTART_REQUIRED');
    };
    // Restarting now would cut off the recording that is being saved.
    if (needsRestartNow && progress.audio === 'timed_out') void progress.audioStep.then(askForRestart);
    else if (needsRestartNow) askForRestart();
    this.#draining = this.#drain(progress, recovery, needsRestartNow).finally(() => {
      this.#draining = null;
    });
  }

  async #drain(progress: Progress, recovery: Recovery, hasReported: boolean): Promise<void> {
    // With an operation that never settles this waits for ever, and the recorder stays in
    // stopping.
    const ends = await Promise.allSettled(progress.blockers.map(({ operation }) => operation));
    const isStuck = ends.some(
      ({ status }, index) =>
        status === 'rejected' && progress.blockers[index]?.restartPolicy === 'on_timeout_or_rejection',
    );
    if (isStuck) this.#requiresRestart = true;
    if (this.#requiresRestart) return;
    if (!hasReported) this.#report(recovery, progress, 'recovered');
    this.#end();
    // forceStop has answered long ago, while the phase was still stopping, so the windows learn of
    // the end here.
    this.#recorder.broadcastStatus();
  }

  #end(): void {
    this.#recorder.reset();
    // Not before: the recogniser belongs to recordings as long as there is one.
    this.#recorder.fillForceCleanupGap();
  }

  #report(recovery: Recovery, progress: Progress, outcome: 'recovered' | 'restart_required'): void {
    if (!recovery) return;
    // The count includes steps that ended late after all. A clock that was set back gives a
    // duration of 0, not a negative one.
    trackEvent('audio_pipeline_recovery_finished', {
      trigger: recovery.trigger,
      outcome,
      duration_ms: Math.max(0, Date.now() - progress.startedAt),
      audio_persistence_outcome: progress.audio,
      timed_out_operation_count: progress.blockers.length,
      error_code: recovery.errorCode,
    });
  }
}
