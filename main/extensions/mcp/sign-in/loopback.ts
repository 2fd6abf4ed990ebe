import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

const CALLBACK_PATH = '/mcp/oauth/callback';

interface Listener {
  readonly server: Server;
  readonly url: string;
}

/** Where browsers come back to from services that lead to addresses of this computer only: one listener a server. */
export class LoopbackListeners {
  readonly #listeners = new Map<string, Promise<Listener>>();
  readonly #onCallback: (params: URLSearchParams) => boolean;

  /** `onCallback` answers whether somebody has waited for it. */
  constructor(onCallback: (params: URLSearchParams) => boolean) {
    this.#onCallback = onCallback;
  }

  /** The address that the browser has to be led back to. */
  async open(serverId: string): Promise<string> {
    const listener = this.#listeners.get(serverId) ?? this.#listen(serverId);
    this.#listeners.set(serverId, listener);
    try {
      return (await listener).url;
    } catch (error) {
      this.#listeners.delete(serverId);
      throw error;
    }
  }

  close(serverId: string): void {
    const listener = this.#listeners.get(serverId);
    this.#listeners.delete(serverId);
    listener?.then(
      ({ server }) => {
        server.close();
        server.closeIdleConnections();
      },
      () => {},
    );
  }

  async #listen(serverId: string): Promise<Listener> {
    const server = createServer((request, reply) => {
      const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1');
      if (pathname !== CALLBACK_PATH) {
        reply.writeHead(404, { 'content-type': 'text/plain' }).end('Not found');
        return;
      }
      const isTaken = this.#onCallback(searchParams);
      const text = isTaken
        ? 'You can return to Orvo.'
        : 'This sign-in is no longer waited for. Finish the latest one, or begin anew in Orvo.';
      reply
        .writeHead(200, { 'content-type': 'text/html; charset=utf-8', connection: 'close' })
        .end(`<!doctype html><title>Orvo</title><p>${text}</p>`);
      // Any page can call this address: whoever is waited for still comes.
      if (isTaken) this.close(serverId);
    });
    // Nobody waits for it when Orvo quits.
    server.unref().listen(0, '127.0.0.1');
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    return { server, url: `http://127.0.0.1:${port}${CALLBACK_PATH}` };
  }
}
