/*
 * Plays a machine's sound devices in memory. A test hands `system` to the code it tries, changes
 * `microphones` and `broken` on the same object, and takes the recorder made last from
 * `microphone` or `computer`. That recorder turns `say` into a `data` event. The methods of
 * `system` look at the object when they are called, so a change counts from the next call on.
 */
import { EventEmitter } from 'node:events';
import type { AudioRecorder, AudioRecorderEvents, AudioSystem } from '#platform/audio/audio.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

/** For tests that need hours, or a device that fails at the right moment: a sound server that does as it is told. */
export interface TestAudioSystem {
  readonly system: AudioSystem;
  /** The microphones that are plugged in, by id. The first one is the default. */
  microphones: Record<string, string>;
  /** Those whose recorders fail to start. */
  readonly broken: Set<string>;
  /**
   * Undefined until a recorder is asked for, and replaced by the next one, so a test reads it
   * again after a restart.
   */
  microphone: TestRecorder | undefined;
  computer: TestRecorder | undefined;
}

/**
 * Events reach their listeners before `say` returns. Listeners must be attached before `start`,
 * because `metadata` goes out during that call.
 */
export class TestRecorder extends EventEmitter<AudioRecorderEvents> implements AudioRecorder {
  readonly deviceId: string | undefined;
  readonly #isBroken: boolean;

  constructor(deviceId?: string, isBroken = false) {
    super();
    this.deviceId = deviceId;
    this.#isBroken = isBroken;
  }

  async start(): Promise<void> {
    // In an async method this rejects the promise, and no `metadata` is sent.
    if (this.#isBroken) throw new Error('No such entity');
    this.emit('metadata', {
      sampleRate: SAMPLE_RATE,
      channelsPerFrame: 1,
      bitsPerChannel: 32,
      isFloat: true,
      encoding: 'float32le',
    });
  }

  async stop(): Promise<void> {}

  /**
   * Each sample has the value `loudness`, which is thus also the peak. 250 ms make a quarter of
   * `SAMPLE_RATE` samples; a fraction of a sample is dropped.
   */
  say(milliseconds: number, loudness = 0.5): void {
    const samples = new Float32Array((milliseconds * SAMPLE_RATE) / 1000).fill(loudness);
    this.emit('data', { data: new Uint8Array(samples.buffer) });
  }
}

export function createTestAudioSystem(): TestAudioSystem {
  const test: TestAudioSystem = {
    microphones: { desk: 'Desk microphone', headset: 'Headset' },
    broken: new Set(),
    microphone: undefined,
    computer: undefined,
    system: {
      // The default is the first key. JavaScript puts keys that are whole numbers first, in
      // ascending order, whatever the order they were added in.
      listAudioDevices: async () =>
        Object.entries(test.microphones).map(([id, name], index) => ({
          ...{ id, name, isInput: true, isOutput: false, isDefault: index === 0 },
          ...{ sampleRate: 48_000, channelCount: 1, manufacturer: '' },
        })),
      // The listener is not kept, so plugging something in or out is not announced.
      onDevicesChanged: () => () => {},
      getDefaultInputDevice: async () => Object.keys(test.microphones)[0] ?? null,
      getMicrophonePermissionStatus: () => 'authorized',
      requestMicrophonePermission: async () => true,
      isSystemAudioPermissionAvailable: () => false,
      getSystemAudioPermissionStatus: () => 'authorized',
      requestSystemAudioPermission: async () => true,
      openSystemSettings: async () => false,
      createMicrophoneRecorder({ deviceId }) {
        // Decided when the recorder is made: a later change to `broken` leaves it as it is. An id
        // that is missing or empty fails too, but one that isn't in `microphones` starts.
        const isBroken = !deviceId || test.broken.has(deviceId);
        test.microphone = new TestRecorder(deviceId, isBroken);
        return test.microphone;
      },
      createSystemAudioRecorder() {
        test.computer = new TestRecorder();
        return test.computer;
      },
      createMicrophoneActivityMonitor() {
        throw new Error('Nobody else is there');
      },
      isSpeechRecognitionAvailable: () => false,
      startSpeechRecognition: () => null,
    },
  };
  return test;
}
