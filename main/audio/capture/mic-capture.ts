import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { AudioRecorder, AudioSystem, NativeAudioFormat } from '#platform/audio/audio.ts';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { hasCode } from '#shared/coded-error.ts';
import { Emitter } from '#shared/emitter.ts';
import type { AudioDeviceInfo, CaptureWarning, MicDisconnection } from '#shared/recording/microphone.ts';
import { getAudioSystem } from './audio-system.ts';
import {
  CHUNK_DURATION_MS,
  DEAD_STREAM_AFTER_MS,
  MAX_BACKFILL_MS,
  MAX_START_ATTEMPTS,
  RECONNECT_POLL_MS,
  SILENCE_CHECK_INTERVAL_MS,
  SILENCE_WARNING_AFTER_MS,
  STALL_AFTER_MS,
  STALL_CHECK_INTERVAL_MS,
  START_RETRY_DELAY_MS,
  STARTUP_AUDIO_TIMEOUT_MS,
  SUSPEND_GAP_MS,
} from './capture-constants.ts';
import { isAudible, readNativeFloat32Audio } from './native-audio.ts';
import { SilenceWriter } from './silence-writer.ts';

export interface MicCaptureEvents {
  start: undefined;
  stop: undefined;
  /** Sound, or silence in the place of a microphone that is gone. */
  data: AudioChunk;
  warning: CaptureWarning;
  /** Nothing more can be recorded. */
  error: Error;
}

/** From a start to its stop. What still runs for an earlier one finds that it is no longer `#session`. */
interface CaptureSession {
  /** None when there was no microphone to name: only the user's pick brings sound back then. */
  device: { id: string; name: string | null } | null;
  isRunning: boolean;
  /** Fulfilled by the first sound of the recorder that is being started, rejected when there won't be any. */
  firstSound: PromiseWithResolvers<void> | undefined;
  timers: NodeJS.Timeout[];
  reconnectPoll: NodeJS.Timeout | undefined;
  reconnectAttempt: Promise<void> | undefined;
  silence: SilenceWriter | undefined;
  /** All by the clock of `performance`, which no change of the system's time moves. */
  lastDataAt: number;
  lastStallCheckAt: number;
  /** A sound server that hangs answers late, and shall not be asked again meanwhile. */
  isLookingForDevice: boolean;
  lastAudibleAt: number;
  silenceWarned: boolean;
}

/**
 * One microphone as a stream that is as long as the time it runs, whatever happens to the device. While the device
 * is gone the stream is silent; it goes on with the same device or with one that the user picks, never with another.
 */
export class MicCaptureService extends Emitter<MicCaptureEvents> {
  readonly #audio: AudioSystem;
  #session: CaptureSession | undefined;
  #starting: Promise<void> | undefined;
  #recorder: AudioRecorder | undefined;
  #disconnection: MicDisconnection | null = null;

  constructor(audio: AudioSystem) {
    super();
    this.#audio = audio;
  }

  isCapturing(): boolean {
    return this.#session?.isRunning ?? false;
  }

  getDisconnection(): MicDisconnection | null {
    return this.#disconnection;
  }

  getDefaultDeviceId(): Promise<string | null> {
    return this.#audio.getDefaultInputDevice();
  }

