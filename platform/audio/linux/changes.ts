import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import {
  CHANGE_DELAY_MS,
  REFUSAL_TIMEOUT_MS,
  RESUBSCRIBE_DELAY_MS,
  RESUBSCRIBE_MAXIMUM_MS,
} from './constants.ts';
import { toolEnvironment } from './pactl.ts';

const listeners = new Set<() => void>();
let subscription: ChildProcess | undefined;
let telling: NodeJS.Timeout | undefined;
let resubscribing: NodeJS.Timeout | undefined;
let resubscribeDelayMs = RESUBSCRIBE_DELAY_MS;

/**
 * Calls `listener` shortly after devices, defaults or recording programs changed, and after the sound server came
 * back. All who listen share one subscription.
 */
export function onSoundChange(listener: () => void): () => void {
  listeners.add(listener);
  subscribe();
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    subscription?.kill();
    subscription = undefined;
    clearTimeout(telling);
    clearTimeout(resubscribing);
    telling = resubscribing = undefined;
    resubscribeDelayMs = RESUBSCRIBE_DELAY_MS;
  };
}

function subscribe(): void {
  if (subscription || resubscribing) return;
  // By itself it would outlive a core that crashed.
  const child = spawn('setpriv', ['--pdeathsig', 'TERM', '--', 'pactl', 'subscribe'], {
    stdio: ['ignore', 'pipe', 'ignore'],
    env: toolEnvironment(),
  });
  subscription = child;
  createInterface(child.stdout).on('line', (line) => {
    if (/ on (server|source|source-output) /.test(line)) tellSoon();
  });
  const began = performance.now();
  const renew = () => {
    if (subscription !== child) return;
    subscription = undefined;
    const lasted = performance.now() - began;
    if (lasted > REFUSAL_TIMEOUT_MS) tellSoon();
    // A machine may have no sound server at all.
    resubscribeDelayMs =
      lasted > RESUBSCRIBE_MAXIMUM_MS
        ? RESUBSCRIBE_DELAY_MS
        : Math.min(resubscribeDelayMs * 2, RESUBSCRIBE_MAXIMUM_MS);
    resubscribing = setTimeout(() => {
      resubscribing = undefined;
      subscribe();
      tellWhenAccepted();
    }, resubscribeDelayMs);
  };
  child.once('error', renew);
  child.once('exit', renew);
}

/** While there is no server, nothing has changed. */
function tellWhenAccepted(): void {
  const child = subscription;
  setTimeout(() => {
    if (child && subscription === child) tellSoon();
  }, REFUSAL_TIMEOUT_MS).unref();
}

function tellSoon(): void {
  telling ??= setTimeout(() => {
    telling = undefined;
    for (const listener of [...listeners]) listener();
  }, CHANGE_DELAY_MS);
}
