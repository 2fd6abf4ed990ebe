import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { Emitter } from '#shared/emitter.ts';
import { speakerIdFromIndex } from '#shared/transcript/speakers.ts';
import { HelperEndedError, type SpeechHelper } from './helper-process.ts';
import type { SettledPiece } from './messages.ts';
import type { HelperEvent, HelperPipeline } from './pipeline.ts';
import { SoundBuffer } from './sound-buffer.ts';
import {
  type AlignedSegment,
  type NetworkStatus,
  operationCancelled,
  type PipelineFinalizeResult,
  type SessionEvents,
  type SpeechSession,
  type SpeechSessionOptions,
} from './speech.ts';

/** Speech over which the helper died so often is left out: it would only die again. */
const DEATHS_PER_STRETCH = 2;
/** A helper that dies without having got anywhere won't get there. */
const DEATHS_WITHOUT_PROGRESS = 5;
/** What a helper that begins anew is given at a time. */
const REPLAY_SAMPLES = SAMPLE_RATE;
/** A native library that hangs is ended with its process. */
const CLOSE_TIMEOUT_MS = 2_000;

/**
 * A session that outlives the helper process it runs in. What is not settled stays here, with the voice prints of all
 * that is, so that a helper started anew goes on as if nothing had happened.
 */
export class HelperSession implements SpeechSession {
  readonly #pipeline: HelperPipeline;
  readonly #options: SpeechSessionOptions;
  readonly #events = new Emitter<SessionEvents>();
  readonly #stopListening: () => void;
  readonly #sound = new SoundBuffer(0);
  readonly #pieces: SettledPiece[] = [];
  #speakers: number[] | null = null;
  readonly #gaps: { start: number; duration: number }[] = [];
  /** The process that this session runs in now. */
  #host: SpeechHelper | null = null;
  #working: { from: number; to: number } | null = null;
  #deaths = { place: -1, count: 0 };
  #waitsForNetwork = false;
  #waitingSince: number | null = null;
  /** Of calls that run; they fail when the session is cancelled. */
  readonly #rejects = new Set<(error: Error) => void>();
  #isCancelled = false;
  #isClosed = false;

