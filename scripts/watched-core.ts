/**
 * The program, with somebody in its core who tells how busy it was, and who can fetch files there as plainly as it gets:
 * next to that a benchmark sees what the program itself adds.
 */
import { openAsBlob } from 'node:fs';
import { createServer } from 'node:http';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { json } from 'node:stream/consumers';
import type { TransferAddress } from '../tests/services/object-store.ts';

/** The address at which it answers. */
export const WATCH_SOCKET = 'ORVO_WATCH_SOCKET';

/** Since it was asked last. */
export interface CoreWork {
  /** The longest time in which the core did one thing. */
  longestMs: number;
  processorMs: number;
}

/** Absent: only the question. */
export interface PlainTransfers {
  send?: { file: string; to: TransferAddress };
  fetch?: TransferAddress;
}

async function transfer({ send, fetch: from }: PlainTransfers): Promise<void> {
  const sending =
    send && openAsBlob(send.file).then((body) => fetch(send.to.url, { ...send.to, body, redirect: 'error' }));
  if (from) {
    const { body } = await fetch(from.url, from);
    for await (const _piece of body ?? []);
  }
  await sending;
}

if (process.env[WATCH_SOCKET]) {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  let since = process.cpuUsage();
  createServer(async (request, response) => {
    await transfer((await json(request)) as PlainTransfers);
    const { user, system } = process.cpuUsage(since);
    const work: CoreWork = { longestMs: delay.max / 1e6, processorMs: (user + system) / 1000 };
    delay.reset();
    since = process.cpuUsage();
    response.end(JSON.stringify(work));
  }).listen(process.env[WATCH_SOCKET]);
  const entry = '../main/entry.js';
  await import(entry);
}
