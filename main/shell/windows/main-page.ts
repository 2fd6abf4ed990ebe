import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import { sendToMainWindow } from '#bridge/server/events.ts';

/** The page of the main window. One that still loads would miss what it is told: this waits until it has drawn. */
export class MainPage {
  #waiting: (() => void)[] = [];
  #isListening = false;

  begins(): void {
    this.#isListening = false;
    this.#waiting = [];
  }

  listens(): void {
    this.#isListening = true;
    for (const tell of this.#waiting.splice(0)) tell();
  }

  /** Now or once it listens. Comes to nothing where there is no such window. */
  tell<N extends EventName>(event: N, payload: EventPayload<N>): void {
    if (this.#isListening && sendToMainWindow(event, payload)) return;
    this.#isListening = false;
    this.#waiting.push(() => sendToMainWindow(event, payload));
  }
}
