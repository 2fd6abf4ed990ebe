/** The latest sound of a stream, addressed by its place in the stream. */
export class SoundBuffer {
  #samples = new Float32Array(32_000);
  #length = 0;
  /** Place of the first sample that is still there. */
  start: number;

  constructor(start: number) {
    this.start = start;
  }

  get end(): number {
    return this.start + this.#length;
  }

  append(sound: Float32Array): void {
    if (this.#length + sound.length > this.#samples.length) {
      const larger = new Float32Array(Math.max(2 * this.#samples.length, this.#length + sound.length));
      larger.set(this.#samples.subarray(0, this.#length));
      this.#samples = larger;
    }
    this.#samples.set(sound, this.#length);
    this.#length += sound.length;
  }

  /** A copy; what is no longer or not yet there is left out. */
  slice(from: number, to: number): Float32Array {
    const first = Math.max(0, from - this.start);
    return this.#samples.slice(first, Math.max(first, Math.min(this.#length, to - this.start)));
  }

  forgetBefore(place: number): void {
    const count = Math.min(this.#length, place - this.start);
    if (count <= 0) return;
    this.#samples.copyWithin(0, count, this.#length);
    this.#length -= count;
    this.start += count;
  }

  forgetFrom(place: number): void {
    this.#length = Math.max(0, Math.min(this.#length, place - this.start));
  }

  silence(from: number, to: number): void {
    this.#samples.fill(
      0,
      Math.max(0, from - this.start),
      Math.max(0, Math.min(this.#length, to - this.start)),
    );
  }
}
