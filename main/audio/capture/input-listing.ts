import type { AudioInputs } from '#bridge/contract/audio-devices.ts';
import { type AudioSystem, NoSoundServerError } from '#platform/audio/audio.ts';

/** Nobody shows a choice of microphones any more when nobody has asked for so long. */
const UNUSED_MS = 15_000;
/** A change in the first moments of watching may go unnoticed. */
const WATCH_START_MS = 3000;

/**
 * The microphones, for windows: they ask every few seconds as long as they show them, and each real look takes several
 * programs. So the list is kept until something changes.
 */
export class InputListing {
  readonly #audio: AudioSystem;
  #kept: Promise<AudioInputs> | null = null;
  #watch: { since: number; stop: () => void } | null = null;
  #unused: NodeJS.Timeout | undefined;

  constructor(audio: AudioSystem) {
    this.#audio = audio;
  }

  list(): Promise<AudioInputs> {
    clearTimeout(this.#unused);
    this.#unused = setTimeout(() => this.#stopWatching(), UNUSED_MS).unref();
    this.#watch ??= {
      since: performance.now(),
      stop: this.#audio.onDevicesChanged(() => {
        this.#kept = null;
      }),
    };
    if (this.#kept) return this.#kept;
    const inputs = this.#read();
    if (performance.now() - this.#watch.since > WATCH_START_MS) this.#kept = inputs;
    return inputs;
  }

  #stopWatching(): void {
    this.#watch?.stop();
    this.#watch = this.#kept = null;
  }

  async #read(): Promise<AudioInputs> {
    try {
      const devices = (await this.#audio.listAudioDevices()).filter(({ isInput }) => isInput);
      return { devices, defaultDeviceId: devices.find(({ isDefault }) => isDefault)?.id ?? null };
    } catch (error) {
      // No error of Orvo's, and so none to report: the machine may have no sound at all.
      console.warn('[Audio Devices] Error listing devices:', error instanceof Error ? error.message : error);
      // A sound server that only hung tells of no change once it answers again.
      if (!(error instanceof NoSoundServerError)) this.#kept = null;
      return { devices: [], defaultDeviceId: null };
    }
  }
}
