import { useSyncExternalStore } from 'react';

/** A workspace or channel that was just made or joined: it is on its way to this device. */
export interface Arrival {
  readonly accountId: string;
  readonly workspaceId: string;
  /** No other channel is opened in its place. */
  readonly channelId?: string;
}

/** Then whatever is there shows. */
const LONGEST_ARRIVAL_MS = 30_000;

let arrival: Arrival | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
const listeners = new Set<() => void>();

/** Outlives the change to the account that it is for. */
export function expectArrival(next: Arrival | null): void {
  clearTimeout(timer);
  if (next) timer = setTimeout(() => expectArrival(null), LONGEST_ARRIVAL_MS);
  arrival = next;
  for (const tell of listeners) tell();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useArrival = () => useSyncExternalStore(subscribe, () => arrival);

const keyOf = (accountId: string, workspaceId: string) => `last-channel:${accountId}:${workspaceId}`;

/** The channel that a workspace opens with. */
export const lastChannel = (accountId: string, workspaceId: string): string | null =>
  localStorage.getItem(keyOf(accountId, workspaceId));

export function rememberLastChannel(accountId: string, workspaceId: string, channelId: string): void {
  try {
    localStorage.setItem(keyOf(accountId, workspaceId), channelId);
  } catch (error) {
    console.warn('The last channel is not remembered:', error);
  }
}
