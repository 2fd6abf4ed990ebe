import type { ServerResponse } from 'node:http';
import type { Stop } from '#shared/emitter.ts';
import { HEARTBEAT_MS, MAX_UNREAD_EVENT_BYTES } from './constants.ts';

type Tell = (event: string, data: object) => void;

/** Tells programs outside that something has changed, as server-sent events. What it is now, they ask. */
export class EventStream {
  readonly #watch: (tell: Tell) => readonly Stop[];
  readonly #clients = new Map<ServerResponse, NodeJS.Timeout>();
  #stops: readonly Stop[] = [];

  /** `watch` begins to tell of the program's events, and answers what ends that. */
  constructor(watch: (tell: Tell) => readonly Stop[]) {
    this.#watch = watch;
  }

  start(): void {
    this.#stops = this.#watch((event, data) => {
      for (const client of this.#clients.keys()) write(client, textOf(event, data));
    });
  }

  connect(response: ServerResponse): void {
    response.writeHead(200, {
      'Content-Type': 'text/event-stream',
      'Cache-Control': 'no-cache',
      Connection: 'keep-alive',
      'X-Accel-Buffering': 'no',
    });
    write(response, textOf('connected', { ok: true }));
    this.#clients.set(
      response,
      setInterval(() => write(response, ': heartbeat\n\n'), HEARTBEAT_MS),
    );
    response.on('error', () => {});
    response.on('close', () => this.#leave(response));
  }

  stop(): void {
    for (const stop of this.#stops) stop();
    this.#stops = [];
    for (const client of [...this.#clients.keys()]) {
      client.end();
      this.#leave(client);
    }
  }

  #leave(client: ServerResponse): void {
    clearInterval(this.#clients.get(client));
    this.#clients.delete(client);
  }
}

const textOf = (event: string, data: object) => `event: ${event}\ndata: ${JSON.stringify(data)}\n\n`;

/** What a client doesn't read waits in the core's memory. */
function write(client: ServerResponse, text: string): void {
  if (client.writableLength > MAX_UNREAD_EVENT_BYTES) client.destroy();
  else client.write(text);
}
