import { isPlainObject } from '../plain-object.ts';

/** Calls of tools that failed: which of them still matter, and what they say. */

interface ComparedCall {
  tool: string;
  args: unknown;
}

/**
 * The places of failed calls that a later one has repeated, in which nobody needs to see the first try. A call without
 * anything to compare counts as neither.
 */
export function retriedFailures<Call>(
  calls: readonly Call[],
  compared: (call: Call) => ComparedCall | undefined,
  failed: (call: Call) => boolean,
): Set<number> {
  const retried = new Set<number>();
  const later: ComparedCall[] = [];
  for (const [place, call] of [...calls.entries()].toReversed()) {
    const own = compared(call);
    if (!own) continue;
    if (failed(call) && later.some(({ tool, args }) => tool === own.tool && sameShared(own.args, args))) {
      retried.add(place);
    }
    later.push(own);
  }
  return retried;
}

/** A call is often mended by an argument more or less: what both give has to be the same. */
function sameShared(one: unknown, other: unknown): boolean {
  if (!isPlainObject(one) || !isPlainObject(other)) return isSame(one, other);
  return Object.keys(one).every((name) => !Object.hasOwn(other, name) || isSame(one[name], other[name]));
}

function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((member, index) => isSame(member, other[index]));
  }
  if (!isPlainObject(one) || !isPlainObject(other)) return false;
  const names = Object.keys(one);
  return (
    names.length === Object.keys(other).length &&
    names.every((name) => Object.hasOwn(other, name) && isSame(one[name], other[name]))
  );
}

/** "MCP error -32602: ", "AI_ToolExecutionError: ", "Error: ", one behind the other. */
const WRAPPING = /^(?:MCP error -?\d+|[\w.]*(?:Error|Exception))(?:\s*\(?-?\d*\)?)?:\s+/;

/** What a failed call has to say to a person. Services wrap it in names of errors, and in JSON. */
export function readableToolError(errorText: string): string {
  let text = errorText.trim();
  while (WRAPPING.test(text)) text = text.replace(WRAPPING, '');
  const start = text.search(/[[{]/);
  const said = start < 0 ? undefined : messageIn(parseJson(text.slice(start)));
  if (!said) return text || errorText;
  // What stands in front of it often says where the failure came from.
  const lead = text.slice(0, start).trim();
  return lead && !said.startsWith(lead) ? `${lead} ${said}` : said;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const MESSAGE_FIELDS = [
  'message',
  'error_description',
  'detail',
  'error',
  'errors',
  'title',
  'text',
  'content',
];

function messageIn(value: unknown): string | undefined {
  if (typeof value === 'string') return value.trim() || undefined;
  if (Array.isArray(value)) {
    const messages = value.flatMap((member) => messageIn(member) ?? []);
    return messages.length > 0 ? [...new Set(messages)].join('\n') : undefined;
  }
  if (!isPlainObject(value)) return undefined;
  for (const field of MESSAGE_FIELDS) {
    const message = messageIn(value[field]);
    if (message) return message;
  }
  return undefined;
}
