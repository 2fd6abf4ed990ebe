import type { EventEmitter } from 'node:events';
import type { AudioDeviceInfo } from '#shared/recording/microphone.ts';

/**
 * What Orvo needs of a machine's sound, and nothing of how one gives it. The adapter in `linux/` does the real thing.
 *
 * Recorders hand over what they hear as 32-bit floats, one channel, 16,000 samples a second, in chunks of whole
 * samples that leave no gap: silence is sound too. They never go over to another device by themselves.
 */
export interface AudioSystem {
  /** Rejects when there is no sound server (`NoSoundServerError`), or when it hangs. */
  listAudioDevices(): Promise<AudioDeviceInfo[]>;
  /** The default microphone's id; null when there is no microphone. Rejects when there is no sound server. */
  getDefaultInputDevice(): Promise<string | null>;
  /** Calls `listener` shortly after devices or defaults may have changed; answers what ends that. */
  onDevicesChanged(listener: () => void): () => void;

  getMicrophonePermissionStatus(): PermissionStatus;
  /** Asks the user where the system does so; whether Orvo may listen then. */
  requestMicrophonePermission(): Promise<boolean>;
  /** Whether the system has a permission of its own for recording what the computer plays. */
  isSystemAudioPermissionAvailable(): boolean;
  getSystemAudioPermissionStatus(): PermissionStatus;
  requestSystemAudioPermission(): Promise<boolean>;
  /** Opens the system's own settings for sound and privacy; false when none could be opened. */
  openSystemSettings(): Promise<boolean>;

  createMicrophoneRecorder(options: MicrophoneRecorderOptions): AudioRecorder;
  /** Records what the computer plays, wherever it plays it: also after headphones were plugged in. */
  createSystemAudioRecorder(options: SystemAudioRecorderOptions): AudioRecorder;
  createMicrophoneActivityMonitor(options: { scope: 'all' }): MicrophoneActivityMonitor;
  isSpeechRecognitionAvailable(): boolean;
  /** The system's own speech recognition; null where it has none for this language. */
  startSpeechRecognition(
    language: string,
    onEvent: (event: SpeechRecognitionEvent) => void,
  ): SpeechRecognitionSession | null;
}

/** Nobody answers for the machine's sound. `onDevicesChanged` tells when somebody does. */
export class NoSoundServerError extends Error {
  override readonly name = 'NoSoundServerError';
}

/** `unknown`: the user was not asked yet. */
export type PermissionStatus = 'authorized' | 'denied' | 'unknown';

export interface MicrophoneRecorderOptions {
  sampleRate: number;
  chunkDurationMs: number;
  stereo: false;
  gain: 1;
  /** The default microphone at the moment of the start when absent. */
  deviceId?: string;
}

export interface SystemAudioRecorderOptions {
  sampleRate: number;
  chunkDurationMs: number;
  /** Whether the user stops hearing what is recorded. */
  mute: false;
}

export interface NativeAudioFormat {
  sampleRate: number;
  channelsPerFrame: number;
  bitsPerChannel: number;
  isFloat: boolean;
  encoding: string;
}

export interface AudioRecorderEvents {
  /** Comes before the first chunk. */
  metadata: [NativeAudioFormat];
  data: [{ data: Uint8Array }];
  /** Ends the recorder. Its code is "sound_device_gone" when the device or the sound server went away. */
  error: [Error];
  /** The system now records from another microphone, because somebody told it to. */
  warning: [string];
}

export interface AudioRecorder extends EventEmitter<AudioRecorderEvents> {
  /** Rejects with the sound server's reason when it refuses. */
  start(): Promise<void>;
  stop(): Promise<void>;
}

export interface MicrophoneUser {
  /** The program's short name, as in "firefox". */
  name: string;
  /** The system's identifier of the application, where there is one. */
  bundleId?: string;
}

/** Tells which other programs listen to a microphone, at each change. Orvo's own recordings and windows don't count. */
export interface MicrophoneActivityMonitor
  extends EventEmitter<{ change: [isActive: boolean, users: MicrophoneUser[]]; error: [Error] }> {
  start(): void;
  stop(): void;
  isRunning(): boolean;
}

export type SpeechRecognitionEvent =
  | { type: 'partial' | 'final'; text: string }
  | { type: 'error'; message: string }
  /** The last one. */
  | { type: 'done' };

export interface SpeechRecognitionSession {
  push(samples: Float32Array): void;
  /** No more sound comes: the last results follow, then `done`. */
  finish(): void;
  cancel(): void;
}
