import { type GenericSchema, getTitle, is } from 'valibot';
import { bytes } from '#bridge/contract/operation.ts';
import { isPlainObject } from '#shared/plain-object.ts';

/** What the schemas of arguments say to callers who send JSON and see no source. */

/** The parts of schemas that the contract uses. */
interface Schema extends GenericSchema {
  readonly entries?: Record<string, Schema>;
  readonly item?: Schema;
  readonly wrapped?: Schema;
  readonly value?: Schema;
  readonly literal?: unknown;
  readonly options?: readonly (Schema | string | number)[];
}

const LEFT_OUT = ['optional', 'nullish'];
const isSchema = (part: Schema | string | number): part is Schema => typeof part === 'object';

export function takesBytes(schema: GenericSchema): boolean {
  if (schema === bytes) return true;
  const { entries = {}, item, wrapped, value, options = [] } = schema as Schema;
  const parts = [...Object.values(entries), item, wrapped, value, ...options.filter(isSchema)];
  return parts.some((part) => part && takesBytes(part));
}

/** `noteId: string`, `{ title?: string | null }`: as TypeScript has it, which agents read well. */
export function describeArgument(schema: GenericSchema): string {
  const name = nameOf(schema as Schema);
  const mark = LEFT_OUT.includes(schema.type) ? '?' : '';
  return name ? `${name}${mark}: ${describe(schema as Schema)}` : `${describe(schema as Schema)}${mark}`;
}

function nameOf(schema: Schema): string | undefined {
  return getTitle(schema) ?? (schema.wrapped && nameOf(schema.wrapped));
}

function describe(schema: Schema): string {
  const { type, entries, item, wrapped, value, literal, options = [] } = schema;
  if (type === 'optional') return describe(wrapped as Schema);
  if (type === 'nullable' || type === 'nullish') return `${describe(wrapped as Schema)} | null`;
  if (type === 'literal') return JSON.stringify(literal);
  if (type === 'array') return `${inBrackets(describe(item as Schema))}[]`;
  if (type === 'record') return `{ [key]: ${describe(value as Schema)} }`;
  if (entries) {
    const fields = Object.entries(entries).map(
      ([name, field]) => `${name}${LEFT_OUT.includes(field.type) ? '?' : ''}: ${describe(field)}`,
    );
    return fields.length > 0 ? `{ ${fields.join(', ')} }` : 'object';
  }
  if (options.length > 0)
    return options
      .map((option) => (isSchema(option) ? describe(option) : JSON.stringify(option)))
      .join(' | ');
  return ['string', 'number', 'boolean'].includes(type) ? type : 'any';
}

const inBrackets = (text: string) => (text.includes(' | ') ? `(${text})` : text);

/** JSON has no `undefined`: where something may be left out but must not be null, null says that it is left out. */
export function withoutNulls(schema: GenericSchema, given: unknown): unknown {
  const { entries, item, wrapped, options = [] } = schema as Schema;
  if (given === null) return LEFT_OUT.includes(schema.type) && !is(schema, null) ? undefined : null;
  if (wrapped) return withoutNulls(wrapped, given);
  if (entries && isPlainObject(given)) {
    return Object.fromEntries(
      Object.entries(given).flatMap(([name, value]) => {
        const field = Object.hasOwn(entries, name) ? entries[name] : undefined;
        const kept = field ? withoutNulls(field, value) : value;
        return kept === undefined ? [] : [[name, kept]];
      }),
    );
  }
  if (item && Array.isArray(given)) return given.map((one) => withoutNulls(item, one));
  for (const option of options.filter(isSchema)) {
    const taken = withoutNulls(option, given);
    if (is(option, taken)) return taken;
  }
  return given;
}

/**
 * What somebody means who has typed an argument into a terminal, where all is text: JSON where the operation takes that,
 * else the text itself. A title of digits stays a title.
 */
export function readWord(schema: GenericSchema, word: string): unknown {
  let value: unknown;
  try {
    value = JSON.parse(word);
  } catch {
    return word;
  }
  if (value === null || typeof value === 'string') return value;
  const takesText = is(schema, word);
  if (typeof value === 'object') return takesText && !is(schema, value) ? word : value;
  return takesText && schema.type !== 'unknown' ? word : value;
}
