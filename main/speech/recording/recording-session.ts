import type { RecordingStartConfig } from '#bridge/contract/transcription.ts';
import type { AudioMixerService } from '#main/audio/capture/audio-mixer.ts';
import type { RecordingSaveOutcome } from '#main/audio/files/recording-artifacts.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { RecordingMode, TranscriptionPause } from '#shared/recording/recording-status.ts';
import type { TranscriptionMode } from '#shared/recording/transcription-settings.ts';
import type { PipelineEngine } from '../pipeline/engines.ts';
import type { RecoveryBlocker } from './bounded-steps.ts';
import type { LiveTranscript } from './live-transcript.ts';
import type { SharedNote } from './lost-note.ts';
import { NetworkCatchUpWatch } from './network-catch-up.ts';
import type { SttHealthMonitor } from './stt-health-monitor.ts';

export class RecordingStartCancelledError extends CodedError {
  override readonly name = 'RecordingStartCancelledError';

  constructor() {
    super('recording_start_cancelled', 'Recording start cancelled');
  }
}

/** What names a recording, from the moment on at which it really begins. */
export interface SessionIdentity {
  /** Ends with the time of the start: whoever reads a transcript finds the recording of a line by it. */
  readonly id: string;
  readonly mode: RecordingMode;
  /** Epoch milliseconds. */
  readonly startedAt: number;
}

/**
 * All that belongs to one recording, from the lock on its note to the reset. It is dropped whole: whoever still holds
 * one that is over finds that out and does nothing more.
 */
export class RecordingSession {
  /** Another one when the note has gone before the recording ended. */
  noteId: string;
  sharedNote: SharedNote | null = null;
  hasLostNote = false;
  /** It ends because another computer of the user records the same meeting. */
  gaveWay = false;
  /** Absent when the recording was started outside any account. */
  readonly account: AccountOperationContext | undefined;
  readonly config: RecordingStartConfig;
  readonly transcriptionMode: TranscriptionMode;
  identity: SessionIdentity | null = null;

  engine: PipelineEngine | null = null;
  /** While the recording uses it. */
  mixer: AudioMixerService | null = null;
  transcript: LiveTranscript | null = null;
  health: SttHealthMonitor | null = null;
  readonly network = new NetworkCatchUpWatch();
  /** When a pause for want of a network first saw one again. */
  networkRestoredAt: number | null = null;

  /** Where the recording begins on the note's audio timeline. */
  appendOffsetMs = 0;
  /** A recording file is being written. */
  savesAudio = false;
  /** How the file was closed, once that has begun. */
  savedFile: Promise<RecordingSaveOutcome> | null = null;
  isHighAccuracy = false;
  /** The recogniser's counters belong to this recording. */
  hasTranscriberStarted = false;
  engineLabel: string | null = null;
  engineInitialization: Promise<void> | null = null;
  pause: TranscriptionPause | null = null;
  /** All that was said stands in the note. */
  isFinalTranscriptSaved = false;
  /** Words are missing in the note, and nothing there says so yet: a full disk took neither. The next start has to look. */
  hasWordsLeft = false;
  hasReportedRecordingFailure = false;
  hasReportedTranscriptionFailure = false;

  /** Undo the recording's subscriptions and timers. */
  readonly cleanups: (() => void)[] = [];
  /** Steps of the stop that still ran when it gave up. */
  blockers: RecoveryBlocker[] = [];
  /** A forced clean-up has begun: a start that still runs comes to nothing. */
  isCancelled = false;
  isOver = false;

  constructor(
    config: RecordingStartConfig,
    account: AccountOperationContext | undefined,
    transcriptionMode: TranscriptionMode,
  ) {
    this.config = config;
    this.noteId = config.noteId;
    this.account = account;
    this.transcriptionMode = transcriptionMode;
  }

  /** For every callback that the recording leaves with others: it runs in the recording's account, until the end. */
  bind<Args extends unknown[]>(callback: (...args: Args) => void): (...args: Args) => void {
    return (...args) => {
      if (!this.isOver) this.run(() => callback(...args));
    };
  }

  run<T>(work: () => T): T {
    return this.account ? runWithAccountOperation(this.account, work) : work();
  }

  every(milliseconds: number, work: () => void): void {
    const timer = setInterval(this.bind(work), milliseconds);
    this.cleanups.push(() => clearInterval(timer));
  }

  cleanUpListeners(): void {
    for (const cleanUp of this.cleanups.splice(0)) {
      try {
        cleanUp();
      } catch {
        // Whatever it was to undo has gone by itself.
      }
    }
  }
}
