import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { AudioRecorder, AudioSystem, NativeAudioFormat } from '#platform/audio/audio.ts';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { Emitter } from '#shared/emitter.ts';
import { type CaptureWarning, isMicMuted } from '#shared/recording/microphone.ts';
import { getAudioSystem } from './audio-system.ts';
import {
  CHUNK_DURATION_MS,
  CHUNK_SIZE,
  MAX_SILENCE_BURST_SAMPLES,
  MAX_SYSTEM_AUDIO_START_ATTEMPTS,
  MAX_SYSTEM_LAG_SAMPLES,
  SYSTEM_AUDIO_START_TIMEOUT_MS,
  SYSTEM_BUFFER_SIZE,
} from './capture-constants.ts';
import { CircularAudioBuffer } from './circular-audio-buffer.ts';
import { getMicCaptureService, type MicCaptureService } from './mic-capture.ts';
import { isAudible, readNativeFloat32Audio } from './native-audio.ts';

export interface AudioMixerConfig {
  /** Whether what the computer plays is recorded too. */
  includeSystemAudio: boolean;
  /** The default microphone when null or absent. */
  selectedDeviceId?: string | null;
}

export interface AudioMixerEvents {
  start: undefined;
  stop: undefined;
  /** Always `CHUNK_SIZE` samples. */
  audioChunk: AudioChunk;
  warning: CaptureWarning;
  /** No source is left to record. */
  error: Error;
  /** Whether the computer's sound is being recorded. */
  systemAudioStateChange: boolean;
}

/**
 * The sound of a recording: the microphone and, when asked for, what the computer plays, as one stream. The
 * microphone sets the pace; the computer's sound is added where it belongs in time.
 */
export class AudioMixerService extends Emitter<AudioMixerEvents> {
  readonly #audio: AudioSystem;
  readonly #micCapture: MicCaptureService;
  readonly #micBuffer = new CircularAudioBuffer(MAX_SILENCE_BURST_SAMPLES);
  readonly #systemBuffer = new CircularAudioBuffer(SYSTEM_BUFFER_SIZE);
  /** From a start to its stop. A start that finds another one here was stopped meanwhile. */
  #config: AudioMixerConfig | undefined;
  #starting: Promise<void> | undefined;
  #isRunning = false;
  #stopListening: (() => void) | undefined;
  #systemRecorder: AudioRecorder | undefined;
  /** Fulfilled by the first sound of the recorder that is being started, rejected when there won't be any. */
  #firstSystemSound: PromiseWithResolvers<void> | undefined;

  constructor(audio: AudioSystem, micCapture: MicCaptureService) {
    super();
    this.#audio = audio;
    this.#micCapture = micCapture;
  }

  isCapturing(): boolean {
    return this.#isRunning;
  }

  /** Completes when the chosen sources deliver sound. */
  start(config: AudioMixerConfig): Promise<void> {
    if (this.#isRunning) {
      console.log('[AudioMixer] Already running');
      return Promise.resolve();
    }
    if (this.#starting) return this.#starting;
    const starting = this.#start({ ...config }).finally(() => {
      if (this.#starting === starting) this.#starting = undefined;
    });
    this.#starting = starting;
    return starting;
  }

  /** Ends a start too that is still under way; that start then fails. */
  async stop(): Promise<void> {
    if (!this.#config) {
      console.log('[AudioMixer] Not running');
      return;
    }
    const wasRunning = this.#isRunning;
    this.#starting = undefined;
    this.#isRunning = false;
    await this.#cleanUp();
    if (wasRunning) this.emit('stop', undefined);
  }

