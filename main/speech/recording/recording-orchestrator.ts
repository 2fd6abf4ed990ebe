import type { RecordingStartConfig } from '#bridge/contract/transcription.ts';
import { runForNoPage } from '#bridge/server/events.ts';
import { saveLater } from '#main/database/save-later.ts';
import { isDiskFull } from '#main/foundation/files/disk-full.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import type {
  RecordingMode,
  RecordingSessionResult,
  RecordingStatus,
} from '#shared/recording/recording-status.ts';
import { markSttSessionAppQuit, type SttSessionSentinel } from '../pipeline/pipeline-safety.ts';
import { LIVE_ENDINGS_TIMEOUT_MS, RECOVERY_STEP_TIMEOUT_MS } from './bounded-steps.ts';
import { stopForEarlierRecording } from './earlier-recording.ts';
import { recordGapOfKilledRecording } from './killed-recording.ts';
import { RecorderState } from './recorder-state.ts';
import type { RecordingNeeds } from './recording-needs.ts';
import { type ForceStopOptions, SessionCleanup } from './session-cleanup.ts';
import { startSession } from './session-start.ts';
import { SessionStop } from './session-stop.ts';

type RunInAccount = <T>(accountId: string | null, work: () => Promise<T>) => Promise<T>;

/**
 * Runs the one live recording of the program: sound into the note's file, and what is said into its transcript. Speech
 * recognition may fail, the recording goes on.
 */
export class RecordingOrchestrator {
  readonly #state: RecorderState;
  readonly #cleanup: SessionCleanup;
  #stopping: Promise<RecordingSessionResult> | null = null;

  constructor(needs: RecordingNeeds) {
    this.#state = new RecorderState(needs);
    this.#cleanup = new SessionCleanup(this.#state);
  }

  get isRecording(): boolean {
    return this.#state.session !== null;
  }

  /** From the first step of a start to the last one of a stop. */
  get isLifecycleActive(): boolean {
    return this.#state.phase !== 'idle' || this.isRecording;
  }

  get noteId(): string | null {
    return this.#state.session?.noteId ?? null;
  }

  get mode(): RecordingMode | null {
    return this.getStatus().mode;
  }

  /** Null is the signed-out device, undefined a recording outside any account. */
  getSessionAccountId(): string | null | undefined {
    return this.#state.session?.account?.accountId;
  }

  getStatus(): RecordingStatus {
    return this.#state.getStatus();
  }

  onStatusChanged(listener: (status: RecordingStatus) => void): () => void {
    return this.#state.events.on('statusChanged', listener);
  }

  startSession(config: RecordingStartConfig): Promise<RecordingSessionResult> {
    return runForNoPage(async () => {
      const answer = await startSession(this.#state, this.#cleanup, config);
      const { session } = this.#state;
      if (answer.success && session && config.startsByItself) {
        stopForEarlierRecording(session, () => this.stopSession());
      }
      return answer;
    });
  }

  stopSession(): Promise<RecordingSessionResult> {
    const { session, phase } = this.#state;
    if (this.#stopping) return this.#stopping;
    if (!session) return Promise.resolve(this.#state.succeed());
    if (phase === 'stopping') return this.forceStop({ preserveAudio: true });
    // Nothing was said yet.
    if (phase !== 'recording') return this.forceStop();
    this.#stopping = runForNoPage(() =>
      session.run(() => new SessionStop(this.#state, session).run()),
    ).finally(() => {
      this.#stopping = null;
    });
    return this.#stopping;
  }

  forceStop(options?: ForceStopOptions): Promise<RecordingSessionResult> {
    const stop = () => this.#cleanup.forceStop(options);
    const { session } = this.#state;
    return runForNoPage(() => (session ? session.run(stop) : stop()));
  }

  /** Takes care of what the last run was recording when it was killed. Never fails. */
  async recover(killed: SttSessionSentinel, runInAccount: RunInAccount): Promise<void> {
    const look = async () => {
      const gapId = await recordGapOfKilledRecording(killed);
      if (gapId) this.#state.needs.fillTranscriptGapAtStop(gapId);
    };
    try {
      await runInAccount(killed.accountId ?? null, () =>
        look().catch((error) => {
          if (!isDiskFull(error)) throw error;
          void saveLater('The gap of a killed recording', look);
        }),
      );
    } catch (error) {
      console.error('[Orchestrator] A killed recording could not be looked at:', error);
    }
  }

  /** When Orvo quits: the recording ends and is kept. */
  async finishForQuit(): Promise<void> {
    if (this.isRecording) {
      const ending = this.forceStop({ preserveAudio: true });
      if ((await settleWithTimeout(ending, RECOVERY_STEP_TIMEOUT_MS)) === 'timed-out') {
        console.warn('[Transcription IPC] Recording finalize timed out on quit');
        markSttSessionAppQuit();
      }
    }
    await this.#state.needs.settleLiveTranscripts(LIVE_ENDINGS_TIMEOUT_MS);
  }
}

let running: RecordingOrchestrator | null = null;

/** The room makes the one of the process when it opens. */
export function setRecordingOrchestrator(orchestrator: RecordingOrchestrator): void {
  running = orchestrator;
}

export function getRecordingOrchestrator(): RecordingOrchestrator {
  if (!running) throw new Error('Recording has not started yet');
  return running;
}

/** Also before there is a recorder, as in a start that fails. */
export const isRecordingNow = (): boolean => running?.isRecording ?? false;

/** What lower rooms may know of the recording. */
export const liveRecording = {
  /** From the first step of a start to the last one of a stop. */
  isRecordingActive: (): boolean => running?.isLifecycleActive ?? false,
  /** Null is the signed-out device; undefined while nobody records. */
  recordingAccount: (): string | null | undefined => running?.getSessionAccountId(),
  onRecordingEnded(listener: () => void): void {
    const recorder = getRecordingOrchestrator();
    recorder.onStatusChanged(() => {
      if (!recorder.isLifecycleActive) listener();
    });
  },
};
