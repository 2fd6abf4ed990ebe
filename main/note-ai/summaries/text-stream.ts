import type { TextStreamPart, ToolSet } from 'ai';
import { type ReplyEnd, tellsItsEnd } from '#main/models/reply-end.ts';
import { CodedError } from '#shared/coded-error.ts';

export interface TextCallbacks {
  onChunk(text: string): void;
  onStatus?(status: 'streaming'): void;
  onDone(): void;
  onError(message: string, error: Error): void;
}

type Part = Pick<TextStreamPart<ToolSet>, 'type'> &
  ReplyEnd & {
    text?: string;
    delta?: string;
    error?: unknown;
  };

/**
 * Hands on what a model writes; pass it the `fullStream` of a request. Only a text that the model has ended is done: one
 * that breaks off fails, although the client library lets it end like any other.
 */
export async function streamTextToCallbacks(
  stream: AsyncIterable<Part>,
  callbacks: TextCallbacks,
): Promise<void> {
  let hasText = false;
  let isComplete = false;
  const fail = (error: Error): never => {
    callbacks.onError(error.message, error);
    throw error;
  };
  for await (const part of stream) {
    if (part.type === 'error') fail(errorOf(part.error));
    if (part.type === 'abort') throw new DOMException('The operation was aborted.', 'AbortError');
    // One that has reached its limit was cut.
    if (part.type === 'finish') isComplete = tellsItsEnd(part) && part.finishReason !== 'length';
    if (part.type !== 'text-delta') continue;
    if (!hasText) callbacks.onStatus?.('streaming');
    hasText = true;
    callbacks.onChunk(part.text ?? part.delta ?? '');
  }
  if (!isComplete) fail(new CodedError('SUMMARY_REPLY_INCOMPLETE'));
  callbacks.onDone();
}

const errorOf = (error: unknown): Error =>
  error instanceof Error ? error : new Error(String(error ?? '') || 'Unknown AI error');
