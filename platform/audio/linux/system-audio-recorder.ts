import { EventEmitter } from 'node:events';
import { CodedError } from '#shared/coded-error.ts';
import type { AudioRecorder, AudioRecorderEvents, SystemAudioRecorderOptions } from '../audio.ts';
import { onSoundChange } from './changes.ts';
import { LOST_OUTPUT_TIMEOUT_MS, OUTPUT_SEARCH_INTERVAL_MS, SILENCE_INTERVAL_MS } from './constants.ts';
import { defaultDevices } from './pactl.ts';
import { formatOf, SoundStream } from './sound-stream.ts';
import { SteadySound } from './steady-sound.ts';

/** Hears the default output, and goes with it when it changes: a stream by itself would stay with the old one. */
export class SystemAudioRecorder extends EventEmitter<AudioRecorderEvents> implements AudioRecorder {
  readonly #options: SystemAudioRecorderOptions;
  readonly #sound: SteadySound;
  #stream: SoundStream | undefined;
  /** That of a new output; the old one is heard until this one sounds. */
  #next: SoundStream | undefined;
  #following: Promise<void> = Promise.resolve();
  /** While nothing is heard. */
  #search: NodeJS.Timeout[] = [];
  #stopWatching: (() => void) | undefined;
  #isStopped = false;

  constructor(options: SystemAudioRecorderOptions) {
    super();
    this.#options = options;
    this.#sound = new SteadySound(options.sampleRate, (data) => this.emit('data', { data }));
  }

  async start(): Promise<void> {
    this.emit('metadata', formatOf(this.#options));
    await this.#hearDefaultOutput();
    if (!this.#isStopped) this.#stopWatching = onSoundChange(() => this.#follow());
  }

  async stop(): Promise<void> {
    this.#isStopped = true;
    this.#stopWatching?.();
    this.#endSearch();
    this.#sound.stop();
    await Promise.all([this.#stream?.stop(), this.#next?.stop()]);
  }

  #follow(): void {
    this.#following = this.#following
      .then(() => this.#hearDefaultOutput())
      // The old output is heard on, or the lack of any ends the recorder soon.
      .catch((error: Error) => console.warn(`[Audio] The output can’t be recorded: ${error.message}`));
  }

  async #hearDefaultOutput(): Promise<void> {
    const { sink } = await defaultDevices();
    if (!sink) throw new Error('The computer has no sound output');
    const source = `${sink}.monitor`;
    if (this.#isStopped || this.#next?.source === source) return;
    void this.#next?.stop();
    this.#next = undefined;
    if (this.#stream?.source === source) return;

    const stream: SoundStream = new SoundStream({
      ...this.#options,
      source,
      onSound: (sound) => {
        if (stream === this.#next) this.#goOver(stream);
        if (stream === this.#stream) this.#sound.push(sound);
      },
      onEnd: (reason) => {
        if (stream === this.#next) this.#next = undefined;
        if (stream === this.#stream) this.#lose(reason);
      },
    });
    this.#next = stream;
    await stream.opened();
  }

  #goOver(stream: SoundStream): void {
    void this.#stream?.stop();
    this.#stream = stream;
    this.#next = undefined;
    this.#endSearch();
  }

  #endSearch(): void {
    for (const timer of this.#search.splice(0)) clearInterval(timer);
  }

  /** A sound server that fails is back within seconds, but its outputs come one after the other. */
  #lose(reason: string): void {
    this.#stream = undefined;
    const giveUp = () => {
      void this.stop();
      const error = new CodedError(
        'sound_device_gone',
        `The computer's sound stopped unexpectedly: ${reason}`,
      );
      if (this.listenerCount('error') > 0) this.emit('error', error);
    };
    this.#search = [
      setInterval(() => this.#sound.goOnSilently(), SILENCE_INTERVAL_MS),
      setInterval(() => this.#follow(), OUTPUT_SEARCH_INTERVAL_MS),
      setTimeout(giveUp, LOST_OUTPUT_TIMEOUT_MS),
    ];
    this.#follow();
  }
}
