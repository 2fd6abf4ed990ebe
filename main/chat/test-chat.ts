/*
 * Gives tests a chat that they drive from outside. Operations run through the registry with a
 * made-up sender, and whatever is sent to it goes two ways: to the answer whose request id it
 * carries, and to those who listen through `api`. `ask` wraps a text into a question and hands it
 * to `stream`, which sets its listener first and starts the operation then. The open flag, the
 * request counter and the listeners belong to one call of `createChatTest`, so two test chats
 * share none of them.
 */
import type { DomainClient } from '#bridge/client/api.ts';
import type { ChatStreamRequest } from '#bridge/contract/chat.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createNoteAiTest, type NoteAiTest } from '#main/note-ai/test-note-ai.ts';
import type { ChatStreamChunk, ChatUiMessage } from '#shared/chat/message.ts';
import { setupChatHandlers } from './operations.ts';
import { CODEX_THREADS } from './routes/codex-threads.ts';

/** For tests of answers: the chat's operations, a window that asks and listens, and the cloud, which acts as the model. */
export interface ChatTest extends NoteAiTest {
  /** As a window calls the operation. */
  call(operation: string, ...args: unknown[]): Promise<never>;
  newChat(config?: object, noteId?: string): Promise<string>;
  /** What the window shows: every conversation as it was stored last, and what the test adds. */
  ask(sessionId: string, text: string, more?: Partial<ChatStreamRequest>): Answer;
  stream(request: Partial<ChatStreamRequest> & Pick<ChatStreamRequest, 'sessionId' | 'messages'>): Answer;
  messages(sessionId: string): Promise<ChatUiMessage[]>;
  /** The same for code of windows: their operations, and the events that they hear. */
  readonly api: DomainClient<'chat'>;
  /** From now on nothing gets to the window. */
  closeWindow(): void;
  openWindow(): void;
}

export interface Answer {
  readonly requestId: string;
  readonly chunks: ChatStreamChunk[];
  /** The visible text so far. */
  text(): string;
  /** "done", or the text of the error. */
  readonly ended: Promise<string>;
  /** Settles when the condition holds. */
  until(condition: () => boolean): Promise<void>;
}

export async function createChatTest(): Promise<ChatTest> {
  const notes = await createNoteAiTest();
  settingsStorage.registerNamespace(CODEX_THREADS);
  setupChatHandlers();
  let isOpen = true;
  let requests = 0;
  // By request id, so that answers running side by side don't mix. Entries stay after the end.
  const listeners = new Map<string, (name: string, payload: Record<string, unknown>) => void>();
  const windowEvents = new EventTarget();
  const sender = {
    id: 1,
    // Looked up at each call, so closing the window counts in the middle of an answer too. `send`
    // doesn't look: whoever sends has to ask first.
    isDestroyed: () => !isOpen,
    send(name: string, payload: Record<string, unknown>) {
      listeners.get(payload.requestId as string)?.(name, payload);
      windowEvents.dispatchEvent(new CustomEvent(name, { detail: payload }));
    },
  } as unknown as Sender;
  const call: ChatTest['call'] = (operation, ...args) =>
    notes.inNotes(() => runOperation({ sender }, `chat:${operation}`, args)) as Promise<never>;

  // Gives back what stops the listening. That has to remove the very `pass` that was added;
  // another function with the same body would match nothing.
  const hear = (name: string) => (listener: (payload: unknown) => void) => {
    const pass = (event: Event) => listener((event as CustomEvent).detail);
    windowEvents.addEventListener(`chat:${name}`, pass);
    return () => windowEvents.removeEventListener(`chat:${name}`, pass);
  };
  // No list of operations is needed: `onStreamChunk` listens for `chat:streamChunk`, and
  // `getUiMessages` calls `chat:getUiMessages`. A name that begins with "on" is taken for an
  // event.
  const api = new Proxy({} as DomainClient<'chat'>, {
    get: (_target, name: string) =>
      name.startsWith('on')
        ? hear(`${name.charAt(2).toLowerCase()}${name.slice(3)}`)
        : (...args: unknown[]) => call(name, ...args),
  });

  const chat: ChatTest = {
    ...notes,
    call,
    api,
    newChat: async (config = {}, noteId) => {
      const settings = { availableContexts: [], ...config };
      return ((await call('createSession', noteId ?? null, 'New chat', settings)) as { id: string }).id;
    },
    messages: (sessionId) => call('getUiMessages', sessionId),
    ask(sessionId, text, more) {
      const question = {
        id: `question ${text}`,
        role: 'user',
        parts: [{ type: 'text', text }],
      } as ChatUiMessage;
      // `more` comes last, so a test can replace even the messages.
      return chat.stream({ sessionId, messages: [question], ...more });
    },
    stream(request) {
      const requestId = `request ${++requests}`;
      const chunks: ChatStreamChunk[] = [];
      const end = Promise.withResolvers<string>();
      const waiting = new Set<() => void>();
      // Has to stand before the call below, or what is sent at once would be lost. Whatever isn't
      // a chunk ends the answer.
      listeners.set(requestId, (name, payload) => {
        if (name === 'chat:streamChunk') chunks.push(payload.chunk as ChatStreamChunk);
        else end.resolve(name === 'chat:streamDone' ? 'done' : (payload.error as string));
        for (const look of waiting) look();
      });
      const body = { requestId, trigger: 'submit-message', modelId: 'openai/writer', ...request };
      // Not awaited, so the test can watch the answer grow. A refusal comes as a result and not as
      // an event, so it has to settle `ended` here.
      void call('streamUiMessage', body).then((result: { success: boolean; error?: string }) => {
        if (!result.success) end.resolve(`refused: ${result.error}`);
      }, end.reject);
      return {
        requestId,
        chunks,
        text: () => chunks.map((chunk) => (chunk.type === 'text-delta' ? chunk.delta : '')).join(''),
        ended: end.promise,
        until: (condition) =>
          new Promise((resolve) => {
            const look = () => {
              if (!condition()) return;
              waiting.delete(look);
              resolve();
            };
            waiting.add(look);
            // Looks at once: the condition may hold already, with no further event to come.
            look();
          }),
      };
    },
    closeWindow: () => {
      isOpen = false;
    },
    openWindow: () => {
      isOpen = true;
    },
  };
  return chat;
}