  async listDevices(): Promise<AudioDeviceInfo[]> {
    return (await this.#audio.listAudioDevices()).filter(({ isInput }) => isInput);
  }

  /** Completes once sound flows. Without an id, or with "default", it is the system's default microphone. */
  start(deviceId?: string | null): Promise<void> {
    if (this.isCapturing()) {
      console.log('[MicCapture] Already running');
      return Promise.resolve();
    }
    if (this.#starting) return this.#starting;
    const starting = this.#start(deviceId && deviceId !== 'default' ? deviceId : undefined).finally(() => {
      if (this.#starting === starting) this.#starting = undefined;
    });
    this.#starting = starting;
    return starting;
  }

  /** Ends a start too that is still under way; that start then fails. */
  async stop(): Promise<void> {
    const session = this.#session;
    if (!session) {
      console.log('[MicCapture] Not running');
      return;
    }
    this.#starting = undefined;
    const wasRunning = session.isRunning;
    const stopped = this.#tearDownRecorder();
    this.#cleanUp(session);
    await stopped;
    if (wasRunning) this.emit('stop', undefined);
  }

  async #start(deviceId: string | undefined): Promise<void> {
    const now = performance.now();
    const session: CaptureSession = {
      device: null,
      isRunning: false,
      firstSound: undefined,
      timers: [],
      reconnectPoll: undefined,
      reconnectAttempt: undefined,
      silence: undefined,
      lastDataAt: now,
      lastStallCheckAt: now,
      isLookingForDevice: false,
      lastAudibleAt: now,
      silenceWarned: false,
    };
    this.#session = session;
    try {
      await this.#askPermission();
      await this.#startRecorderWithRecovery(session, deviceId);
    } catch (error) {
      if (session === this.#session) this.#cleanUp(session);
      throw error;
    }
    session.isRunning = true;
    session.lastDataAt = session.lastStallCheckAt = session.lastAudibleAt = performance.now();
    session.timers = [
      setInterval(() => this.#checkSilence(session), SILENCE_CHECK_INTERVAL_MS),
      setInterval(() => void this.#checkStall(session), STALL_CHECK_INTERVAL_MS),
    ];
    this.emit('start', undefined);
  }

  async #askPermission(): Promise<void> {
    const status = this.#audio.getMicrophonePermissionStatus();
    if (status === 'denied') {
      throw new Error('Microphone permission denied. Please grant microphone access in System Settings.');
    }
    if (status === 'unknown' && !(await this.#audio.requestMicrophonePermission())) {
      throw new Error(
        'Microphone permission not granted. Please grant microphone access in System Settings.',
      );
    }
  }

  async #startRecorderWithRecovery(session: CaptureSession, requestedId: string | undefined): Promise<void> {
    let candidate = requestedId;
    if (candidate && !(await this.#listed()).some(({ id }) => id === candidate)) {
      this.#warn('mic-fallback', `Microphone ${candidate} is not connected; using the system default input`);
      candidate = undefined;
    }
    let lastError: unknown;
    for (let attempt = 1; attempt <= MAX_START_ATTEMPTS; attempt++) {
      if (attempt > 1) await new Promise((resolve) => setTimeout(resolve, START_RETRY_DELAY_MS));
      this.#assertCurrent(session);
      try {
        const inputs = await this.#listed();
        const id = candidate ?? inputs.find(({ isDefault }) => isDefault)?.id;
        const name = inputs.find((device) => device.id === id)?.name ?? null;
        await this.#startRecorder(session, id);
        session.device = id ? { id, name } : null;
        return;
      } catch (error) {
        this.#assertCurrent(session);
        lastError = error;
        const message = messageOf(error);
        console.warn(`[MicCapture] Start attempt ${attempt}/${MAX_START_ATTEMPTS} failed: ${message}`);
        void this.#tearDownRecorder();
        if (candidate) {
          this.#warn(
            'mic-fallback',
            `Microphone ${candidate} failed to start (${message}); using the system default input`,
          );
          candidate = undefined;
        }
      }
    }
    throw lastError ?? new Error('Failed to start microphone capture');
  }

  #assertCurrent(session: CaptureSession): void {
    if (session !== this.#session) throw new Error('Microphone capture was stopped while it started');
  }

  async #startRecorder(session: CaptureSession, deviceId: string | undefined): Promise<void> {
    this.#assertCurrent(session);
    const recorder = this.#audio.createMicrophoneRecorder({
      sampleRate: SAMPLE_RATE,
      chunkDurationMs: CHUNK_DURATION_MS,
      stereo: false,
      gain: 1,
      ...(deviceId && { deviceId }),
    });
    this.#recorder = recorder;
    const firstSound = Promise.withResolvers<void>();
    // It may fail while nobody waits for it yet.
    firstSound.promise.catch(() => {});
    session.firstSound = firstSound;

