import type { ModelMessage, ToolContent, UIMessage } from 'ai';
import {
  type ChatImage,
  type ChatMessagePart,
  type ChatToolPart,
  type ChatUiMessage,
  getMessageAttachments,
  getMessageText,
  getToolPartName,
  isToolPart,
} from '#shared/chat/message.ts';
import { supportsChatImages } from '#shared/models/model-catalog.ts';
import { MAX_HISTORY_CHARS, MAX_IMAGES_FOR_MODEL, MAX_OLD_OUTPUT_CHARS } from '../constants.ts';
import { renderAttachmentReference } from '../context/documents.ts';
import { imagesOf, readImageDataUrl, UNAVAILABLE_IMAGE_TEXT } from '../context/images.ts';
import { denyWaitingCalls, settleMessage } from './settled-calls.ts';

/**
 * The conversation so far, as models take it. Whichever model has written an answer, another one can go on from it: what
 * only its maker understands stays out, such as its reasoning and what it has searched by itself.
 */

type PlainPart = UIMessage['parts'][number];

/** The last question gets `context` in front of it. */
export async function toModelHistory(
  messages: readonly ChatUiMessage[],
  { modelId, context }: { modelId: string; context: string },
): Promise<ModelMessage[]> {
  const { convertToModelMessages } = await import('ai');
  const question = messages.findLastIndex(({ role }) => role === 'user');
  const images = messages.flatMap(imagesOf).slice(-MAX_IMAGES_FOR_MODEL);
  const shown = new Set(supportsChatImages(modelId) ? images : []);
  const history = await Promise.all(
    messages.map(async (message, index): Promise<Omit<UIMessage, 'id'>> => {
      if (message.role !== 'user')
        return { role: 'assistant', parts: answerParts(message, index > question) };
      const text = index === question ? context : renderAttachmentReference(getMessageAttachments(message));
      return { role: 'user', parts: withPrependedText(await questionParts(message, shown), text) };
    }),
  );
  return convertToModelMessages(withinLimit(takingTurns(history)));
}

/** Some models refuse a conversation in which nobody has answered a question before the next one came. */
function takingTurns(messages: readonly Omit<UIMessage, 'id'>[]): Omit<UIMessage, 'id'>[] {
  const turns: Omit<UIMessage, 'id'>[] = [];
  for (const message of messages) {
    if (message.parts.every(({ type }) => type === 'step-start')) continue;
    const before = turns.at(-1);
    if (before?.role !== 'user' || message.role !== 'user') turns.push(message);
    else turns.splice(-1, 1, { ...before, parts: joinParts(before.parts, message.parts) });
  }
  return turns;
}

/** Servers of the user's own often take nothing but one text. */
function joinParts(before: readonly PlainPart[], after: readonly PlainPart[]): PlainPart[] {
  const [last, first] = [before.at(-1), after[0]];
  if (last?.type !== 'text' || first?.type !== 'text') return [...before, ...after];
  return [...before.slice(0, -1), { type: 'text', text: `${last.text}\n\n${first.text}` }, ...after.slice(1)];
}

async function questionParts(message: ChatUiMessage, shown: ReadonlySet<ChatImage>): Promise<PlainPart[]> {
  const parts = await Promise.all(
    message.parts.map(async (part): Promise<PlainPart[]> => {
      if (part.type === 'text') return [{ type: 'text', text: part.text }];
      if (part.type !== 'data-image') return [];
      const url = shown.has(part.data) ? await readImageDataUrl(part.data) : null;
      if (url === null) return [{ type: 'text', text: UNAVAILABLE_IMAGE_TEXT }];
      const { mediaType, filename } = part.data;
      return [{ type: 'file', mediaType, url, ...(filename && { filename }) }];
    }),
  );
  return parts.flat();
}

export function withPrependedText(parts: readonly PlainPart[], text: string): PlainPart[] {
  if (text === '') return [...parts];
  const place = parts.findIndex(({ type }) => type === 'text');
  if (place < 0) return [{ type: 'text', text }, ...parts];
  return parts.map((part, index) =>
    index === place && part.type === 'text' ? { ...part, text: `${text}\n\n${part.text}` } : part,
  );
}

/** Results from before the last question are shortened: the model can ask for them again. */
function answerParts(message: ChatUiMessage, isLatest: boolean): PlainPart[] {
  const { parts } = denyWaitingCalls(settleMessage(message, 'The call was not finished.'));
  return parts.flatMap((part: ChatMessagePart): PlainPart[] => {
    if (part.type === 'step-start') return [part];
    if (part.type === 'text') return part.text.trim() ? [{ type: 'text', text: part.text }] : [];
    return isOwnCall(part) ? [plainCall(part, isLatest)] : [];
  });
}

/** Not one that the model's maker has taken care of. */
const isOwnCall = (part: ChatMessagePart): part is ChatToolPart => isToolPart(part) && !part.providerExecuted;

