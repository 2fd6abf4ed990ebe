import type { ChatStreamChunk, ChatUiMessage } from '#shared/chat/message.ts';
import type { ChatSession } from '#shared/chat/session.ts';
import type { ChatScope } from '../access/chat-access.ts';
import type { TurnTools } from '../tools/turn-tools.ts';

/** What a model is asked. */
export interface ChatTurn {
  readonly session: ChatSession;
  /** What the tools on notes may read. */
  readonly scope: ChatScope;
  readonly modelId: string;
  readonly maxMode: boolean | undefined;
  readonly preferredToolNames: readonly string[] | undefined;
  /** The conversation with the question at its end, or with an answer that goes on. */
  readonly messages: readonly ChatUiMessage[];
  readonly hiddenSourceIds: readonly string[];
  /** Opens the tools of all services, once. */
  openTools(): Promise<TurnTools>;
  readonly signal: AbortSignal;
}

/** What an answer is made of. Its beginning and its end are the caller's. */
export type WriteChunk = (chunk: ChatStreamChunk) => void;

/**
 * Settles when the answer is complete; fails when it isn't, be it because the user has stopped it. What it answers runs once
 * the answer is stored.
 */
export type AnswerRoute = (turn: ChatTurn, write: WriteChunk) => Promise<void | (() => Promise<void>)>;
