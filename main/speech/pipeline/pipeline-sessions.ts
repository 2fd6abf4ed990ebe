/*
 * Runs one speech session from its creation to the final result, and counts sound, text and push
 * time along the way. Live sound goes from push into the queue, which hands batches to the
 * session; segments and kept speech come back as session events and are passed to the emitter.
 * finalize empties the queue, asks the session for the rest, closes it and gives the pipeline back
 * through the host. The state is kept by the host, while session and owner are kept here, so
 * methods that wait check them again afterwards.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type {
  AlignedSegment,
  PipelineFinalizeResult,
  SpeechPipeline,
  SpeechSession,
  SpeechSessionOptions,
  WhisperHealth,
} from '#platform/speech/speech.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { hasCode } from '#shared/coded-error.ts';
import { Emitter } from '#shared/emitter.ts';
import { findCloudTranscriptionErrorCode } from '#shared/recording/transcription-job-error.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { countSttChars } from '#shared/transcript/operation-metrics.ts';
import {
  FINALIZE_DRAIN_CHECK_MS,
  FINALIZE_DRAIN_STALL_MS,
  MAX_CONSECUTIVE_PUSH_FAILURES,
  PUSH_RETRY_PAUSE_MS,
} from '../constants.ts';
import { PushQueue } from './push-queue.ts';
import { convertAlignedSegments, isExclamationOnly } from './segments.ts';

export interface PipelineSessionOptions extends SpeechSessionOptions {
  /** A cloud request that fails on the network is sent again until it goes through. */
  waitForNetwork?: boolean;
  /** Off: nobody hears of segments before the end. */
  emitSegments?: boolean;
}

export interface PipelineMetrics {
  /** Sound that was taken from the caller and not yet by the recogniser. */
  queuedSeconds: number;
  pushedSeconds: number;
  /** Time spent in pushes by sound pushed; null before the first. */
  rtf: number | null;
  finalizeDrainMs: number | null;
  whisperHealth: WhisperHealth | null;
  speechSeconds: number;
  sttChars: number;
  networkWaitMs: number;
  nativeBacklogSeconds: number;
}

export type FinalizedSession = Pick<
  PipelineFinalizeResult,
  'segments' | 'speakerProfiles' | 'speakerEmbeddingModel' | 'gaps'
>;

/** Every session of the process is heard here, whoever owns it. */
export interface PipelineSessionEvents {
  segments: TranscriptSegment[];
  /** Speech that was kept. */
  audio: AudioChunk;
  /** Pushing was given up. */
  error: string;
  /** Milliseconds that the end of a session has waited for its sound. */
  stall: number;
}

/**
 * Of the speech recogniser.
 * - "idle": nothing loads and no session runs; a recogniser may still be loaded, then without an owner.
 * - "ready": loaded and owned, without a session.
 */
export type PipelineState = 'idle' | 'loading' | 'ready' | 'recording' | 'finalizing';

/** What a session needs of the service that owns the pipeline. */
export interface SessionHost {
  getState(): PipelineState;
  setState(state: PipelineState): void;
  /** The loaded pipeline and who holds it. */
  getPipeline(): { pipeline: SpeechPipeline; owner: string | null } | null;
  /** The pipeline stays loaded for whoever comes next. */
  releasePipeline(): void;
  openSession(pipeline: SpeechPipeline, options: SpeechSessionOptions): SpeechSession;
  closePipeline(ownerId: string): Promise<unknown>;
  /** A cloud no longer accepts the token that the pipeline shows it. */
  replaceRefusedToken(): Promise<void>;
  describeBackend(): string | null;
  handleExclamationOnlyOutput(count: number): void;
}