  constructor(pipeline: HelperPipeline, options: SpeechSessionOptions) {
    this.#pipeline = pipeline;
    this.#options = options;
    this.#stopListening = pipeline.onMessage((event) => this.#hear(event));
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  on<E extends keyof SessionEvents>(event: E, listener: (payload: SessionEvents[E]) => void): () => void {
    return this.#events.on(event, listener);
  }

  push(samples: AudioChunk): Promise<void> {
    return this.#orCancelled(async () => {
      const helper = await this.#ready();
      const start = this.#sound.end;
      this.#sound.append(samples);
      try {
        this.#sound.forgetBefore(await helper.ask('push', samples));
      } catch (error) {
        if (!(error instanceof HelperEndedError)) {
          // It was not taken; whoever pushes it again must not be heard twice.
          this.#sound.forgetFrom(start);
          throw error;
        }
        // It is among what the next helper hears first. A failure then belongs to the next push: this sound is in.
        await this.#ready().catch(() => {});
      }
    });
  }

  finalize(): Promise<PipelineFinalizeResult> {
    return this.#orCancelled(async () => {
      for (;;) {
        const helper = await this.#ready();
        try {
          const final = await helper.ask('finalize', undefined);
          if (final) this.#speakers = final.speakers;
          return {
            segments: this.#segments(),
            ...(final && { speakerProfiles: final.profiles, speakerEmbeddingModel: final.model }),
            ...(this.#gaps.length > 0 && { gaps: this.#gaps }),
          };
        } catch (error) {
          if (!(error instanceof HelperEndedError)) throw error;
        }
      }
    });
  }

  cancel(): void {
    this.#isCancelled = true;
    this.#host?.tell({ tell: 'cancel' });
    for (const reject of this.#rejects) reject(operationCancelled());
    this.#rejects.clear();
  }

  async close(): Promise<void> {
    if (this.#isClosed) return;
    this.cancel();
    this.#isClosed = true;
    this.#stopListening();
    this.#events.clear();
    this.#pipeline.rest();
    const host = this.#host;
    if (!host || host.hasEnded) return;
    const watchdog = setTimeout(() => host.stop(), CLOSE_TIMEOUT_MS);
    await host.ask('endSession', undefined).catch(() => {});
    clearTimeout(watchdog);
  }

  setWaitForNetwork(wait: boolean): void {
    this.#waitsForNetwork = wait;
    this.#host?.tell({ tell: 'waitForNetwork', value: wait });
  }

  getNetworkStatus(): NetworkStatus {
    if (this.#waitingSince === null) return { networkWaitMs: 0, backlogSeconds: 0 };
    const held = this.#sound.end - this.#sound.start;
    return { networkWaitMs: Date.now() - this.#waitingSince, backlogSeconds: held / SAMPLE_RATE };
  }

  /** Every call fails once the session is cancelled, whatever the helper does meanwhile. */
  #orCancelled<T>(work: () => Promise<T>): Promise<T> {
    if (this.#isCancelled) return Promise.reject(operationCancelled());
    return new Promise((resolve, reject) => {
      this.#rejects.add(reject);
      work()
        .then(resolve, reject)
        .finally(() => this.#rejects.delete(reject));
    });
  }

  /** A helper in which this session runs, brought up to date where it is a new one. */
  async #ready(): Promise<SpeechHelper> {
    while (!this.#host || this.#host.hasEnded) {
      // Whoever cancels may end the helper, too.
      if (this.#isCancelled) throw operationCancelled();
      if (this.#host) this.#mourn();
      const helper = await this.#pipeline.helper();
      if (this.#isCancelled) throw operationCancelled();
      this.#host = helper;
      try {
        await this.#begin(helper);
      } catch (error) {
        if (!(error instanceof HelperEndedError)) {
          this.#host = null;
          throw error;
        }
      }
    }
    return this.#host;
  }

  async #begin(helper: SpeechHelper): Promise<void> {
    const { start, end } = this.#sound;
    await helper.ask('startSession', {
      ...this.#options,
      position: start,
      pieces: this.#pieces,
      ...(this.#speakers && { speakers: this.#speakers }),
    });
    helper.tell({ tell: 'waitForNetwork', value: this.#waitsForNetwork });
    for (let place = start; place < end; place += REPLAY_SAMPLES) {
      const sound = this.#sound.slice(place, Math.min(end, place + REPLAY_SAMPLES));
      this.#sound.forgetBefore(await helper.ask('push', sound));
    }
  }

  /** The helper died: finds out over what. */
  #mourn(): void {
    const working = this.#working;
    this.#working = null;
    this.#waitingSince = null;
    const place = working?.from ?? this.#sound.start;
    const count = this.#deaths.place === place ? this.#deaths.count + 1 : 1;
    this.#deaths = { place, count };
    console.warn(
      `[Speech] The helper process died at ${(place / SAMPLE_RATE).toFixed(1)} s; a new one goes on`,
    );
    if (count >= DEATHS_WITHOUT_PROGRESS) throw new Error('The speech helper dies again and again');
    if (!working || count < DEATHS_PER_STRETCH) return;
    this.#sound.silence(working.from, working.to);
    this.#gaps.push({
      start: working.from / SAMPLE_RATE,
      duration: (working.to - working.from) / SAMPLE_RATE,
    });
  }

  #hear(message: HelperEvent): void {
    if (message.event === 'working') this.#working = message;
    else if (message.event === 'network') this.#waitingSince = message.waitingSince;
    else if (message.event === 'settled') {
      const { piece, speakers } = message;
      this.#working = null;
      this.#pieces.push(piece);
      if (speakers) this.#speakers = speakers;
      const from = Math.round(piece.start * SAMPLE_RATE);
      const to = from + Math.round(piece.duration * SAMPLE_RATE);
      this.#events.emit('audio', this.#sound.slice(from, to));
      this.#sound.forgetBefore(to);
      this.#events.emit('segments', speakers ? this.#segments() : [segmentOf(piece)]);
    }
  }

  #segments(): AlignedSegment[] {
    return this.#pieces.map((piece, index) => segmentOf(piece, this.#speakers?.[index]));
  }
}

function segmentOf({ start, duration, text }: SettledPiece, speaker?: number): AlignedSegment {
  return { start, duration, text, ...(speaker !== undefined && { speaker: speakerIdFromIndex(speaker) }) };
}
