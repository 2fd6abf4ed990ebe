import { randomUUID } from 'node:crypto';
import { type ChatStreamChunk, type ChatUiMessage, isToolPart } from '#shared/chat/message.ts';
import type { WriteChunk } from '../routes/route.ts';
import type { MessageStatus } from '../sessions/stored-message.ts';
import { settleMessage } from './settled-calls.ts';
import type { AnswerEvents } from './window-chunks.ts';

export interface AnswerJob {
  readonly events: AnswerEvents;
  /** The user has stopped it. */
  readonly signal: AbortSignal;
  /** The answer that goes on. Absent for a new one. */
  readonly continued?: ChatUiMessage | undefined;
  /** Writes the answer; settles when it is complete. */
  write(write: WriteChunk): Promise<unknown>;
  /** The first word, or the first call of a tool. */
  onBegun(): void;
  /** Answers it as it is stored, or null when it isn't worth that. `hasBegun`: there is a word or a call of a tool. */
  save(answer: ChatUiMessage, status: MessageStatus, hasBegun: boolean): Promise<ChatUiMessage | null>;
  /** Stores what there is of it between two calls of the model: a crash would else take all of them away. */
  keep?(answer: ChatUiMessage): Promise<unknown>;
  /** It has failed, and nothing of it was worth storing. */
  onUnanswered(): Promise<void>;
  /** Nobody is there to read it any more. */
  onWindowGone(): void;
}

/** The model may write no more at once. Nothing is wrong, but the user has to ask for the rest. */
export class AnswerCutShort extends Error {
  override readonly name = 'AnswerCutShort';
}

const CANCELLED = 'Cancelled by user';
const BROKEN_OFF = 'The answer broke off before this was done.';

/**
 * Passes an answer on to its window while it is written, and stores it before the window hears that it is over: complete,
 * or as much of it as there was. Ends with one event, whatever happens.
 */
export async function streamAnswer(job: AnswerJob): Promise<void> {
  const { events, signal, continued } = job;
  const { createUIMessageStream } = await import('ai');
  let answer: ChatUiMessage | undefined;
  let failure: { error: unknown } | undefined;
  const stream = createUIMessageStream<ChatUiMessage>({
    originalMessages: continued ? [continued] : [],
    generateId: randomUUID,
    async execute({ writer }) {
      const { waitedMs } = continued?.metadata ?? {};
      writer.write({ type: 'start', ...(waitedMs && { messageMetadata: { waitedMs } }) });
      await job.write((chunk) => writer.write(chunk));
    },
    onError(error) {
      failure ??= { error };
      return '';
    },
    async onStepFinish({ responseMessage }) {
      const last = responseMessage.parts.at(-1);
      // Else it was the last step.
      if (!last || !isToolPart(last)) return;
      await job
        .keep?.(settleMessage(responseMessage, BROKEN_OFF))
        .catch((error) => console.error('[Chat] A part of an answer was not stored:', error));
    },
    onFinish({ responseMessage }) {
      answer = responseMessage;
    },
  });

  const pieces = new OpenPieces();
  let hasBegun = false;
  for await (const chunk of stream) {
    if (chunk.type === 'error') continue;
    // A step that broke off ends without the ends of its texts, and the window takes none after it.
    if (chunk.type === 'finish-step') for (const end of pieces.takeTextEnds()) events.chunk(end);
    pieces.follow(chunk);
    if (!hasBegun && isWordOrCall(chunk)) {
      hasBegun = true;
      job.onBegun();
    }
    if (!events.chunk(chunk)) job.onWindowGone();
  }

  const isStopped = signal.aborted;
  const status = isStopped || failure ? 'aborted' : 'complete';
  const whatHappened = isStopped ? CANCELLED : BROKEN_OFF;
  const settled = answer && settleMessage(answer, whatHappened);
  const stored = settled && hasContent(settled) ? await job.save(settled, status, hasBegun) : null;

  for (const toolCallId of callsSettledIn(answer, settled)) {
    events.chunk({ type: 'tool-output-error', toolCallId, errorText: whatHappened });
  }
  for (const end of pieces.ends()) events.chunk(end);
  const { dbId, createdAt, isAborted } = stored?.metadata ?? {};
  const messageMetadata = {
    ...(dbId && { dbId }),
    ...(createdAt && { createdAt }),
    ...(isAborted && { isAborted }),
  };
  if (failure && !isStopped && !(failure.error instanceof AnswerCutShort)) {
    if (stored) events.chunk({ type: 'message-metadata', messageMetadata });
    else await job.onUnanswered();
    console.error('[Chat] An answer failed:', failure.error);
    events.error(failure.error);
    return;
  }
  if (isStopped && stored) events.chunk({ type: 'message-metadata', messageMetadata });
  events.chunk(isStopped ? { type: 'abort' } : { type: 'finish', messageMetadata });
  events.done();
}

const isWordOrCall = (chunk: ChatStreamChunk) =>
  (chunk.type === 'text-delta' && chunk.delta.trim() !== '') ||
  chunk.type === 'tool-input-start' ||
  chunk.type === 'tool-input-available';

function hasContent({ parts }: ChatUiMessage): boolean {
  return parts.some((part) =>
    part.type === 'text' || part.type === 'reasoning' ? part.text.trim() !== '' : part.type !== 'step-start',
  );
}

/** Calls that were still running: the window would show them so for ever. */
function callsSettledIn(before: ChatUiMessage | undefined, after: ChatUiMessage | undefined): string[] {
  return (after?.parts ?? []).flatMap((part, index) => {
    const was = before?.parts[index];
    const isSettled = isToolPart(part) && was && isToolPart(was) && was.state !== part.state;
    return isSettled ? [part.toolCallId] : [];
  });
}

/** What has begun in the window and has no end yet. */
class OpenPieces {
  readonly #texts = new Map<string, 'text-end' | 'reasoning-end'>();
  #isInStep = false;

  follow(chunk: ChatStreamChunk): void {
    if (chunk.type === 'text-start') this.#texts.set(chunk.id, 'text-end');
    else if (chunk.type === 'reasoning-start') this.#texts.set(chunk.id, 'reasoning-end');
    else if (chunk.type === 'text-end' || chunk.type === 'reasoning-end') this.#texts.delete(chunk.id);
    else if (chunk.type === 'start-step') this.#isInStep = true;
    else if (chunk.type === 'finish-step') this.#isInStep = false;
  }

  takeTextEnds(): ChatStreamChunk[] {
    const ends = [...this.#texts].map(([id, type]): ChatStreamChunk => ({ type, id }));
    this.#texts.clear();
    return ends;
  }

  ends(): ChatStreamChunk[] {
    const texts = this.takeTextEnds();
    return this.#isInStep ? [...texts, { type: 'finish-step' }] : texts;
  }
}
