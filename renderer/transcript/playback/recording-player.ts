export const PLAYBACK_RATES: readonly number[] = [0.5, 0.75, 1, 1.25, 1.5, 2];

export interface PlayerState {
  isPlaying: boolean;
  /** On the recording's own timeline, which is the transcript's too. */
  currentTimeMs: number;
  /** 0 until the recording is loaded. */
  durationMs: number;
  isLoading: boolean;
  /** Shown as it is. */
  error: string | null;
  /** Nothing is wrong: the recording has yet to come, as while somebody else still records. */
  isAwaited: boolean;
  playbackRate: number;
}

const AT_REST = {
  isPlaying: false,
  currentTimeMs: 0,
  durationMs: 0,
  isLoading: false,
  error: null,
  isAwaited: false,
};

/** Plays one recording at a time. The chosen speed outlives the recording. */
export class RecordingPlayer {
  readonly #listeners = new Set<() => void>();
  #state: PlayerState = { ...AT_REST, playbackRate: 1 };
  #media: HTMLAudioElement | undefined;
  /** Runs before it starts and before it jumps: only one thing at a time is to be heard. */
  beforeActivation: (() => void) | undefined;

  readonly getState = (): PlayerState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  #update(change: Partial<PlayerState>): void {
    this.#state = { ...this.#state, ...change };
    for (const listener of this.#listeners) listener();
  }

  /** Its address is still being asked for. */
  awaitAddress(): void {
    this.unload();
    this.#update({ isLoading: true });
  }

  fail(error: string, { isAwaited = false } = {}): void {
    this.#update({ isLoading: false, isPlaying: false, error, isAwaited });
  }

  load(address: string): void {
    this.unload();
    const media = new Audio();
    this.#media = media;
    media.preload = 'metadata';
    media.defaultPlaybackRate = this.#state.playbackRate;
    // A player that has made way may still have something to say.
    const hear = (event: string, report: () => void) =>
      media.addEventListener(event, () => {
        if (this.#media === media) report();
      });
    hear('timeupdate', () => this.#update({ currentTimeMs: media.currentTime * 1000 }));
    hear('durationchange', () => this.#hearDuration(media.duration));
    hear('loadedmetadata', () => this.#update({ isLoading: false }));
    hear('ended', () => {
      media.currentTime = 0;
      this.#update({ isPlaying: false, currentTimeMs: 0 });
    });
    hear('error', () => this.fail('Audio playback error'));
    this.#update({ isLoading: true });
    media.src = address;
  }

  /** The same recording, of which there is more or less now: goes on where it was. */
  replace(address: string): void {
    const { currentTimeMs, isPlaying } = this.#state;
    this.load(address);
    if (!this.#media || currentTimeMs === 0) return;
    this.#media.currentTime = currentTimeMs / 1000;
    this.#update({ currentTimeMs });
    if (isPlaying) void this.#play();
  }

  #hearDuration(seconds: number): void {
    if (Number.isFinite(seconds)) this.#update({ durationMs: seconds * 1000 });
  }

  unload(): void {
    const media = this.#media;
    this.#media = undefined;
    if (media) {
      media.pause();
      // Else it goes on loading a long recording.
      media.removeAttribute('src');
      media.load();
    }
    this.#update(AT_REST);
  }

  readonly togglePlay = (): void => {
    if (this.#state.isPlaying) this.pause();
    else void this.#play();
  };

  readonly pause = (): void => {
    this.#media?.pause();
    if (this.#state.isPlaying) this.#update({ isPlaying: false });
  };

  readonly seekTo = (ms: number): void => {
    if (!this.#media) return;
    this.beforeActivation?.();
    this.#media.currentTime = ms / 1000;
    this.#update({ currentTimeMs: ms });
  };

  readonly seekAndPlay = (ms: number): void => {
    this.seekTo(ms);
    if (!this.#state.isPlaying) void this.#play();
  };

  readonly cyclePlaybackRate = (): void => {
    const place = PLAYBACK_RATES.indexOf(this.#state.playbackRate);
    const playbackRate = PLAYBACK_RATES[(place + 1) % PLAYBACK_RATES.length] ?? 1;
    if (this.#media) {
      this.#media.defaultPlaybackRate = playbackRate;
      this.#media.playbackRate = playbackRate;
    }
    this.#update({ playbackRate });
  };

  async #play(): Promise<void> {
    const media = this.#media;
    if (!media) return;
    this.beforeActivation?.();
    try {
      await media.play();
    } catch (error) {
      console.error('[useTranscriptWithAudio] Play failed:', error);
      return;
    }
    if (this.#media === media && !media.paused) this.#update({ isPlaying: true });
  }
}
