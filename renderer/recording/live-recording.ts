import type { Api } from '#bridge/client/api.ts';
import type { RecordingAnswer, RecordingStartConfig } from '#bridge/contract/transcription.ts';
import type { ErrorCode } from '#shared/error-codes.ts';
import type { MicDisconnection } from '#shared/recording/microphone.ts';
import { FFMPEG_MISSING, type RecordingErrorPhase } from '#shared/recording/recording-error.ts';
import type {
  NetworkCatchUp,
  RecordingLifecyclePhase,
  RecordingStatus,
  TranscriptionPause,
} from '#shared/recording/recording-status.ts';
import type { ScreenRecordingController } from './video/screen-recording-controller.ts';

/** A text of the core, which the banner puts into words, or one for the user as it stands. */
export type RecordingError =
  { raw: string; errorCode?: ErrorCode | undefined; during: RecordingErrorPhase } | { message: string };

/** They go once the sound can be written again. */
const NOT_WRITTEN = ['RECORDING_PERSISTENCE_FAILED', FFMPEG_MISSING];

/** The one recording that may run, as this window sees it, whoever started it. */
export interface LiveRecordingState {
  isRecording: boolean;
  recordingPhase: RecordingLifecyclePhase;
  isStarting: boolean;
  isStopping: boolean;
  /** When the stop began that is under way. */
  stoppingStartTime: number | null;
  recordingNoteId: string | null;
  recordingStartedAt: number | null;
  /** The wall-clock time of position 0 of the note's recording. */
  timelineAnchorMs: number | null;
  transcriptionPause: TranscriptionPause | null;
  networkCatchUp: NetworkCatchUp | null;
  micDisconnection: MicDisconnection | null;
  error: RecordingError | null;
}

const IDLE = {
  isRecording: false,
  isStarting: false,
  isStopping: false,
  stoppingStartTime: null,
  recordingStartedAt: null,
  timelineAnchorMs: null,
  transcriptionPause: null,
  networkCatchUp: null,
  micDisconnection: null,
} as const;

type Status = Pick<RecordingStatus, 'isRecording' | 'phase' | 'noteId'> & Partial<RecordingStatus>;

const IDLE_STATUS: Status = { isRecording: false, phase: 'idle', noteId: null };

/** Which window or screen is filmed beside the recording. */
export interface VideoSource {
  sourceId: string;
  sourceName: string;
}

export interface StartRequest {
  config: RecordingStartConfig;
  /** Absent: the selected account; null: the device's own notes. */
  accountId?: string | null | undefined;
  video?: VideoSource | undefined;
}

export interface LiveRecordingNeeds {
  core: Pick<Api, 'transcription' | 'diarization' | 'forAccount'>;
  video: ScreenRecordingController;
  /** Nothing is in the way of a recording that the user wants. */
  onStarting?(): void;
  /** A recording that this window asked for runs. */
  onStarted?(noteId: string): void;
  /** The note's transcript may read otherwise now. */
  onTranscriptChanged(noteId: string): void;
  /** The sound is recorded, the video isn't. */
  onVideoFailed(what: 'start' | 'save'): void;
  texts(): Record<'startFailed' | 'stopFailed' | 'noMicrophone', string>;
}

/** Follows the recording of the core, and starts and ends it for this window. */
export class LiveRecording {
  readonly #needs: LiveRecordingNeeds;
  readonly #listeners = new Set<() => void>();
  #state: LiveRecordingState = { ...IDLE, recordingPhase: 'idle', recordingNoteId: null, error: null };
  #isStartUnderWay = false;
  /** Of the latest stop that this window asked for and that hasn't ended. */
  #stopUnderWay: object | undefined;
  /** What the recording was doing when it was last heard of: its failures come after its end. */
  #latest: RecordingErrorPhase = 'start';

  constructor(needs: LiveRecordingNeeds) {
    this.#needs = needs;
  }

