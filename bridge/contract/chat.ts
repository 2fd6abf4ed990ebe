import * as v from 'valibot';
import type { ChatStreamChunk, ChatUiMessage } from '#shared/chat/message.ts';
import type { ChatContextConfig, ChatSession } from '#shared/chat/session.ts';
import type { FailureDetails } from '#shared/coded-error.ts';
import type { ErrorCode } from '#shared/error-codes.ts';
import { accountDomain, named, operation } from './operation.ts';

const id = named('id', v.string());
const noteId = named('noteId', v.nullable(v.string()));
/** Kept as it is given. */
const config = v.looseObject({}) as unknown as v.GenericSchema<ChatContextConfig>;

const part = v.looseObject({ type: v.string() });
const message = v.looseObject({
  id: v.string(),
  role: v.picklist(['user', 'assistant', 'system']),
  parts: v.array(part),
}) as unknown as v.GenericSchema<ChatUiMessage>;

const updates = v.object({
  title: v.optional(v.string()),
  config: v.optional(config),
  /** Takes the note out of a chat about a personal one. */
  noteId: v.optional(v.null()),
});
export type ChatSessionUpdates = v.InferOutput<typeof updates>;

const streamRequest = v.object({
  /** Made up by the window, a new one for each answer. Its events carry it. */
  requestId: v.optional(v.string()),
  sessionId: id,
  modelId: v.optional(v.string()),
  maxMode: v.optional(v.boolean()),
  /**
   * The conversation as the window shows it. The core has its own; of these count the question at the end, how many
   * questions there are, and in an answer at the end the user's yes or no to calls of tools.
   */
  messages: v.array(message),
  trigger: v.picklist(['submit-message', 'regenerate-message']),
  /** Tools that the user has picked, by the names that models know them by. */
  preferredToolNames: v.optional(v.array(v.string())),
});
export type ChatStreamRequest = v.InferInput<typeof streamRequest>;

export type ChatStreamResult = { success: true } | { success: false; error?: string; errorCode?: ErrorCode };

export const chat = accountDomain<ChatEvents>().operations({
  /**
   * Errors of this and the next ones: "Session not found", "Invalid workspace chat configuration", and, when the account
   * may no longer read what the chat is about, "workspace_access_revoked", "channel_access_revoked",
   * "folder_access_revoked" or "note_access_revoked".
   */
  createSession: operation([noteId, named('title', v.string()), config]).answers<ChatSession>(),
  /** The latest first. Without a note: all that aren't about a team's note. */
  getSessions: operation([noteId, v.optional(v.string())]).answers<ChatSession[]>(),
  updateSession: operation([id, updates]).answers<ChatSession>(),
  /** Ends an answer that is being written into it. */
  deleteSession: operation([id]).answers<void>(),
  getUiMessages: operation([id]).answers<ChatUiMessage[]>(),
  /**
   * Takes back a question whose answer was stopped, with that answer: the one of this id (`dbId`), else the last one.
   * False when there is none.
   */
  deleteLastAbortedMessages: operation([id, v.optional(v.string())]).answers<boolean>(),
  /**
   * Answers once the request is accepted; the answer itself comes as events. Errors: "Missing requestId", "Window not
   * found", "chat_request_active".
   */
  streamUiMessage: operation([streamRequest]).answers<ChatStreamResult>({ windowOnly: true }),
  /** Answers when what was written by then is stored. */
  abortUiStream: operation([v.optional(v.string())]).answers<ChatStreamResult>(),
});

interface ChatStreamEvent {
  requestId: string;
  /** Whose chat it is; null is the signed-out device. */
  accountId: string | null;
}

/** Only the window that has asked hears them. One `streamDone` or one `streamError` ends each answer. */
export interface ChatEvents {
  streamChunk: ChatStreamEvent & { chunk: ChatStreamChunk };
  streamDone: ChatStreamEvent;
  /** `error` is for `answerErrorText`. What was written by then is stored. */
  streamError: ChatStreamEvent & FailureDetails;
}
