import type { ChatTransport } from 'ai';
import type { DomainClient } from '#bridge/client/api.ts';
import { estimateStructuredCloneBytes } from '#shared/chat/clone-size.ts';
import type { ChatStreamChunk, ChatUiMessage } from '#shared/chat/message.ts';
import { type FailureDetails, failureDetails } from '#shared/coded-error.ts';

export type ChatApi = DomainClient<'chat'>;

/** What goes with the messages of a conversation. */
export interface TurnOptions {
  modelId?: string | undefined;
  maxMode?: boolean;
  preferredToolNames?: string[];
}

/** What a window that falls behind may still have to read. */
const MAX_UNREAD_BYTES = 4 * 1024 * 1024;
/** The failure of an answer that was more than that; a text of the chat's. */
const QUEUE_LIMIT = 'CHAT_STREAM_QUEUE_LIMIT';

interface Turn {
  readonly requestId: string;
  /** Ends its stream here, whatever the core goes on with. */
  close(): void;
}

/** Has the core answer one chat, and hands on what it writes. */
export class BridgeChatTransport implements ChatTransport<ChatUiMessage> {
  readonly #api: ChatApi;
  readonly #sessionId: string;
  readonly #onRequest: (turn: TurnOptions) => void;
  #turn: Turn | undefined;
  /** Why the last answer failed: of its code the stream tells nothing. */
  failure: FailureDetails | undefined;

  constructor(api: ChatApi, sessionId: string, onRequest: (turn: TurnOptions) => void) {
    this.#api = api;
    this.#sessionId = sessionId;
    this.#onRequest = onRequest;
  }

  async sendMessages({
    messages,
    trigger,
    body,
  }: Pick<
    Parameters<ChatTransport<ChatUiMessage>['sendMessages']>[0],
    'messages' | 'trigger' | 'body'
  >): Promise<ReadableStream<ChatStreamChunk>> {
    const requestId = crypto.randomUUID();
    const isOwn = (event: { requestId: string }) => event.requestId === requestId;
    let stopListening = () => {};
    this.failure = undefined;
    this.#onRequest({ ...body });
    return new ReadableStream<ChatStreamChunk>(
      {
        start: (stream) => {
          let isOpen = true;
          const end = (how: () => void) => {
            if (!isOpen) return;
            isOpen = false;
            stopListening();
            if (this.#turn?.requestId === requestId) this.#turn = undefined;
            how();
          };
          const close = () => end(() => stream.close());
          // Behind what was written by then, which the window may still have to read.
          const fail = (failure: FailureDetails) => {
            if (!isOpen) return;
            this.failure = failure;
            stream.enqueue({ type: 'error', errorText: failure.error });
            close();
          };
          // Before the request goes out: the first word may be quick.
          const stops = [
            this.#api.onStreamChunk((event) => {
              if (!isOpen || !isOwn(event)) return;
              stream.enqueue(event.chunk);
              if ((stream.desiredSize ?? 0) > 0) return;
              void this.#abort(requestId);
              end(() => stream.error(new Error(QUEUE_LIMIT)));
            }),
            this.#api.onStreamDone((event) => isOwn(event) && close()),
            this.#api.onStreamError((event) => isOwn(event) && fail(event)),
          ];
          stopListening = () => {
            for (const stop of stops) stop();
          };
          this.#turn = { requestId, close };
          this.#api
            .streamUiMessage({ ...body, requestId, sessionId: this.#sessionId, messages, trigger })
            .then(
              (answer) => answer.success || fail({ error: 'Failed to start chat stream', ...answer }),
              (error) => fail(failureDetails(error)),
            );
        },
        cancel: async () => {
          stopListening();
          await this.#abort(requestId);
        },
      },
      {
        highWaterMark: MAX_UNREAD_BYTES,
        size: (chunk) => estimateStructuredCloneBytes(chunk, MAX_UNREAD_BYTES),
      },
    );
  }

  /**
   * Stops the answer that is being written. The core still tells how it has stored it, and ends the stream itself. False
   * when there was none to stop.
   */
  async stop(): Promise<boolean> {
    const turn = this.#turn;
    if (!turn) return false;
    if (!(await this.#abort(turn.requestId))) turn.close();
    return true;
  }

  #abort(requestId: string): Promise<boolean> {
    return this.#api.abortUiStream(requestId).then(
      ({ success }) => success,
      (error) => {
        console.error('[Chat] An answer could not be stopped:', error);
        return false;
      },
    );
  }

  /** An answer whose window was loaded anew is read when it is stored. */
  async reconnectToStream(): Promise<null> {
    return null;
  }
}
