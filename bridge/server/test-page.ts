/** A page in a thread of its own, as a window's is: what it costs must not count as the core's work. */
import { parentPort, workerData } from 'node:worker_threads';
import { WebSocket } from 'ws';
import { createApi } from '#bridge/client/api.ts';
import { connect } from '#bridge/client/connection.ts';

const { address, token, headers } = workerData;
const api = createApi(connect(() => new WebSocket(address, token, { headers }) as never));
const audio = new Uint8Array(50e6).fill(7);

parentPort?.on('message', async (direction: 'up' | 'down') => {
  if (direction === 'up') {
    parentPort?.postMessage(await api.storage.set('wiki', 'take', audio));
    return;
  }
  const { take } = (await api.storage.getAll('wiki')) as { take: Uint8Array };
  parentPort?.postMessage(take.length === audio.length && take.at(-1) === 7);
});