/** As a dynamic call, which nobody holds against the present schema of its tool. */
function plainCall(part: ChatToolPart, isLatest: boolean): PlainPart {
  const call = {
    type: 'dynamic-tool' as const,
    toolName: sanitizeToolName(getToolPartName(part)),
    toolCallId: part.toolCallId,
    input: part.input ?? {},
  };
  if (part.state === 'output-available') {
    const output = isLatest ? part.output : shortened(part.output);
    return { ...call, state: 'output-available', output: output ?? null };
  }
  const errorText = part.state === 'output-denied' ? 'The user declined this call.' : (part.errorText ?? '');
  return { ...call, state: 'output-error', errorText };
}

/** Models refuse a conversation that names a tool otherwise. */
const sanitizeToolName = (name: string) => name.replace(/[^A-Za-z0-9_-]/g, '_').slice(0, 64) || 'tool';

function shortened(output: unknown): unknown {
  const text = typeof output === 'string' ? output : (JSON.stringify(output) ?? '');
  if (text.length <= MAX_OLD_OUTPUT_CHARS) return output;
  return `${text.slice(0, MAX_OLD_OUTPUT_CHARS).toWellFormed()} [… shortened; call the tool again for the rest]`;
}

/**
 * A long answer reads more notes than any model keeps in mind, and would fail after all that work. What it has read last
 * stays whole.
 */
export function shortenEarlierResults(messages: readonly ModelMessage[]): ModelMessage[] {
  let size = 0;
  const shorten = <Part extends ToolContent[number]>(part: Part): Part => {
    if (part.type !== 'tool-result' || !('value' in part.output)) return part;
    const { value } = part.output;
    const isLatest = size === 0;
    size += JSON.stringify(value).length;
    if (isLatest || size <= MAX_HISTORY_CHARS) return part;
    const short = shortened(value);
    return short === value ? part : { ...part, output: { type: 'text', value: short as string } };
  };
  return messages
    .toReversed()
    .map((message) =>
      message.role === 'tool'
        ? { ...message, content: message.content.toReversed().map(shorten).toReversed() }
        : message,
    )
    .toReversed();
}

/** Leaves out the beginning of a conversation that has become too long; what remains begins with a question. */
function withinLimit(messages: readonly Omit<UIMessage, 'id'>[]): Omit<UIMessage, 'id'>[] {
  let room = MAX_HISTORY_CHARS;
  const sizes = messages.map(({ parts }) =>
    parts.reduce((size, part) => size + (part.type === 'file' ? 0 : JSON.stringify(part).length), 0),
  );
  let start = messages.length - 1;
  while (start > 0 && room >= (sizes[start - 1] ?? 0)) room -= sizes[--start] ?? 0;
  while (start > 0 && start < messages.length - 1 && messages[start]?.role !== 'user') start++;
  return messages.slice(start);
}

export interface PlainTurn {
  role: 'user' | 'assistant';
  text: string;
  images: readonly ChatImage[];
}

export interface PlainConversation {
  history: PlainTurn[];
  question: PlainTurn;
}

/** For models that know no tools: what was said, in turns. The question at the end gets `context` in front of it. */
export function toPlainConversation(messages: readonly ChatUiMessage[], context: string): PlainConversation {
  const turns: PlainTurn[] = [];
  for (const message of messages) {
    const turn: PlainTurn = {
      role: message.role === 'user' ? 'user' : 'assistant',
      text: getMessageText(message).trim(),
      images: imagesOf(message),
    };
    if (turn.text === '' && turn.images.length === 0) continue;
    const before = turns.at(-1);
    if (before?.role !== turn.role) turns.push(turn);
    else Object.assign(before, joinTurns(before, turn));
  }
  const results = describeLatestCalls(messages.at(-1));
  const last = turns.at(-1)?.role === 'user' ? turns.pop() : undefined;
  const text = [context, last?.text, results].filter(Boolean).join('\n\n');
  return { history: turns, question: { role: 'user', text, images: last?.images ?? [] } };
}

/** As many as have room; they begin with a question. */
export function latestTurns(history: readonly PlainTurn[], maxChars: number): PlainTurn[] {
  const latest: PlainTurn[] = [];
  let room = maxChars;
  for (const turn of history.toReversed()) {
    room -= turn.text.length;
    if (room < 0) break;
    latest.unshift(turn);
  }
  return latest[0]?.role === 'assistant' ? latest.slice(1) : latest;
}

const joinTurns = (before: PlainTurn, turn: PlainTurn) => ({
  text: [before.text, turn.text].filter(Boolean).join('\n\n'),
  images: [...before.images, ...turn.images],
});

/** The user has agreed to calls that another model has asked for, and this one goes on from their results. */
function describeLatestCalls(answer: ChatUiMessage | undefined): string {
  if (answer?.role !== 'assistant') return '';
  const calls = answer.parts.filter(isOwnCall).map((part) => {
    const result =
      part.state === 'output-available' ? JSON.stringify(part.output) : (part.errorText ?? 'declined');
    return `- ${getToolPartName(part)}(${JSON.stringify(part.input)}): ${result}`;
  });
  if (calls.length === 0) return '';
  return [
    'These steps were taken for your answer:',
    ...calls,
    'Go on with your answer to my last question.',
  ].join('\n');
}
