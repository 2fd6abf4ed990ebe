import { EventEmitter } from 'node:events';
import { CodedError } from '#shared/coded-error.ts';
import type { AudioRecorder, AudioRecorderEvents, MicrophoneRecorderOptions } from '../audio.ts';
import { onSoundChange } from './changes.ts';
import { SECOND_LOOK_MS } from './constants.ts';
import { getDefaultInputDevice } from './devices.ts';
import { listSoundObjects } from './pactl.ts';
import { formatOf, SoundStream } from './sound-stream.ts';
import { SteadySound } from './steady-sound.ts';

export class MicrophoneRecorder extends EventEmitter<AudioRecorderEvents> implements AudioRecorder {
  readonly #options: MicrophoneRecorderOptions;
  readonly #sound: SteadySound;
  #stream: SoundStream | undefined;
  /** The microphone that is heard: the one that was asked for, until the user moves the recording to another. */
  #source = '';
  #isOpen = false;
  #stopWatching: (() => void) | undefined;
  #isStopped = false;

  constructor(options: MicrophoneRecorderOptions) {
    super();
    this.#options = options;
    this.#sound = new SteadySound(options.sampleRate, (data) => this.emit('data', { data }));
  }

  async start(): Promise<void> {
    const source = this.#options.deviceId ?? (await getDefaultInputDevice());
    if (!source) throw new Error('No microphone is connected');
    if (this.#isStopped) throw new Error('The recorder was stopped while it started');
    this.#source = source;
    this.emit('metadata', formatOf(this.#options));
    this.#stream = new SoundStream({
      ...this.#options,
      source,
      onSound: (sound) => this.#sound.push(sound),
      onEnd: (reason) => this.#fail(reason),
    });
    await this.#stream.opened();
    this.#isOpen = true;
    if (!this.#isStopped) this.#stopWatching = onSoundChange(() => void this.#checkSource());
  }

  async stop(): Promise<void> {
    this.#isStopped = true;
    this.#stopWatching?.();
    this.#sound.stop();
    await this.#stream?.stop();
  }

  /** PulseAudio moves a recording to another microphone when its own is gone, and users may do so in its settings. */
  async #checkSource(isSecondLook = false): Promise<void> {
    const [recordings, sources] = await Promise.all([
      listSoundObjects('source-outputs'),
      listSoundObjects('sources'),
    ]).catch(() => [[], []]);
    const pid = String(this.#stream?.pid);
    const own = recordings.find(({ properties }) => properties['application.process.id'] === pid);
    const heard = sources.find(({ index }) => index === own?.fields.Source)?.fields.Name;
    // A recording that isn't listed has ended, and its stream says so itself.
    if (!own || heard === this.#source || this.#isStopped) return;
    if (!heard) {
      // PipeWire leaves it listening to nothing from 1.4 on. But one list may also be from before a change, the other from
      // after it: only what stays so is true.
      if (isSecondLook) this.#fail('its device is gone');
      else setTimeout(() => void this.#checkSource(true), SECOND_LOOK_MS).unref();
      return;
    }
    if (sources.some(({ fields }) => fields.Name === this.#source)) {
      this.#source = heard;
      this.emit('warning', `The system now records from ${heard}`);
    } else {
      this.#fail(`the sound server went over to ${heard}`);
    }
  }

  #fail(reason: string): void {
    // While it opens, `start` tells.
    if (!this.#isOpen || this.#isStopped) return;
    void this.stop();
    const error = new CodedError('sound_device_gone', `The microphone stopped unexpectedly: ${reason}`);
    if (this.listenerCount('error') > 0) this.emit('error', error);
  }
}
