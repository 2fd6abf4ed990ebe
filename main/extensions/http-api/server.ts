/*
 * Runs the HTTP server through which programs on this machine reach the API. start writes the
 * token file, then tries ports in turn until one is free and publishes it in the port file. Each
 * request has its host and token checked and its account read before the router sees it. stop
 * takes the port file away, waits a limited time for open connections, then cuts them. The server
 * field tells whether it runs: it is set once listening has succeeded and cleared on stop or on a
 * server error.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import { ACCOUNT_HEADER, DEVICE_ACCOUNT } from '#shared/outside-api.ts';
import { DEFAULT_PORT, MAX_ACCOUNT_ID_LENGTH, MAX_PORT_RETRIES, STOP_TIMEOUT_MS } from './constants.ts';
import type { EventStream } from './event-stream.ts';
import { RequestError } from './request-error.ts';
import { type RouteDefinition, Router, sendJson } from './router.ts';
import {
  ensureToken,
  getTokenFilePath,
  isValidToken,
  removePortFile,
  writePortFile,
  writeTokenFile,
} from './token.ts';

/**
 * The whole header must match, port included: "localhost:8080" passes, "localhost.example.com"
 * doesn't.
 */
const OWN_HOST = /^(localhost|127\.0\.0\.1)(:\d+)?$/i;
/**
 * The space at the end belongs to it, so that slicing by its length leaves the bare token.
 */
const SCHEME = 'Bearer ';
const LINE = '[HttpServer] ===================================';

/** Lets programs of this user work with the notes without a window: agents, by way of Orvo's command-line tool. */
export class HttpApi {
  readonly #router = new Router();
  readonly #events: EventStream;
  #server: Server | null = null;

  constructor(events: EventStream, routes: readonly RouteDefinition[]) {
    this.#events = events;
    this.#router.addRoutes(routes);
  }

  /** Completes when it listens, or has given up. */
  async start(): Promise<void> {
    if (this.#server) {
      console.log('[HttpServer] Already running, skipping start');
      return;
    }
    if (!settingsStorage.get('httpServer', 'enabled')) {
      console.log('[HttpServer] Disabled in settings, skipping start');
      return;
    }
    // A stored port of 0 falls back to the default too, because || skips every falsy value.
    const base = settingsStorage.get('httpServer', 'port') || DEFAULT_PORT;
    try {
      // Written before listening, so a program that finds the port file can already read the
      // token.
      writeTokenFile(ensureToken());
      // With a base of 5000 and 3 retries this tries 5000, 5001 and 5002. Only a taken port leads
      // to the next one; any other failure ends the loop in the catch below, and start still
      // completes normally.
      for (let port = base; port < base + MAX_PORT_RETRIES; port++) {
        if (await this.#listen(port)) return;
        console.log(`[HttpServer] Port ${port} is already in use, trying ${port + 1}...`);
      }
      console.debug(`[HttpServer] All ports ${base}–${base + MAX_PORT_RETRIES - 1} in use, giving up`);
    } catch (error) {
      console.debug('[HttpServer] Failed to start:', error);
    }
  }

  /** False when somebody else has the port. */
  async #listen(port: number): Promise<boolean> {
    // #answer turns a RequestError into a reply by itself, so only unexpected errors get here.
    // sendJson does nothing once headers are out.
    const server = createServer((request, response) => {
      this.#answer(request, response).catch((error) => {
        console.error('[HttpServer] Unhandled error:', error);
        sendJson(response, 500, { ok: false, error: 'Internal server error' });
      });
    });
    try {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(port, '127.0.0.1', resolve);
      });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return false;
      throw error;
    }
    // The listener from the start could only reject a promise that is settled by now. A lasting
    // one replaces it, because an error event that nobody hears would be thrown.
    server.removeAllListeners('error').on('error', (error) => {
      console.error('[HttpServer] Server error:', error);
      this.#forget();
    });
    // Set only now, so a port that was taken leaves no half-started server for stop to find.
    this.#server = server;
    const bound = (server.address() as AddressInfo).port;
    writePortFile(bound);
    this.#events.start();
    console.log(LINE);
    console.log(`[HttpServer] Running at http://127.0.0.1:${bound}`);
    console.log(`[HttpServer] Token file: ${getTokenFilePath()}`);
    console.log(LINE);
    return true;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      // Comes before the router, which reads the body: a caller without a token is turned away
      // before any of it is read.
      checkCaller(request);
      // Each operation enters its account by itself, as for windows: whoever leaves one waits for all that runs inside.
      await this.#router.handle(request, response, accountOf(request));
    } catch (error) {
      if (!(error instanceof RequestError)) throw error;
      sendJson(response, error.status, { ok: false, error: error.message });
    }
  }

  async stop(): Promise<void> {
    const server = this.#server;
    if (!server) return;
    this.#events.stop();
    // Before the port is free for somebody else: whoever finds the file sends the token there.
    removePortFile();
    // close takes no new connections at once, but its callback waits for the open ones to end,
    // which a long answer can delay. Hence the time limit below.
    const closed = new Promise<void>((resolve) => server.close(() => resolve()));
    if (await withTimeLimit(closed, STOP_TIMEOUT_MS)) console.log('[HttpServer] Stopped');
    else server.closeAllConnections();
    this.#forget();
  }

  #forget(): void {
    this.#server = null;
    removePortFile();
  }
}

function checkCaller({ url = '/', headers }: IncomingMessage): void {
  // A page from outside can have a name of its own lead to this machine.
  if (!OWN_HOST.test(headers.host ?? '')) throw new RequestError(403, 'Ask 127.0.0.1 or localhost');
  // Status is answered without a token, though the host was checked above. The query is cut off
  // first, so "/api/status?x=1" counts as well.
  if (url.split('?', 1)[0] === '/api/status') return;
  const { authorization = '' } = headers;
  if (authorization.startsWith(SCHEME) && isValidToken(authorization.slice(SCHEME.length))) return;
  throw new RequestError(401, "Missing or wrong token: it stands in a file among Orvo's user data");
}

/** Undefined when the request names none; null is the device itself. */
function accountOf({ headers }: IncomingMessage): string | null | undefined {
  // Node gives header names in lower case, so the constant must be lowered to be found.
  const named = headers[ACCOUNT_HEADER.toLowerCase()];
  if (named === undefined) return undefined;
  // A blank name is refused rather than taken for the device or for no account, so a client's
  // empty variable can't quietly choose one.
  if (typeof named !== 'string' || !named.trim() || named.length > MAX_ACCOUNT_ID_LENGTH) {
    throw new RequestError(400, 'Invalid account ID');
  }
  return named === DEVICE_ACCOUNT ? null : named;
}