  async #start(config: AudioMixerConfig): Promise<void> {
    this.#config = config;
    try {
      if (isMicMuted(config.selectedDeviceId)) {
        console.log('[AudioMixer] Microphone muted, skipping mic capture');
      } else {
        this.#stopListening = this.#listenToMicrophone();
        await this.#micCapture.start(config.selectedDeviceId);
        this.#assertCurrent(config);
      }
      if (config.includeSystemAudio) await this.#startSystemAudio(config);
    } catch (error) {
      console.error('[AudioMixer] Start failed:', error instanceof Error ? error.message : error);
      if (config === this.#config) await this.#cleanUp();
      throw error;
    }
    this.#isRunning = true;
    this.emit('start', undefined);
    // The microphone was turned off for another recording, say: a whole lecture would be lost without a word.
    if (isMicMuted(config.selectedDeviceId) && !config.includeSystemAudio) {
      this.emit('warning', {
        code: 'mic-silent',
        detail: 'Neither the microphone nor system audio is recorded',
      });
    }
    // What the microphone heard while the computer's sound was starting goes out at once.
    this.#mix();
  }

  #assertCurrent(config: AudioMixerConfig): void {
    if (config !== this.#config) throw new Error('The audio mixer was stopped while it started');
  }

  #listenToMicrophone(): () => void {
    const write = (samples: AudioChunk) => {
      this.#micBuffer.write(samples);
      this.#mix();
    };
    const fail = (error: Error) => {
      console.error('[AudioMixer] Microphone error:', error.message);
      this.emit('error', error);
    };
    const warn = (warning: CaptureWarning) => {
      console.warn(`[AudioMixer] Microphone warning ${warning.code}: ${warning.detail}`);
      this.emit('warning', warning);
    };
    const stops = [
      this.#micCapture.on('data', write),
      this.#micCapture.on('error', fail),
      this.#micCapture.on('warning', warn),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  // ── The computer's sound ────────────────────────────────────────────────────────────────────────────────────

  async #startSystemAudio(config: AudioMixerConfig): Promise<void> {
    let lastError: unknown;
    for (let attempt = 1; attempt <= MAX_SYSTEM_AUDIO_START_ATTEMPTS; attempt++) {
      try {
        await this.#startSystemRecorder();
        this.#assertCurrent(config);
        console.log('[AudioMixer] System audio capture started');
        this.emit('systemAudioStateChange', true);
        return;
      } catch (error) {
        this.#assertCurrent(config);
        lastError = error;
        console.warn(
          `[AudioMixer] System audio start attempt ${attempt}/${MAX_SYSTEM_AUDIO_START_ATTEMPTS} failed:`,
          error instanceof Error ? error.message : error,
        );
        await this.#tearDownSystemRecorder();
        this.#assertCurrent(config);
      }
    }
    throw lastError ?? new Error('Failed to start system audio capture');
  }

