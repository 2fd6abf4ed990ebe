import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { estimateStructuredCloneBytes } from '#shared/chat/clone-size.ts';
import {
  RENDERER_TRUNCATED_TOOL_ERROR_TEXT,
  RENDERER_TRUNCATED_TOOL_OUTPUT,
} from '#shared/chat/cut-tool-output.ts';
import type { ChatStreamChunk, ChatUiMessage } from '#shared/chat/message.ts';
import { MAX_WINDOW_TOOL_OUTPUT_BYTES } from '../constants.ts';
import { answerFailure } from './answer-failure.ts';

/** What one window hears of its answer. False when it is gone. */
export interface AnswerEvents {
  chunk(chunk: ChatStreamChunk): boolean;
  done(): boolean;
  error(error: unknown): boolean;
}

/** The events name the account that runs now, whatever is on screen when they are sent. */
export function createAnswerEvents(window: Sender, requestId: string): AnswerEvents {
  const event = { requestId, accountId: getAccountOperationContext()?.accountId ?? null };
  return {
    chunk: (chunk) => safeSend(window, 'chat:streamChunk', { ...event, chunk: withoutLargeOutput(chunk) }),
    done: () => safeSend(window, 'chat:streamDone', event),
    error: (error) => safeSend(window, 'chat:streamError', { ...event, ...answerFailure(error) }),
  };
}

const isTooLarge = (value: unknown) =>
  estimateStructuredCloneBytes(value, MAX_WINDOW_TOOL_OUTPUT_BYTES) > MAX_WINDOW_TOOL_OUTPUT_BYTES;

/** A window that gets more than it can take at once gives the answer up. */
function withoutLargeOutput<Value extends object>(value: Value): Value {
  if ('output' in value && isTooLarge(value.output))
    return { ...value, output: RENDERER_TRUNCATED_TOOL_OUTPUT };
  if ('errorText' in value && typeof value.errorText === 'string' && isTooLarge(value.errorText)) {
    return { ...value, errorText: RENDERER_TRUNCATED_TOOL_ERROR_TEXT };
  }
  return value;
}

export const toWindowMessages = (messages: readonly ChatUiMessage[]): ChatUiMessage[] =>
  messages.map((message) => ({ ...message, parts: message.parts.map(withoutLargeOutput) }));
