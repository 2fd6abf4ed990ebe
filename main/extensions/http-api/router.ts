import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ApiReply } from '#shared/outside-api.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { MAX_BODY_BYTES } from './constants.ts';
import { RequestError } from './request-error.ts';

type Body = Record<string, unknown>;

export interface ApiRequest {
  /** Of the path and the query. */
  readonly params: Record<string, string>;
  readonly body: Body;
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  /** The caller has hung up, and nobody waits for the answer. */
  readonly hungUp: AbortSignal;
  /** Null is the device itself. Absent when the request names none. */
  readonly accountId: string | null | undefined;
}

export interface RouteDefinition {
  readonly method: string;
  /** `/api/guide/:domain`: a name after a colon stands for one part of the path. */
  readonly path: string;
  /** What it returns is the answer's `data`, unless it has answered by itself. */
  readonly handler: (request: ApiRequest) => unknown;
  /** For bodies that are too large to be read as others are. */
  readonly readBody?: (request: IncomingMessage) => Promise<Body>;
}

interface Route extends RouteDefinition {
  readonly pattern: RegExp;
  readonly names: readonly string[];
}

const METHODS_WITH_BODY = ['POST', 'PUT', 'PATCH'];
const LOOPBACK_ORIGIN = /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/;

export class Router {
  readonly #routes: Route[] = [];

  addRoutes(definitions: readonly RouteDefinition[]): void {
    for (const definition of definitions)
      this.#routes.push({ ...definition, ...compilePath(definition.path) });
  }

  async handle(
    request: IncomingMessage,
    response: ServerResponse,
    accountId: string | null | undefined,
  ): Promise<void> {
    setCorsHeaders(request, response);
    const { method = 'GET', url = '/' } = request;
    if (method === 'OPTIONS') {
      response.writeHead(204).end();
      return;
    }
    const [path = '/', query = ''] = url.split('?');
    for (const route of this.#routes) {
      const values = route.method === method ? route.pattern.exec(path)?.slice(1) : undefined;
      if (!values) continue;
      try {
        const named = route.names.map((name, index) => [name, decodeURIComponent(values[index] ?? '')]);
        const params = Object.fromEntries([...named, ...new URLSearchParams(query)]);
        const body = METHODS_WITH_BODY.includes(method)
          ? await (route.readBody ?? readJsonBody)(request)
          : {};
        const hungUp = signalOfHangUp(response);
        const data = await route.handler({ params, body, request, response, hungUp, accountId });
        if (!response.headersSent && !response.writableEnded) {
          sendJson(response, 200, { ok: true, ...(data !== undefined && { data }) });
        }
      } catch (error) {
        // Whatever went wrong inside an operation is in the log as an error already.
        console.warn(`[HttpServer] Route error ${method} ${path}:`, error);
        const status = error instanceof RequestError ? error.status : 500;
        sendJson(response, status, {
          ok: false,
          error: error instanceof Error ? error.message : 'Internal server error',
        });
      }
      return;
    }
    sendJson(response, 404, { ok: false, error: `Not found: ${method} ${path}` });
  }
}

export function sendJson(response: ServerResponse, status: number, reply: ApiReply): void {
  if (response.headersSent) return;
  const text = JSON.stringify(reply);
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(text);
}

function signalOfHangUp(response: ServerResponse): AbortSignal {
  const hangUp = new AbortController();
  response.on('close', () => hangUp.abort());
  return hangUp.signal;
}

function compilePath(path: string): { pattern: RegExp; names: string[] } {
  const names: string[] = [];
  const parts = path.split(/:([A-Za-z_]\w*)/).map((part, index) => {
    if (index % 2 === 0) return RegExp.escape(part);
    names.push(part);
    return '([^/]+)';
  });
  return { pattern: new RegExp(`^${parts.join('')}$`), names };
}

async function readJsonBody(request: IncomingMessage): Promise<Body> {
  const text = (await readWhole(request)).toString('utf8');
  if (text.trim() === '') return {};
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new RequestError(400, 'Invalid JSON body');
  }
  return isPlainObject(value) ? value : { data: value };
}

async function readWhole(request: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = [];
  for await (const piece of readUpTo(request, MAX_BODY_BYTES, 'The request is too long')) pieces.push(piece);
  return Buffer.concat(pieces);
}

/** The pieces of a body. The rest of one that is too long is read, too, since most clients hear nothing before that. */
export async function* readUpTo(
  request: IncomingMessage,
  limit: number,
  complaint: string,
): AsyncGenerator<Buffer> {
  // What a client announces is believed at once: nobody needs the beginning of a body that is too long.
  let isTooLong = Number(request.headers['content-length'] ?? 0) > limit;
  let length = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    length += piece.length;
    isTooLong ||= length > limit;
    if (!isTooLong) yield piece;
  }
  if (isTooLong) throw new RequestError(413, complaint);
}

/** Pages of programs on this machine may ask, if they have the token. */
function setCorsHeaders(request: IncomingMessage, response: ServerResponse): void {
  const { origin } = request.headers;
  if (origin && LOOPBACK_ORIGIN.test(origin)) response.setHeader('Access-Control-Allow-Origin', origin);
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE, OPTIONS');
  response.setHeader('Access-Control-Allow-Headers', 'Content-Type, Authorization');
  response.setHeader('Access-Control-Max-Age', '86400');
}