  async #startSystemRecorder(): Promise<void> {
    this.#systemBuffer.clear();
    const firstSound = Promise.withResolvers<void>();
    // It may fail while nobody waits for it yet.
    firstSound.promise.catch(() => {});
    this.#firstSystemSound = firstSound;
    const recorder = this.#audio.createSystemAudioRecorder({
      sampleRate: SAMPLE_RATE,
      chunkDurationMs: CHUNK_DURATION_MS,
      mute: false,
    });
    this.#systemRecorder = recorder;

    let format: NativeAudioFormat | undefined;
    recorder.on('metadata', (metadata) => {
      format = metadata;
      console.log('[AudioMixer] System audio format:', JSON.stringify(metadata));
    });
    recorder.on('data', ({ data }) => {
      if (!format) return;
      let samples: AudioChunk;
      try {
        samples = readNativeFloat32Audio(data, format, 'System');
      } catch (error) {
        this.#handleSystemAudioFailure(error as Error);
        return;
      }
      if (samples.length === 0) return;
      firstSound.resolve();
      this.#systemBuffer.write(samples);
      if (isMicMuted(this.#config?.selectedDeviceId)) this.#mix();
    });
    recorder.on('error', (error) => this.#handleSystemAudioFailure(error));

    await recorder.start();
    if (!(await withTimeLimit(firstSound.promise, SYSTEM_AUDIO_START_TIMEOUT_MS))) {
      throw new Error(`Timed out waiting for system audio data after ${SYSTEM_AUDIO_START_TIMEOUT_MS}ms`);
    }
  }

  #handleSystemAudioFailure(error: Error): void {
    if (!this.#systemRecorder) return;
    void this.#tearDownSystemRecorder();
    this.#systemBuffer.clear();
    this.emit('systemAudioStateChange', false);
    if (!this.#isRunning) {
      this.#firstSystemSound?.reject(error);
    } else if (isMicMuted(this.#config?.selectedDeviceId)) {
      console.error('[AudioMixer] System audio failed, and the microphone is muted:', error.message);
      this.emit('error', error);
    } else {
      console.warn('[AudioMixer] System audio failed, continuing mic-only:', error.message);
      this.emit('warning', { code: 'system-audio-lost', detail: error.message });
    }
  }

  async #tearDownSystemRecorder(): Promise<void> {
    const recorder = this.#systemRecorder;
    this.#systemRecorder = undefined;
    if (!recorder) return;
    recorder.removeAllListeners();
    await recorder
      .stop()
      .catch((error) => console.error('[AudioMixer] Error stopping system recorder:', error));
  }

  // ── Mixing ──────────────────────────────────────────────────────────────────────────────────────────────────

  /** Runs when the source that sets the pace has said something: a timer would wake the core for nothing. */
  #mix(): void {
    const isMuted = isMicMuted(this.#config?.selectedDeviceId);
    while (this.#isRunning) {
      const chunk = isMuted ? this.#systemBuffer.read(CHUNK_SIZE) : this.#readMixed();
      if (!chunk) return;
      this.emit('audioChunk', chunk);
    }
  }

  /** The next of the microphone's sound, with what the computer played at that time. */
  #readMixed(): AudioChunk | undefined {
    // What came last into each buffer was heard just now, so their lengths tell how far apart their first samples are.
    let systemLag = this.#systemBuffer.getAvailable() - this.#micBuffer.getAvailable();
    const microphone = this.#micBuffer.read(CHUNK_SIZE);
    if (!microphone || systemLag <= -CHUNK_SIZE) return microphone;

    let system = this.#systemBuffer.read(CHUNK_SIZE);
    // Late sound catches up where it is silent, so that nothing is lost.
    while (system && systemLag > MAX_SYSTEM_LAG_SAMPLES && !isAudible(system)) {
      system = this.#systemBuffer.read(CHUNK_SIZE);
      systemLag -= CHUNK_SIZE;
    }
    return system ? mixChunks(microphone, system) : microphone;
  }

  async #cleanUp(): Promise<void> {
    this.#config = undefined;
    this.#firstSystemSound?.reject(new Error('The audio mixer was stopped while it started'));
    const stops: Promise<void>[] = [];
    if (this.#stopListening) {
      this.#stopListening();
      this.#stopListening = undefined;
      stops.push(this.#micCapture.stop());
    }
    if (this.#systemRecorder) {
      stops.push(this.#tearDownSystemRecorder());
      this.emit('systemAudioStateChange', false);
    }
    this.#micBuffer.clear();
    this.#systemBuffer.clear();
    await Promise.all(stops);
  }
}

/** Adds up two chunks of the same length, in the place of the first. */
function mixChunks(chunk: AudioChunk, other: AudioChunk): AudioChunk {
  for (let index = 0; index < chunk.length; index++) {
    const sum = (chunk[index] as number) + (other[index] as number);
    chunk[index] = Math.max(-1, Math.min(1, sum));
  }
  return chunk;
}

let shared: AudioMixerService | undefined;

/** The sound of the one recording that can run at a time. */
export function getAudioMixerService(): AudioMixerService {
  shared ??= new AudioMixerService(getAudioSystem(), getMicCaptureService());
  return shared;
}
