import type { AudioLevelEvent } from '#bridge/contract/transcription.ts';

export const BAR_COUNT = 40;
const EVENTS_PER_BAR = 2;
/** Each bar is drawn against the loudest sound of late, which is forgotten by this much a bar. */
const PEAK_DECAY = 0.985;
/** The noise of an empty room doesn't fill the bars. */
const MIN_PEAK = 0.02;

interface Bar {
  /** 0 to 1. */
  level: number;
  isSpeech: boolean;
}

const EMPTY_BAR: Bar = { level: 0, isSpeech: false };

/** Turns what the microphone hears into bars, the newest last. */
export class LevelBars {
  #bars: readonly Bar[] = Array.from({ length: BAR_COUNT }, () => EMPTY_BAR);
  #waiting: Bar | null = null;
  #heard = { level: 0, isSpeech: false, events: 0 };
  #peak = MIN_PEAK;

  /** True when a bar is complete and waits to be drawn. */
  take({ level, isSpeech }: AudioLevelEvent): boolean {
    const heard = this.#heard;
    heard.level = Math.max(heard.level, level);
    heard.isSpeech ||= isSpeech;
    heard.events++;
    if (heard.events < EVENTS_PER_BAR) return false;
    this.#peak = Math.max(heard.level, this.#peak * PEAK_DECAY, MIN_PEAK);
    this.#waiting = { level: Math.min(1, heard.level / this.#peak), isSpeech: heard.isSpeech };
    this.#heard = { level: 0, isSpeech: false, events: 0 };
    return true;
  }

  /** What is to be drawn now. */
  next(): readonly Bar[] {
    if (this.#waiting) this.#bars = [...this.#bars.slice(1), this.#waiting];
    this.#waiting = null;
    return this.#bars;
  }
}
