import type { AudioLevelEvent } from '#bridge/contract/transcription.ts';

/** Each change costs a picture of the whole window: three a second are enough to see that something is heard. */
const EVENTS_PER_SAMPLE = 5;
const PEAK_DECAY = 0.96;
/** The noise of an empty room doesn't fill the bars. */
const MIN_PEAK = 0.02;
const ACTIVITY_FLOOR = 0.01;

/** Turns what the microphone hears into the levels of the chip's bars, 0 to 1, the newest last. */
export class ChipLevels {
  levels: readonly number[] = [0.35, 0.7, 0.35];
  #peak = MIN_PEAK;
  #heard = { loudest: 0, isSpeech: false, events: 0 };

  /** Whether there are new levels. */
  take({ level, isSpeech }: AudioLevelEvent): boolean {
    const heard = this.#heard;
    heard.loudest = Math.max(heard.loudest, level);
    heard.isSpeech ||= isSpeech;
    heard.events++;
    if (heard.events < EVENTS_PER_SAMPLE) return false;
    const { loudest } = heard;
    this.#peak = Math.max(loudest, this.#peak * PEAK_DECAY, MIN_PEAK);
    const isSound = heard.isSpeech || loudest >= ACTIVITY_FLOOR;
    this.levels = [...this.levels.slice(1), isSound ? Math.min(1, loudest / this.#peak) : 0];
    this.#heard = { loudest: 0, isSpeech: false, events: 0 };
    return true;
  }
}