/** The one session that may run on the pipeline, with its sound, its listeners and its figures. */
export class PipelineSessions {
  readonly #host: SessionHost;
  readonly #queue: PushQueue;
  #session: SpeechSession | null = null;
  #owner: string | null = null;
  /**
   * Shared by repeated finalize calls, so they get the same result instead of starting a second
   * end.
   */
  #finalizing: Promise<FinalizedSession> | null = null;
  #finalizeDrainMs: number | null = null;
  #whisperHealth: WhisperHealth | null = null;
  #speechSamples = 0;
  #characters = 0;

  readonly events = new Emitter<PipelineSessionEvents>();

  constructor(host: SessionHost) {
    this.#host = host;
    this.#queue = new PushQueue({
      // "finalizing" has to count as open, because #drain still empties the queue after the state
      // has left "recording".
      isOpen: () => this.isOpen && ['recording', 'finalizing'].includes(host.getState()),
      push: (batch) => this.#push(batch),
      onFailed: (message) => this.#failPushing(message),
    });
  }

  async #push(batch: AudioChunk): Promise<void> {
    await this.#withFreshToken(this.#openSession().push(batch));
  }

  /** For work that is done again when it fails. */
  async #withFreshToken<T>(work: Promise<T>): Promise<T> {
    try {
      return await work;
    } catch (error) {
      // As after a laptop has slept.
      if (hasCode(error, 'CLOUD_TRANSCRIPTION_AUTH_FAILED')) await this.#host.replaceRefusedToken();
      // Rethrown even when a new token is in place: this work has already failed, and it is up to
      // the caller to start it again.
      throw error;
    }
  }

  get session(): SpeechSession | null {
    return this.#session;
  }

  get owner(): string | null {
    return this.#owner;
  }

  get isOpen(): boolean {
    return this.#session !== null && !this.#session.isClosed;
  }

  create(
    ownerId: string,
    { waitForNetwork = false, emitSegments = true, ...options }: PipelineSessionOptions = {},
  ): void {
    // The checks come before the first change, so a refused call leaves the figures of the last
    // session readable.
    const loaded = this.#host.getPipeline();
    if (!loaded) throw new Error('Pipeline not loaded');
    if (loaded.owner !== ownerId) throw new Error('Pipeline owner mismatch');
    const state = this.#host.getState();
    if (state !== 'ready') throw new Error(`Cannot create session in state: ${state}. Expected: ready`);
    if (this.#session) throw new Error('Pipeline session already active');
    this.#queue.reset();
    this.#finalizeDrainMs = null;
    this.#whisperHealth = null;
    this.#speechSamples = 0;
    this.#characters = 0;
    // If this throws, no session has been recorded and the state is still "ready", so the owner
    // can try again.
    const session = this.#host.openSession(loaded.pipeline, options);
    this.#session = session;
    this.#owner = ownerId;
    if (waitForNetwork) session.setWaitForNetwork(true);
    // Without this listener the characters are not counted either, and sttChars stays 0.
    if (emitSegments) session.on('segments', (segments) => this.#hear(segments));
    session.on('audio', (chunk) => {
      this.#speechSamples += chunk.length;
      this.events.emit('audio', chunk);
    });
    // Comes last, so a listener that starts pushing on "recording" finds session and owner in
    // place.
    this.#host.setState('recording');
    console.log('[PipelineService] Session created');
  }

  #hear(segments: AlignedSegment[]): void {
    const converted = convertAlignedSegments(segments);
    const characters = converted.reduce((sum, { text }) => sum + countSttChars(text), 0);
    // With speakers each event repeats the whole session.
    const isWholeList = segments.some(({ speaker }) => speaker !== undefined);
    // Events that count 3 and then 2 characters add up to 5. With speakers, lists that count 3 and
    // then 5 also give 5, since the last list replaces the sum.
    this.#characters = isWholeList ? characters : this.#characters + characters;
    this.events.emit('segments', converted);
  }

  push(chunk: AudioChunk, ownerId: string): void {
    // Sound from another owner, or outside "recording", is dropped without an error.
    if (this.#owner === ownerId && this.#host.getState() === 'recording') this.#queue.add(chunk);
  }

  async pushSequentially(audio: AudioChunk, sliceSamples: number, ownerId: string): Promise<void> {
    const session = this.#openSession(ownerId);
    const state = this.#host.getState();
    if (state !== 'recording') throw new Error(`Cannot push audio in state: ${state}`);
    // Ten samples in slices of 4 go out as 4, 4 and 2. sliceSamples has to be above 0, or start
    // would not move on.
    for (let start = 0; start < audio.length; start += sliceSamples) {
      // A push may take long enough for the session to be closed or replaced, so this is checked
      // again before the next slice.
      if (this.#session !== session || this.#owner !== ownerId) throw new Error(OWNER_MISMATCH);
      const slice = audio.subarray(start, start + sliceSamples);
      const started = performance.now();
      // Goes past the queue, so a failed push rejects to the caller; the figures are still added
      // to the queue's, so getMetrics covers both ways of pushing.
      await session.push(slice);
      this.#queue.pushedSamples += slice.length;
      this.#queue.pushMs += performance.now() - started;
    }
  }

  finalize(ownerId: string): Promise<FinalizedSession> {
    try {
      this.#openSession(ownerId);
      // Asked before the state, which is already "finalizing" when the owner calls a second time.
      if (this.#finalizing) return this.#finalizing;
      const state = this.#host.getState();
      if (state !== 'recording') throw new Error(`Cannot finalize in state: ${state}`);
    } catch (error) {
      return Promise.reject(error);
    }
    // From here push drops new sound, so the queue can run empty.
    this.#host.setState('finalizing');
    const finalizing = this.#finalize(this.#session as SpeechSession, ownerId).finally(() => {
      // Compared first, so that an old finalization that ends late does not clear that of a newer
      // session.
      if (this.#finalizing === finalizing) this.#finalizing = null;
    });
    this.#finalizing = finalizing;
    return finalizing;
  }

  async #finalize(session: SpeechSession, ownerId: string): Promise<FinalizedSession> {
    const isCurrent = () => this.#session === session && this.#owner === ownerId;
    try {
      await this.#drain();
      if (!isCurrent()) throw new Error(OWNER_MISMATCH);
      const result = await this.#writeLastWords(session);
      // The session is closed before the pipeline is released, so the next owner does not get a
      // pipeline with a session still on it.
      await session.close();
      // A close of the pipeline may have dropped this session during the waits, and then releasing
      // is no longer its business.
      if (this.#session === session) this.#release();
      console.log(`[PipelineService] Finalized with ${result.segments.length} segments`);
      this.#checkOutput(result);
      const { segments, speakerProfiles, speakerEmbeddingModel, gaps } = result;
      return { segments, speakerProfiles, speakerEmbeddingModel, ...(gaps && { gaps }) };
    } catch (error) {
      // A failure to close is swallowed, so the caller sees the error that ended the finalization.
      if (!session.isClosed) await session.close().catch(() => {});
      if (this.#session === session) this.#release();
      if (hasCode(error, 'operation_cancelled')) {
        console.log('[PipelineService] Finalization cancelled');
      } else console.error('[PipelineService] Finalization failed:', error);
      throw error;
    }
  }

  /** A cloud that fails for a moment is asked again, as for all that was pushed. */
  async #writeLastWords(session: SpeechSession): Promise<PipelineFinalizeResult> {
    for (let failures = 1; ; failures++) {
      try {
        return await this.#withFreshToken(session.finalize());
      } catch (error) {
        const code = findCloudTranscriptionErrorCode((error as Error).message);
        // The session itself waits for the network, as long as it is to.
        const isPassing = code !== undefined && code !== 'CLOUD_TRANSCRIPTION_NETWORK_ERROR';
        // With a limit of 3, the first two failures are tried again and the third is thrown.
        // Network errors and those without a known code are thrown at once.
        if (!isPassing || failures === MAX_CONSECUTIVE_PUSH_FAILURES) throw error;
        console.error('[PipelineService] Finalization failed, trying again:', error);
        // The pause doubles: with a base of 100 ms it is 100, 200, 400.
        await sleep(PUSH_RETRY_PAUSE_MS * 2 ** (failures - 1));
      }
    }
  }

  async #drain(): Promise<void> {
    const started = performance.now();
    let hasTold = false;
    this.#queue.flush();
    while (!this.#queue.isEmpty) {
      await sleep(FINALIZE_DRAIN_CHECK_MS);
      const elapsed = Math.round(performance.now() - started);
      // The stall is told once per finalization, and the waiting goes on after it.
      if (hasTold || elapsed < FINALIZE_DRAIN_STALL_MS) continue;
      hasTold = true;
      this.events.emit('stall', elapsed);
    }
    this.#finalizeDrainMs = Math.round(performance.now() - started);
  }

  #checkOutput({ segments, whisperHealth }: PipelineFinalizeResult): void {
    this.#whisperHealth = whisperHealth ?? null;
    if (whisperHealth && Object.values(whisperHealth).some((count) => count > 0)) {
      const { encoderFailed, encoderBadOutput, decoderNanSteps } = whisperHealth;
      console.warn(
        `[PipelineService] Whisper went bad on the ${this.#host.describeBackend()} backend: encoderFailed=${encoderFailed} encoderBadOutput=${encoderBadOutput} decoderNanSteps=${decoderNanSteps}`,
      );
    }
    const bad = segments.filter(({ text }) => isExclamationOnly(text)).length;
    if (bad > 0) this.#host.handleExclamationOnlyOutput(bad);
  }

  stopWaitingForNetwork(ownerId: string): void {
    if (this.#owner === ownerId && this.isOpen) this.#session?.setWaitForNetwork(false);
  }

  getMetrics(): PipelineMetrics {
    const { queuedSeconds, pushedSamples, pushMs } = this.#queue;
    // Ten seconds of sound pushed in 2,000 ms give an rtf of 0.2. Without samples it is null,
    // which avoids a division by zero.
    const pushedSeconds = pushedSamples / SAMPLE_RATE;
    const network = this.isOpen ? this.#session?.getNetworkStatus() : undefined;
    return {
      queuedSeconds,
      pushedSeconds,
      rtf: pushedSamples > 0 ? pushMs / 1000 / pushedSeconds : null,
      finalizeDrainMs: this.#finalizeDrainMs,
      whisperHealth: this.#whisperHealth,
      speechSeconds: this.#speechSamples / SAMPLE_RATE,
      sttChars: this.#characters,
      networkWaitMs: network?.networkWaitMs ?? 0,
      nativeBacklogSeconds: network?.backlogSeconds ?? 0,
    };
  }

  /** Sound that waits is forgotten. */
  clearSound(): void {
    this.#queue.clear();
  }

  /**
   * Leaves the session unclosed and the figures as they are, so getMetrics still answers for the
   * last session.
   */
  forget(): void {
    this.#session = null;
    this.#owner = null;
  }

  #release(): void {
    // The session is dropped first, because loadPipeline refuses newcomers while one is still set.
    this.forget();
    this.#host.releasePipeline();
  }

  /**
   * Without an argument the owner is compared with itself, so just the session is checked.
   */
  #openSession(ownerId = this.#owner): SpeechSession {
    if (!this.#session || this.#session.isClosed) throw new Error('No active session');
    if (this.#owner !== ownerId) throw new Error(OWNER_MISMATCH);
    return this.#session;
  }

  #failPushing(message: string): void {
    this.events.emit('error', message);
    if (this.#owner === null) return;
    this.#host.closePipeline(this.#owner).catch((error) => {
      console.error('[PipelineService] Failed to close pipeline after repeated push failures:', error);
    });
  }
}

/**
 * Read inside methods, which run after the module has been evaluated, so it can stand below the
 * class.
 */
const OWNER_MISMATCH = 'Pipeline session owner mismatch';
