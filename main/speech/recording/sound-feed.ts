/*
 * Hands each chunk of sound to the recogniser, then the level meter, and last the writer. Until a
 * recogniser is connected, chunks pile up in memory; connecting replays them in order, and later
 * ones go straight through. No timer runs here: health samples and level events come only as
 * chunks arrive.
 */
import type { VadContext } from '#platform/speech/speech.ts';
import { type AudioChunk, loudnessOf, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { STT_HEALTH_SAMPLE_INTERVAL_MS } from './stt-health-monitor.ts';

/** From this probability on, somebody is speaking. */
const LIVE_VAD_THRESHOLD = 0.5;
/**
 * Two chunks with loudness 0.2 and 0.6 make one event with level 0.6.
 */
const CHUNKS_PER_LEVEL_EVENT = 2;

export interface AudioLevel {
  /** 0 to 1. */
  level: number;
  isSpeech: boolean;
}

export interface SoundFeedOptions {
  readonly startedAt: number;
  readonly vad: VadContext | null;
  /** The recogniser has failed: it hears nothing more. */
  readonly isPaused: () => boolean;
  readonly sampleHealth: (now: number, bufferedSeconds: number) => void;
  readonly tellLevel: (level: AudioLevel) => void;
  readonly write: (chunk: AudioChunk) => Promise<void>;
}

/** Takes every piece of a recording's sound to the recogniser, the level meter and the file. */
export class SoundFeed {
  readonly #options: SoundFeedOptions;
  /** Sound from before the recogniser was ready. */
  #held: AudioChunk[] = [];
  #heldSamples = 0;
  #recognise: ((chunk: AudioChunk) => void) | null = null;
  #lastHealthSample: number;
  #window = { level: 0, isSpeech: false, chunks: 0 };
  #hasVadFailed = false;

  constructor(options: SoundFeedOptions) {
    this.#options = options;
    this.#lastHealthSample = options.startedAt;
  }

  take(chunk: AudioChunk): void {
    this.#feedRecogniser(chunk);
    const now = Date.now();
    if (now - this.#lastHealthSample >= STT_HEALTH_SAMPLE_INTERVAL_MS) {
      this.#lastHealthSample = now;
      // The buffered seconds fall back to 0 once the recogniser has taken the held sound.
      this.#options.sampleHealth(now, this.#heldSamples / SAMPLE_RATE);
    }
    this.#measure(chunk);
    // Not awaited, so a slow disk doesn't hold up the next chunk; a rejected write is only logged.
    this.#options.write(chunk).catch((error) => {
      console.error('[Orchestrator] Failed to write recording audio:', error);
    });
  }

  /** The recogniser is ready: it gets what was held, then all that comes. */
  connect(recognise: (chunk: AudioChunk) => void): void {
    // Held chunks go first, before the field is set, so the recogniser hears everything in the
    // order it was spoken.
    for (const chunk of this.#held) recognise(chunk);
    this.forget();
    this.#recognise = recognise;
  }

  /** No recogniser will come. */
  forget(): void {
    this.#held = [];
    this.#heldSamples = 0;
  }

  #feedRecogniser(chunk: AudioChunk): void {
    // A chunk that comes during a pause isn't held either, though it is still measured and
    // written.
    if (this.#options.isPaused()) return;
    if (this.#recognise) {
      this.#recognise(chunk);
      return;
    }
    this.#held.push(chunk);
    this.#heldSamples += chunk.length;
  }

  #measure(chunk: AudioChunk): void {
    const window = this.#window;
    window.level = Math.max(window.level, loudnessOf(chunk));
    // The detector stands first so that it hears every chunk; the other way round, a window
    // already marked as speech would skip it.
    window.isSpeech = this.#isSpeech(chunk) || window.isSpeech;
    window.chunks++;
    if (window.chunks < CHUNKS_PER_LEVEL_EVENT) return;
    this.#options.tellLevel({ level: window.level, isSpeech: window.isSpeech });
    this.#window = { level: 0, isSpeech: false, chunks: 0 };
  }

  #isSpeech(chunk: AudioChunk): boolean {
    if (!this.#options.vad || this.#hasVadFailed) return false;
    try {
      return this.#options.vad.process(chunk) >= LIVE_VAD_THRESHOLD;
    } catch (error) {
      console.error('[Orchestrator] Live VAD failed:', error);
      // One failure ends detection for this feed; levels are still told.
      this.#hasVadFailed = true;
      return false;
    }
  }
}
