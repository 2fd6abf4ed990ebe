/*
 * Turns whatever a tool replies into one text part for the model. Each part of the reply becomes
 * text or a short label in brackets, the texts are joined by line breaks, and the result is cut to
 * a maximum length. A reply marked as an error is thrown instead, with its text as the message.
 */
import { mcpToolReplyText } from '#shared/mcp/tool-calls.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { MAX_ANSWER_LENGTH } from '../constants.ts';

export interface TextAnswer {
  content: { type: 'text'; text: string }[];
}

/** What a tool has answered, as texts: pictures and sounds would be read to the model letter by letter. Fails when the tool does. */
export function toTextAnswer(reply: unknown): TextAnswer {
  if (isPlainObject(reply) && reply.isError === true) throw new Error(cut(failureText(reply)));
  const parts = isPlainObject(reply) && Array.isArray(reply.content) ? reply.content : [];
  const texts = parts.map(textOf).filter(Boolean);
  // Also reached when every part came out empty, since those were filtered out above.
  const text = texts.length > 0 ? texts.join('\n') : mcpToolReplyText(reply);
  return { content: [{ type: 'text', text: cut(text) }] };
}

function failureText(reply: Record<string, unknown>): string {
  try {
    return mcpToolReplyText(reply);
  } catch (error) {
    // Reading the text can itself throw; that message then describes the failure.
    return (error as Error).message;
  }
}

function textOf(part: unknown): string {
  if (!isPlainObject(part)) return '';
  if (typeof part.text === 'string') return part.text;
  const { type, mimeType, uri, name, resource } = part;
  if (isPlainObject(resource)) {
    return typeof resource.text === 'string'
      ? resource.text
      : `[${String(resource.mimeType ?? 'A file')}: ${String(resource.uri)}]`;
  }
  if (typeof uri === 'string') return `[${String(name ?? 'A resource')}: ${uri}]`;
  // An image part without text or uri becomes, say, [image/png].
  return `[${String(mimeType ?? type)}]`;
}

function cut(text: string): string {
  if (text.length <= MAX_ANSWER_LENGTH) return text;
  // The cut can split a surrogate pair; toWellFormed replaces the lone half. The note comes on top
  // of the limit.
  return `${text.slice(0, MAX_ANSWER_LENGTH).toWellFormed()}\n[… cut after ${MAX_ANSWER_LENGTH} of ${text.length} characters]`;
}
