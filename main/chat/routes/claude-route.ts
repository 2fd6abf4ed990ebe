/*
 * Sends the question with its latest history to Claude and writes the reply as one run of text.
 * Notes go in as context ahead of time, since there are no tools to fetch them with. Turns are
 * first cut to size, then their images are read, and the last turn is split off as the prompt.
 */
import { randomUUID } from 'node:crypto';
import { streamClaudeChat } from '#main/models/claude/chat-stream.ts';
import { isAbortError } from '#main/models/failures/abort-error.ts';
import { CodedError, hasCode } from '#shared/coded-error.ts';
import { getClaudeBaseModelId } from '#shared/models/model-catalog.ts';
import { CLAUDE_SPACE, MAX_HISTORY_CHARS, MAX_IMAGES_FOR_MODEL } from '../constants.ts';
import { readChatImages, UNAVAILABLE_IMAGE_TEXT } from '../context/images.ts';
import { CLAUDE_CHAT_INSTRUCTIONS } from '../context/instructions.ts';
import { latestTurns, type PlainTurn, toPlainConversation } from '../turns/history.ts';
import { contextOfQuestion } from './question.ts';
import type { AnswerRoute } from './route.ts';

/**
 * Errors with one of these codes pass unchanged; other failures but aborts are wrapped.
 */
const CODES = ['CLAUDE_DISABLED', 'CLAUDE_MODEL_UNAVAILABLE', 'CLAUDE_REQUEST_FAILED'] as const;

/** The user's Claude subscription, without tools. */
export const answerWithClaude: AnswerRoute = async (turn, write) => {
  const conversation = toPlainConversation(turn.messages, await contextOfQuestion(turn, CLAUDE_SPACE));
  const turns = [...latestTurns(conversation.history, MAX_HISTORY_CHARS), conversation.question];
  // The limit counts over all turns and favours the newest: with a limit of 2, images a, b and c
  // leave b and c.
  const shown = new Set(turns.flatMap(({ images }) => images).slice(-MAX_IMAGES_FOR_MODEL));
  const toMessage = async ({ role, text, images }: PlainTurn) => {
    // Fewer images may come back than the turn has. Only the number matters: three images with one
    // read give two placeholders.
    const read = await readChatImages(images.filter((image) => shown.has(image)));
    // Claude refuses a conversation with an empty message in it.
    const missing = images.slice(read.length).map(() => UNAVAILABLE_IMAGE_TEXT);
    return { role, text: [...missing, text].filter(Boolean).join('\n\n'), images: read };
  };
  const abortController = new AbortController();
  // The stream takes a controller, while the turn has only a signal, so aborts are passed on.
  turn.signal.addEventListener('abort', () => abortController.abort(), { once: true });
  // A listener doesn't fire for a signal that was aborted before it was added.
  if (turn.signal.aborted) abortController.abort();

  const id = randomUUID();
  let hasText = false;
  // The start is written once, with the first text, so an empty reply opens no text part.
  const add = (delta: string) => {
    if (!hasText) write({ type: 'text-start', id });
    hasText = true;
    write({ type: 'text-delta', id, delta });
  };
  write({ type: 'start-step' });
  try {
    const history = await Promise.all(turns.map(toMessage));
    // Promise.all keeps the order, so the last entry is the question. Popping it keeps it from
    // being sent twice.
    const question = history.pop();
    const events = streamClaudeChat({
      abortController,
      model: getClaudeBaseModelId(turn.modelId),
      prompt: question?.text ?? '',
      images: question?.images ?? [],
      history,
      systemPrompt: CLAUDE_CHAT_INSTRUCTIONS,
    });
    for await (const event of events) {
      // The full text of an event counts only if nothing has been written yet; otherwise it would
      // repeat the deltas.
      if (event.type === 'text-delta') add(event.delta);
      else if (!hasText && event.text) add(event.text);
    }
  } catch (error) {
    if (isAbortError(error)) throw error;
    // Windows have a text for each of these.
    throw hasCode(error, ...CODES)
      ? error
      : new CodedError('CLAUDE_REQUEST_FAILED', undefined, { cause: error });
  }
};