  readonly getState = (): LiveRecordingState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  #update(change: Partial<LiveRecordingState>): void {
    const next = { ...this.#state, ...change };
    // The core tells its whole status each time; mostly the rest is as it was.
    if (JSON.stringify(next) === JSON.stringify(this.#state)) return;
    this.#state = next;
    for (const listener of this.#listeners) listener();
  }

  setError(error: RecordingError | null): void {
    this.#update({ error });
  }

  /** From now on the state is that of the core, until the answer is called. */
  follow(): () => void {
    const { transcription, diarization } = this.#needs.core;
    let isOver = false;
    const hear = (status: RecordingStatus) => {
      this.#apply(status);
      if (status.noteId) this.#needs.onTranscriptChanged(status.noteId);
    };
    const stops = [
      transcription.onSegmentSaved(({ noteId }) => this.#needs.onTranscriptChanged(noteId)),
      diarization.onDiarizationError((raw) => {
        if (raw !== null) return this.setError({ raw, during: this.#latest });
        const { error } = this.#state;
        if (error && 'raw' in error && NOT_WRITTEN.includes(error.raw)) this.setError(null);
      }),
      transcription.onRecordingStatusChanged((status) => {
        const endedByOthers = this.#state.isRecording && !status.isRecording && !this.#stopUnderWay;
        hear(status);
        if (endedByOthers) void this.#finishVideo();
      }),
    ];
    transcription
      .getRecordingStatus()
      .then((status) => {
        if (!isOver) hear(status);
      })
      .catch((error) => console.error('[Recording] Failed to hydrate recording status:', error));
    return () => {
      isOver = true;
      for (const stop of stops) stop();
    };
  }

  #apply(status: Status): void {
    const { phase, noteId } = status;
    if (phase !== 'idle') {
      this.#latest = phase === 'starting' ? 'start' : phase === 'stopping' ? 'stop' : 'recording';
    }
    const common = { recordingPhase: phase, recordingNoteId: noteId };
    if (!status.isRecording || !noteId) {
      this.#update({ ...IDLE, ...common, isStarting: this.#isStartUnderWay });
      return;
    }
    const isStopping = phase === 'stopping';
    const startedAt = status.startedAt ?? null;
    this.#update({
      ...common,
      isRecording: true,
      isStarting: phase === 'starting',
      isStopping,
      stoppingStartTime: isStopping ? (this.#state.stoppingStartTime ?? Date.now()) : null,
      recordingStartedAt: startedAt,
      timelineAnchorMs: status.timelineAnchorMs ?? startedAt,
      transcriptionPause: status.transcriptionPause ?? null,
      networkCatchUp: status.networkCatchUp ?? null,
      micDisconnection: status.micDisconnection ?? null,
    });
  }

  async start(request: StartRequest): Promise<void> {
    if (this.#isStartUnderWay || this.#state.isRecording) {
      console.log('[Recording] Ignoring duplicate call');
      return;
    }
    const pressedAt = performance.now();
    this.#isStartUnderWay = true;
    this.#latest = 'start';
    this.#update({ isStarting: true, error: null });
    try {
      if (!(await this.#isFree())) return;
      this.#needs.onStarting?.();
      const answer = await this.#askForStart(request);
      if (!answer) return;
      this.#needs.onStarted?.(request.config.noteId);
      const seconds = ((performance.now() - pressedAt) / 1000).toFixed(2);
      console.log(`[Recording] Started (${seconds}s)`);
      // The recording runs: what is left of the start is the video's, and must not keep anybody from stopping.
      this.#endStart();
      if (request.video) await this.#startVideo(request.video, request.config.noteId, answer);
    } catch (error) {
      console.error('[Recording] Failed to start:', error);
      this.setError({ message: this.#needs.texts().noMicrophone });
    } finally {
      this.#endStart();
    }
  }

  #endStart(): void {
    if (!this.#isStartUnderWay) return;
    this.#isStartUnderWay = false;
    const { isRecording, recordingPhase } = this.#state;
    this.#update({ isStarting: isRecording && recordingPhase === 'starting' });
  }

  /** A recording that this window doesn't know yet shows now; what is left of one without a note is ended. */
  async #isFree(): Promise<boolean> {
    let status: RecordingStatus;
    try {
      status = await this.#needs.core.transcription.getRecordingStatus();
    } catch (error) {
      console.error('[Recording] Failed to check recording status:', error);
      return true;
    }
    if (!status.isRecording) return true;
    if (!status.noteId) return this.#forceStop();
    this.#apply(status);
    return false;
  }

  /** Answers nothing when no recording of this request runs; whoever must know of it was told. */
  async #askForStart(
    request: StartRequest,
    isRetry = false,
  ): Promise<(RecordingAnswer & { success: true }) | undefined> {
    const { core, texts } = this.#needs;
    const { config, accountId } = request;
    const answer = await (accountId === undefined
      ? core.transcription.startRecording(config)
      : core.forAccount(accountId).recording.startRecording(config));
    if (answer.success) {
      this.#apply(
        answer.status ?? {
          isRecording: true,
          phase: 'recording',
          noteId: config.noteId,
          startedAt: Date.now(),
        },
      );
      return answer as RecordingAnswer & { success: true };
    }

    if (answer.status) this.#apply(answer.status);
    if (answer.errorCode === 'recording_start_cancelled') return undefined;
    if (answer.errorCode === 'already_recording') {
      if (answer.status?.isRecording && answer.status.noteId) return undefined;
      // What is left of an earlier recording is in the way.
      if (!isRetry && (await this.#forceStop())) return this.#askForStart(request, true);
    }
    const { error: raw, errorCode } = answer;
    this.setError(raw ? { raw, errorCode, during: 'start' } : { message: texts().startFailed });
    return undefined;
  }

  async #startVideo(source: VideoSource, noteId: string, answer: RecordingAnswer): Promise<void> {
    const now = Date.now();
    const late = Math.max(0, now - (answer.status?.startedAt ?? now));
    const before = (answer.status && answer.recordingOffsetMs) ?? 0;
    try {
      await this.#needs.video.start({ noteId, ...source, audioOffsetMs: before + late });
    } catch (error) {
      console.error('[ScreenRecording] Failed to start:', error);
      this.#needs.onVideoFailed('start');
    }
  }

  async stop(): Promise<void> {
    if (this.#stopUnderWay) {
      console.log('[Recording] Ignoring duplicate stop call');
      return;
    }
    console.log('[Recording] Stopping...');
    const own = {};
    this.#stopUnderWay = own;
    this.#latest = 'stop';
    this.#update({ isStopping: true, stoppingStartTime: Date.now() });
    const videoStop = this.#needs.video.stopCapture();
    const isStopped = await this.#askForStop(own);
    // Forced meanwhile: another recording may run by now.
    if (this.#stopUnderWay !== own) return;
    this.#stopUnderWay = undefined;
    if (!isStopped) {
      this.#update({ isStopping: false, stoppingStartTime: null });
      return;
    }
    console.log('[Recording] Stopped, all transcriptions complete');
    await videoStop;
    await this.#finishVideo();
  }

  async #askForStop(own: object): Promise<boolean> {
    try {
      const { success, status, error } = await this.#needs.core.transcription.stopRecording();
      if (this.#stopUnderWay !== own) return false;
      if (success || status) this.#apply(status ?? IDLE_STATUS);
      if (success) return true;
      console.warn('[Recording] Graceful stop failed, forcing cleanup:', error);
    } catch (error) {
      console.error('[Recording] Failed to stop in main process:', error);
    }
    return this.#stopUnderWay === own && this.#forceStop();
  }

  async #forceStop(): Promise<boolean> {
    const { core, texts } = this.#needs;
    try {
      const { success, status, error } = await core.transcription.forceStop();
      this.#apply(status ?? IDLE_STATUS);
      if (success) return true;
      this.setError(error ? { raw: error, during: 'stop' } : { message: texts().stopFailed });
    } catch (error) {
      console.error('[Recording] Force stop failed:', error);
      this.setError({ message: texts().stopFailed });
    }
    return false;
  }

  /** For a stop that takes too long. */
  async forceStop(): Promise<void> {
    console.log('[Recording] Force stopping - cancelling queue...');
    if (!(await this.#forceStop())) return;
    console.log('[Recording] Force stop complete');
    this.#stopUnderWay = undefined;
    await this.#finishVideo();
  }

  /** With all that was filmed, however the recording ended. */
  async #finishVideo(): Promise<void> {
    const { video, onVideoFailed } = this.#needs;
    if (!video.isActive) return;
    try {
      await video.stopCapture();
      await video.finishCapture();
    } catch (error) {
      console.error('[ScreenRecording] Failed to save video:', error);
      onVideoFailed('save');
    }
  }
}
