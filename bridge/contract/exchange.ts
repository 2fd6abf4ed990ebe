/** What crosses a connection. A number of 0 only tells how far the sender has received. */
export type Packet<Message> = [number: number, received: number, message?: Message];

/**
 * One side of a conversation between a page and the core. It goes on when its connection breaks: what was sent is kept
 * until the other side is known to have it and goes once more over the next connection; what comes twice is taken once.
 */
export class Exchange<Sent, Received> {
  /** In the order of their numbers; the other side may lack them. */
  #kept: { number: number; message: Sent }[] = [];
  /** How many of them have gone over the present connection. */
  #gone = 0;
  #lastNumber = 0;
  #received = 0;
  #toldReceived = 0;

  add(message: Sent): void {
    this.#kept.push({ number: ++this.#lastNumber, message });
  }

  /** What goes next over the present connection. */
  next(): Packet<Sent> | null {
    const kept = this.#kept[this.#gone];
    if (!kept) return null;
    this.#gone++;
    this.#toldReceived = this.#received;
    return [kept.number, this.#received, kept.message];
  }

  /** There is a new connection. */
  startAgain(): void {
    this.#gone = 0;
  }

  /** For a message that can't be sent at all. */
  forget(number: number): void {
    const index = this.#kept.findIndex((kept) => kept.number === number);
    if (index === -1) return;
    this.#kept.splice(index, 1);
    if (index < this.#gone) this.#gone--;
  }

  /** Null when the packet brings no message, or one that has come before. */
  take([number, received, message]: Packet<Received>): Received | null {
    const confirmed = this.#kept.findIndex((kept) => kept.number > received);
    const count = confirmed === -1 ? this.#kept.length : confirmed;
    this.#kept.splice(0, count);
    this.#gone = Math.max(0, this.#gone - count);
    if (number <= this.#received || message === undefined) return null;
    this.#received = number;
    return message;
  }

  /** Lets the other side drop what it keeps, when nothing else has told it; null when it knows. */
  receipt(): Packet<never> | null {
    if (this.#toldReceived === this.#received) return null;
    this.#toldReceived = this.#received;
    return [0, this.#received];
  }
}
