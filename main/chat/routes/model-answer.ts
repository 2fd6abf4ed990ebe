import type { ModelMessage, StreamTextResult, ToolSet } from 'ai';
import { modelCatalogService } from '#main/models/catalog/model-catalog-service.ts';
import { type ReplyEnd, tellsItsEnd } from '#main/models/reply-end.ts';
import type { ChatStreamChunk } from '#shared/chat/message.ts';
import { MAX_ANSWER_STEPS } from '../constants.ts';
import { AnswerCutShort } from '../turns/answer.ts';
import { shortenEarlierResults } from '../turns/history.ts';
import type { WriteChunk } from './route.ts';

/** Who asks right after the first start is ahead of the list of models, without which the gateway takes no question. */
export async function awaitCloudModels(): Promise<void> {
  const { cloudCatalog } = await modelCatalogService.ensureCloudCatalogLoaded();
  if (!cloudCatalog) throw new Error('Cannot connect to API: the models are not known yet');
}

/** To be added to each step of a model that calls tools. */
export const settingsOfStep = ({
  stepNumber,
  messages,
}: {
  stepNumber: number;
  messages: ModelMessage[];
}) => ({
  messages: shortenEarlierResults(messages),
  // In its last one it says what it has found: it would else end in the middle of its search, without a word.
  ...(stepNumber === MAX_ANSWER_STEPS - 1 && { toolChoice: 'none' as const }),
});

/** Hands on what a model writes. Fails when it fails, and when its reply breaks off. */
export async function writeModelAnswer<Tools extends ToolSet>(
  result: StreamTextResult<Tools, never>,
  write: WriteChunk,
): Promise<void> {
  let end: ReplyEnd = { finishReason: 'other' };
  let failure: { error: unknown } | undefined;
  const stream = result.toUIMessageStream({
    sendStart: false,
    // What tools fail with is for the model and the user to read; it fails no answer.
    redactToolErrors: false,
    onError: (error) => {
      failure ??= { error };
      return '';
    },
    messageMetadata: ({ part }) => {
      if (part.type === 'finish') end = part;
      return undefined;
    },
  });
  for await (const chunk of stream) {
    if (chunk.type === 'abort') throw new DOMException('The operation was aborted.', 'AbortError');
    if (chunk.type !== 'error' && chunk.type !== 'finish') write(chunk as ChatStreamChunk);
  }
  const { ToolChoiceViolationError } = await import('ai');
  // Some models go on searching in their last step, too.
  if (ToolChoiceViolationError.isInstance(failure?.error)) throw new AnswerCutShort();
  if (failure) throw failure.error;
  if (!tellsItsEnd(end)) throw new Error('Cannot connect to API: the answer broke off');
  if (end.finishReason === 'length') throw new AnswerCutShort();
}
