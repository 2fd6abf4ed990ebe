import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import { sendToMainWindow } from '#bridge/server/events.ts';

/** A page that still loads would miss what it is told; this waits until it has drawn. */
let waiting: (() => void)[] = [];
let isListening = false;

export function mainPageBegins(): void {
  isListening = false;
  waiting = [];
}

export function mainPageListens(): void {
  isListening = true;
  for (const tell of waiting.splice(0)) tell();
}

/** Tells the main window's page, now or once it listens. Comes to nothing where there is no such window. */
export function tellMainPage<N extends EventName>(event: N, payload: EventPayload<N>): void {
  if (isListening && sendToMainWindow(event, payload)) return;
  isListening = false;
  waiting.push(() => sendToMainWindow(event, payload));
}
