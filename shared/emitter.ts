/** Ends what was started: a listener, a timer, a service. */
export type Stop = () => void;

/** Listeners by event. One that fails is logged, and the others still hear of the event. */
export class Emitter<Events> {
  readonly #listeners = new Map<keyof Events, Set<(payload: never) => void>>();
  #held: (() => void)[] | undefined;

  on<E extends keyof Events>(event: E, listener: (payload: Events[E]) => void): Stop {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners);
    listeners.add(listener);
    return () => listeners.delete(listener);
  }

  /** Nobody hears of anything any more. */
  clear(): void {
    this.#listeners.clear();
  }

  /** Keeps what happens until `release`, for listeners that can't be there yet. */
  hold(): void {
    this.#held ??= [];
  }

  release(): void {
    const held = this.#held ?? [];
    this.#held = undefined;
    for (const emit of held) emit();
  }

  emit<E extends keyof Events>(event: E, payload: Events[E]): void {
    if (this.#held) {
      this.#held.push(() => this.emit(event, payload));
      return;
    }
    for (const listener of [...(this.#listeners.get(event) ?? [])]) {
      try {
        listener(payload as never);
      } catch (error) {
        console.error(`[Events] A listener of "${String(event)}" failed:`, error);
      }
    }
  }
}
