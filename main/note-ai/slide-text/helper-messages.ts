/** What the core and the helper that reads pictures tell each other. */

export interface SlidePicture {
  image: Uint8Array;
  /** The most likely one first. */
  languages: string[];
}

export type FromSlideTextHelper =
  { type: 'ready' } | { type: 'text'; text: string } | { type: 'failed'; message: string };