    let format: NativeAudioFormat | undefined;
    recorder.on('metadata', (metadata) => {
      format = metadata;
      console.log('[MicCapture] Audio format:', JSON.stringify(metadata));
    });
    recorder.on('data', ({ data }) => {
      if (format) this.#receive(session, data, format);
    });
    recorder.on('warning', (text) => {
      console.warn(`[MicCapture] ${text}`);
      this.#warn('mic-rerouted', text);
    });
    recorder.on('error', (error) => this.#recorderFailed(session, error));

    await recorder.start();
    if (!(await withTimeLimit(firstSound.promise, STARTUP_AUDIO_TIMEOUT_MS))) {
      throw new Error(`Timed out waiting for microphone audio data after ${STARTUP_AUDIO_TIMEOUT_MS}ms`);
    }
    session.firstSound = undefined;
  }

  #receive(session: CaptureSession, data: Uint8Array, format: NativeAudioFormat): void {
    let samples: AudioChunk;
    try {
      samples = readNativeFloat32Audio(data, format, 'Microphone');
    } catch (error) {
      console.error('[MicCapture] Unusable audio:', error);
      this.#fail(error);
      return;
    }
    if (samples.length === 0) return;
    session.silence?.stop();
    session.silence = undefined;
    session.lastDataAt = performance.now();
    session.firstSound?.resolve();
    if (isAudible(samples)) {
      session.lastAudibleAt = session.lastDataAt;
      session.silenceWarned = false;
    }
    this.emit('data', samples);
  }

  #recorderFailed(session: CaptureSession, error: Error): void {
    console.error('[MicCapture] Recorder error:', error.message);
    if (session.firstSound) {
      // The start or the reconnection under way ends with it, and decides what comes next.
      session.firstSound.reject(error);
    } else if (session.isRunning && hasCode(error, 'sound_device_gone')) {
      this.#holdForDevice(session, error);
    } else if (!this.#disconnection) {
      this.#fail(error);
    }
  }

  // ── A microphone that is gone ───────────────────────────────────────────────────────────────────────────────

  #holdForDevice(session: CaptureSession, cause: Error): void {
    if (this.#disconnection) return;
    this.#disconnection = { since: Date.now(), deviceName: session.device?.name ?? null };
    console.warn('[MicCapture] The microphone is gone; recording silence until it returns');
    this.#fillSilence(session);
    void this.#tearDownRecorder();
    session.reconnectPoll = setInterval(() => void this.#tryReconnect(session), RECONNECT_POLL_MS);
    this.#warn('mic-disconnected', cause.message);
  }

  /** From the last real sound on, unless the machine slept since then. */
  #fillSilence(session: CaptureSession): void {
    const now = performance.now();
    const justWoke = now - session.lastStallCheckAt > SUSPEND_GAP_MS;
    // The first chunk after the silence will hold what was heard before it came.
    const since = CHUNK_DURATION_MS + (justWoke ? now : Math.max(session.lastDataAt, now - MAX_BACKFILL_MS));
    session.silence ??= new SilenceWriter(since, (silence) => this.emit('data', silence));
  }

  /** There is one attempt at a time; a further one returns at once. */
  async #tryReconnect(session: CaptureSession, picked?: AudioDeviceInfo): Promise<void> {
    if (!this.#disconnection || session !== this.#session || session.reconnectAttempt) return;
    session.reconnectAttempt = (async () => {
      const device = picked ?? (await this.#findCaptureDevice(session));
      if (device && session === this.#session) await this.#reconnectTo(session, device);
    })();
    await session.reconnectAttempt;
    session.reconnectAttempt = undefined;
  }

  async #reconnectTo(session: CaptureSession, { id, name }: AudioDeviceInfo): Promise<void> {
    try {
      await this.#startRecorder(session, id);
    } catch (error) {
      if (session !== this.#session) return;
      console.warn(`[MicCapture] Reconnect to ${id} failed, retrying:`, messageOf(error));
      session.firstSound = undefined;
      void this.#tearDownRecorder();
      // Sound that came for a moment has ended the silence.
      this.#fillSilence(session);
      return;
    }
    if (session !== this.#session) return;
    session.device = { id, name };
    clearInterval(session.reconnectPoll);
    this.#disconnection = null;
    session.lastAudibleAt = performance.now();
    session.silenceWarned = false;
    this.#warn('mic-reconnected', `Capture resumed on ${id}`);
  }

  /** Goes on with another microphone while the recording's own is gone. Whether sound flows again. */
  async useDevice(deviceId: string): Promise<boolean> {
    const session = this.#session;
    if (!session || !this.#disconnection) return false;
    const picked = (await this.#listed()).find(({ id }) => id === deviceId);
    while (session.reconnectAttempt) await session.reconnectAttempt;
    if (picked) await this.#tryReconnect(session, picked);
    return session === this.#session && !this.#disconnection;
  }

  /** The same device, also when it was plugged in elsewhere and so got another id. */
  async #findCaptureDevice({ device }: CaptureSession): Promise<AudioDeviceInfo | undefined> {
    if (!device) return undefined;
    const inputs = await this.#listed();
    const sameName = device.name === null ? [] : inputs.filter(({ name }) => name === device.name);
    return inputs.find(({ id }) => id === device.id) ?? (sameName.length === 1 ? sameName[0] : undefined);
  }

  /** While the sound server is away there are no devices. Whoever starts a recorder then hears why it fails. */
  #listed(): Promise<AudioDeviceInfo[]> {
    return this.listDevices().catch(() => []);
  }

  // ── Watchdogs ───────────────────────────────────────────────────────────────────────────────────────────────

  async #checkStall(session: CaptureSession): Promise<void> {
    const now = performance.now();
    if (now - session.lastStallCheckAt > SUSPEND_GAP_MS) session.lastDataAt = now;
    session.lastStallCheckAt = now;
    const { lastDataAt } = session;
    const quietMs = Math.round(now - lastDataAt);
    if (this.#disconnection || session.isLookingForDevice || quietMs < STALL_AFTER_MS) return;
    if (quietMs < DEAD_STREAM_AFTER_MS) {
      session.isLookingForDevice = true;
      const device = await this.#findCaptureDevice(session);
      session.isLookingForDevice = false;
      if (device) return;
    }
    // Sound may have come, or the capture ended, while the devices were listed.
    if (session !== this.#session || session.lastDataAt !== lastDataAt) return;
    this.#holdForDevice(session, new Error(`Microphone stopped delivering audio for ${quietMs}ms`));
  }

  #checkSilence(session: CaptureSession): void {
    if (session.silenceWarned || this.#disconnection) return;
    const silentMs = performance.now() - session.lastAudibleAt;
    if (silentMs < SILENCE_WARNING_AFTER_MS) return;
    session.silenceWarned = true;
    this.#warn('mic-silent', `No microphone signal for ${Math.round(silentMs / 1000)}s`);
  }

  #warn(code: CaptureWarning['code'], detail: string): void {
    this.emit('warning', { code, detail });
  }

  #fail(error: unknown): void {
    this.emit('error', error instanceof Error ? error : new Error(String(error)));
  }

  // ── The end ─────────────────────────────────────────────────────────────────────────────────────────────────

  async #tearDownRecorder(): Promise<void> {
    const recorder = this.#recorder;
    this.#recorder = undefined;
    if (!recorder) return;
    recorder.removeAllListeners();
    await recorder
      .stop()
      .catch((error) => console.warn('[MicCapture] Recorder stop failed:', messageOf(error)));
  }

  #cleanUp(session: CaptureSession): void {
    void this.#tearDownRecorder();
    session.isRunning = false;
    for (const timer of session.timers) clearInterval(timer);
    clearInterval(session.reconnectPoll);
    session.silence?.stop();
    session.silence = undefined;
    session.firstSound?.reject(new Error('Microphone capture was stopped while it started'));
    this.#session = undefined;
    this.#disconnection = null;
  }
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

let shared: MicCaptureService | undefined;

/**
 * The microphone of recordings. Whoever else listens makes a `MicCaptureService` of its own: the system gives one
 * microphone to as many as ask, so nobody gets another's device or ends another's sound.
 */
export function getMicCaptureService(): MicCaptureService {
  shared ??= new MicCaptureService(getAudioSystem());
  return shared;
}
