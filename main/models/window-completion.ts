/*
 * Turns a window's completion request into a call of the user's model for small tasks. System
 * messages are joined into one instruction, and the others stay a conversation. A whole answer is
 * returned as text; a streamed one goes to the window as chunk events, closed by either a `done`
 * or an `error` event.
 */
import type { CompletionRequest } from '#bridge/contract/language-models.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import { getExtraAiModel } from './extra-ai.ts';
import { type AiPurpose, getOrvoRequestOptions } from './request-options.ts';

/** A window asks the user's model for small tasks: the text is the answer, or comes piece by piece as events. */
export async function completeForWindow(
  window: Sender,
  request: CompletionRequest,
): Promise<string | { success: true }> {
  const { temperature, max_tokens: maxOutputTokens, noteId, purpose = 'unregistered' } = request;
  const { generateText, streamText } = await import('ai');
  // Two system messages "A" and "B" become "A", a blank line, "B". With none the text is empty,
  // and `ask` leaves `system` out.
  const system = request.messages
    .filter(({ role }) => role === 'system')
    .map(({ content }) => content)
    .join('\n\n');
  // A temperature of 0 is sent, too, as only undefined is left out.
  const ask = () => ({
    model: getExtraAiModel(),
    ...(system && { system }),
    messages: request.messages.filter(
      (message): message is typeof message & { role: 'user' | 'assistant' } => message.role !== 'system',
    ),
    ...(temperature !== undefined && { temperature }),
    ...getOrvoRequestOptions({ noteId, purpose: purpose as AiPurpose }),
  });
  if (!request.stream) {
    const { text } = await generateText({ ...ask(), ...(maxOutputTokens && { maxOutputTokens }) });
    return text;
  }
  try {
    // Errors arrive as parts of the stream and are thrown below. The empty `onError` keeps the
    // library from also printing them.
    for await (const part of streamText({ ...ask(), onError() {} }).fullStream) {
      if (part.type === 'error') throw part.error;
      if (part.type === 'text-delta') safeSend(window, 'localModel:chunk', { content: part.text });
    }
  } catch (error) {
    // The window hears of the failure as an event, and the caller by the rejected promise.
    safeSend(window, 'localModel:error', { error: error instanceof Error ? error.message : String(error) });
    throw error;
  }
  safeSend(window, 'localModel:done', undefined);
  return { success: true };
}
