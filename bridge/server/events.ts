import { AsyncLocalStorage } from 'node:async_hooks';
import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import type { Sender } from './caller.ts';

/** The pages that are connected now; the bridge's server keeps this up to date. */
export interface OpenPages {
  all(): Iterable<Sender>;
  main(): Sender | null;
}

let pages: OpenPages | null = null;

const asking = new AsyncLocalStorage<Sender>();

/** Runs what a page has asked for. */
export function runForPage<T>(page: Sender, work: () => T): T {
  return asking.run(page, work);
}

/** For work that a page has begun and that then goes on by itself, such as a recording. */
export function runForNoPage<T>(work: () => T): T {
  return asking.exit(work);
}

/** The page whose request the running code is part of. */
export function askingPage(): Sender | undefined {
  return asking.getStore();
}

export function connectPages(open: OpenPages | null): void {
  pages = open;
}

/** Sends an event to one page; false when the page is gone. Never throws. */
export function safeSend<N extends EventName>(
  page: Sender | null | undefined,
  event: N,
  payload: EventPayload<N>,
): boolean {
  try {
    if (!page || page.isDestroyed()) return false;
    page.send(event, payload);
    return true;
  } catch {
    return false;
  }
}

const broadcasts = new Map<EventName, number>();

/** How often an event was sent to all windows: whoever read something earlier learns whether it may be old. */
export function timesTold(event: EventName): number {
  return broadcasts.get(event) ?? 0;
}

/** Sends an event to every open window; payloads about account data carry the account's id. */
export function safeBroadcast<N extends EventName>(event: N, payload: EventPayload<N>): void {
  tellEachPage(event, () => payload);
}

/** The same, in words that may differ from window to window. */
export function tellEachPage<N extends EventName>(
  event: N,
  payloadFor: (page: Sender) => EventPayload<N>,
): void {
  broadcasts.set(event, timesTold(event) + 1);
  for (const page of pages?.all() ?? []) safeSend(page, event, payloadFor(page));
}

/** One of the pages that are connected now. */
export function findPage(id: number): Sender | undefined {
  for (const page of pages?.all() ?? []) if (page.id === id) return page;
  return undefined;
}

export function sendToMainWindow<N extends EventName>(event: N, payload: EventPayload<N>): boolean {
  return safeSend(pages?.main(), event, payload);
}
