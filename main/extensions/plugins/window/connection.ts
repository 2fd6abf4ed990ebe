/*
 * Speaks the message protocol between a plugin's page and the core over one WebSocket. Incoming
 * messages are checked against a schema and become a call, which gets one result or failure, a
 * stream, which posts many messages under its id, or the cancelling of a stream. The work itself
 * is done by the `ConnectionNeeds` handed in; this side only frames, matches ids and reports
 * errors. Running streams are kept in one map, so that a cancel or the end of the socket can abort
 * them.
 */
import * as v from 'valibot';
import type { WebSocket } from 'ws';

/** What a stream tells a plugin: "start", then pieces, and at last "end" or "error". */
export type StreamMessage =
  | { type: 'start'; meta: unknown }
  | { type: 'chunk'; chunk: Uint8Array }
  | { type: 'segment'; segment: unknown }
  | { type: 'progress'; progress: { fraction: number } }
  | { type: 'end'; result?: unknown }
  | { type: 'error'; error: { code: string; message: string } };

const STREAM_KINDS = ['ai', 'file', 'note'] as const;
export type StreamKind = (typeof STREAM_KINDS)[number];

export interface ConnectionNeeds {
  call(method: string, params: unknown): Promise<unknown>;
  /** Settles when the stream has ended. What fails is told to the plugin. */
  stream(
    kind: StreamKind,
    request: unknown,
    post: (message: StreamMessage) => void,
    signal: AbortSignal,
  ): Promise<void>;
}

/** Of a message without its bytes. Read, small things take twenty times as much: a larger one could end the core. */
const MOST_TEXT_BYTES = 16_000_000;

const id = v.string();
const messageSchema = v.variant('type', [
  v.object({ type: v.literal('call'), id, method: v.string(), params: v.optional(v.unknown()) }),
  v.object({
    type: v.literal('stream'),
    id,
    kind: v.picklist(STREAM_KINDS),
    request: v.optional(v.unknown()),
  }),
  v.object({ type: v.literal('cancel'), id }),
]);

/** The core's end of the socket of a plugin's page. `../page/orvo.ts` is the other one. */
export class PluginConnection {
  readonly #socket: WebSocket;
  readonly #needs: ConnectionNeeds;
  /**
   * By the id that the page chose. An entry lives until the stream's work settles, not just until
   * it is aborted.
   */
  readonly #streams = new Map<string, { abort: AbortController; requestId: unknown }>();

  constructor(socket: WebSocket, needs: ConnectionNeeds) {
    this.#socket = socket;
    this.#needs = needs;
    // One unreadable message ends the whole connection, with 1002, the WebSocket code for a
    // protocol error.
    socket.on('message', (data: Buffer, isBinary) => {
      try {
        this.#take(data, isBinary);
      } catch (error) {
        console.warn('[Plugins] A message can’t be read:', error);
        socket.close(1002);
      }
    });
    socket.on('close', () => this.cancelAll());
    socket.on('error', (error) =>
      console.warn('[Plugins] The connection of a plugin failed:', error.message),
    );
  }

  /** Nobody hears of their ends. */
  cancelAll(): void {
    // Entries stay in the map here; each `#stream` removes its own in its `finally`.
    for (const { abort } of this.#streams.values()) abort.abort();
  }

  close(): void {
    this.cancelAll();
    this.#socket.terminate();
  }

  tell(event: string, value: unknown): void {
    this.#send({ type: 'event', event, value });
  }

  #take(data: Buffer, isBinary: boolean): void {
    // A binary message is a four-byte big-endian length, that many bytes of JSON, then raw bytes.
    // With 50 bytes of JSON, the text is at 4 to 53 and the data starts at 54. A text message is
    // JSON throughout.
    const length = isBinary ? data.readUInt32BE(0) : data.length;
    const start = isBinary ? 4 : 0;
    if (length > MOST_TEXT_BYTES) throw new Error(`Its text has ${length} bytes`);
    const message = v.parse(messageSchema, JSON.parse(data.toString('utf8', start, start + length)));
    if (message.type === 'cancel') this.#streams.get(message.id)?.abort.abort();
    else if (message.type === 'stream') void this.#stream(message);
    else {
      const { params } = message;
      // This constructor copies, so the params don't hold on to the received message's buffer.
      const bytes = isBinary ? new Uint8Array(data.subarray(start + length)) : null;
      void this.#call(message.id, message.method, bytes ? { ...(params as object), data: bytes } : params);
    }
  }

  async #call(callId: string, method: string, params: unknown): Promise<void> {
    try {
      const value = await this.#needs.call(method, params);
      // A call may return nothing, and null can't be destructured.
      const { data } = (value ?? {}) as { data?: unknown };
      // Bytes travel behind the JSON, and `data: null` keeps their place in it.
      if (data instanceof Uint8Array) {
        this.#send({ type: 'result', id: callId, value: { ...(value as object), data: null } }, data);
      } else this.#send({ type: 'result', id: callId, value });
    } catch (error) {
      this.#send({ type: 'failure', id: callId, message: messageOf(error) });
    }
  }

  async #stream({ id: streamId, kind, request }: { id: string; kind: StreamKind; request?: unknown }) {
    const { requestId } = (request ?? {}) as { requestId?: unknown };
    const post = (message: StreamMessage) => {
      if (message.type !== 'chunk') this.#send({ type: 'stream', id: streamId, message });
      else this.#send({ type: 'stream', id: streamId, message: { type: 'chunk' } }, message.chunk);
    };
    // Looked up before this stream is registered, or it would find itself. Streams without a
    // string `requestId` may run side by side.
    const isRunning = [...this.#streams.values()].some((other) => other.requestId === requestId);
    if (this.#streams.has(streamId) || (typeof requestId === 'string' && isRunning)) {
      return post({
        type: 'error',
        error: { code: 'INVALID_REQUEST', message: 'Request is already running' },
      });
    }
    const abort = new AbortController();
    this.#streams.set(streamId, { abort, requestId });
    try {
      await this.#needs.stream(kind, request, post, abort.signal);
    } catch (error) {
      post({ type: 'error', error: { code: 'PIPELINE_ERROR', message: messageOf(error).slice(0, 280) } });
    } finally {
      this.#streams.delete(streamId);
    }
  }

  #send(message: object, bytes?: Uint8Array): void {
    // Work can outlast the socket; what it still reports is dropped.
    if (this.#socket.readyState !== this.#socket.OPEN) return;
    const text = JSON.stringify(message);
    if (!bytes) {
      this.#socket.send(text);
      return;
    }
    const head = Buffer.from(text);
    const length = Buffer.alloc(4);
    // Counts encoded bytes, not characters: "é" counts as two.
    length.writeUInt32BE(head.length);
    this.#socket.send(Buffer.concat([length, head, bytes]));
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
