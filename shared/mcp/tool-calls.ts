import { isPlainObject } from '../plain-object.ts';

/** What goes to an MCP tool and comes back from it, for callers that deal in texts. */

/** Texts as the types that the tool's schema declares. Blank ones are left out; one that doesn't fit fails. */
export function coerceMcpToolArgs(
  values: Readonly<Record<string, string>>,
  inputSchema: unknown,
): Record<string, unknown> {
  const filled = Object.entries(values).filter(([, text]) => text.trim() !== '');
  return Object.fromEntries(
    filled.map(([name, text]) => [name, coerce(name, text, declaredType(inputSchema, name))]),
  );
}

function coerce(name: string, text: string, type: unknown): unknown {
  switch (type) {
    case 'number':
    case 'integer':
      if (DECIMAL.test(text)) return Number(text);
      throw new Error(`"${name}" must be a number`);
    case 'boolean':
      if (text === 'true' || text === 'false') return text === 'true';
      throw new Error(`"${name}" must be true or false`);
    case 'array':
    case 'object':
      try {
        return JSON.parse(text);
      } catch (error) {
        throw new Error(`"${name}" must be JSON`, { cause: error });
      }
    default:
      return text;
  }
}

/** "0x10" and "Infinity" are numbers to JavaScript, and nobody means them here. */
const DECIMAL = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(e[+-]?\d+)?\s*$/i;

/** Of several types that of a text, which fits as it is, else the first that isn't "null". */
function declaredType(inputSchema: unknown, name: string): unknown {
  const properties = isPlainObject(inputSchema) ? inputSchema.properties : undefined;
  const property =
    isPlainObject(properties) && Object.hasOwn(properties, name) ? properties[name] : undefined;
  const type = isPlainObject(property) ? property.type : undefined;
  if (!Array.isArray(type)) return type;
  return type.includes('string') ? 'string' : type.find((one) => one !== 'null');
}

/** What a tool has answered, as one text. Fails with it when the tool reports an error. */
export function mcpToolReplyText(reply: unknown): string {
  const text = textOf(reply);
  if (isPlainObject(reply) && reply.isError === true) throw new Error(text || 'The tool reported an error');
  return text;
}

function textOf(reply: unknown): string {
  if (isPlainObject(reply) && Array.isArray(reply.content)) {
    const texts = reply.content.map((part) => (isPlainObject(part) ? part.text : undefined));
    return texts.filter((text) => typeof text === 'string' && text !== '').join('\n');
  }
  return typeof reply === 'string' ? reply : (JSON.stringify(reply ?? null) ?? 'null');
}
