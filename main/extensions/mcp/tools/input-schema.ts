/*
 * Rebuilds a tool's input schema from a fixed set of keywords, so that whatever isn't picked by
 * name is dropped. toModelSchema walks the schema from its root with clean, which first has
 * resolve fold references and allOf parts into one flat object and then copies what it knows. Both
 * draw on one shared budget of parts and one depth limit, and these are what end a schema that
 * leads into itself.
 */
import { isPlainObject } from '#shared/plain-object.ts';
import { MAX_DESCRIPTION_LENGTH, MAX_SCHEMA_LENGTH, MAX_SCHEMA_PARTS } from '../constants.ts';
import { oneLine } from './one-line.ts';

type Schema = Record<string, unknown>;

const TYPES = new Set(['string', 'number', 'integer', 'boolean', 'object', 'array']);
const PROPERTY_NAME = /^[\w.-]{1,64}$/;
const DEFINITION = /^#\/(?:\$defs|definitions)\/([^/]+)$/;
const MAX_DEPTH = 8;

/**
 * What a tool takes, as every maker of models accepts it. They refuse a whole request for one tool whose schema they don't
 * like, and servers write what they like: schemas that lead into themselves, types that nobody knows.
 */
export function toModelSchema(inputSchema: unknown): Schema {
  const root = objectOf(inputSchema);
  const definitions = { ...objectOf(root.definitions), ...objectOf(root.$defs) };
  let left = MAX_SCHEMA_PARTS;

  function resolve(value: unknown, depth: number): Schema {
    const schema = objectOf(value);
    const [, name] = (typeof schema.$ref === 'string' && DEFINITION.exec(schema.$ref)) || [];
    const parts = [...(name === undefined ? [] : [definitions[name]]), ...listOf(schema.allOf)];
    left -= parts.length;
    if (parts.length === 0 || depth > MAX_DEPTH || left < 0) return schema;
    // Later parts win over earlier ones, and the schema's own keywords win over both: a
    // description beside a $ref replaces the one in the definition.
    return Object.assign({}, ...parts.map((part) => resolve(part, depth + 1)), schema);
  }

  function clean(value: unknown, depth: number): Schema {
    // The budget counts down across the whole walk, so once it is spent each schema still to come
    // turns into {}, which allows any value.
    if (depth > MAX_DEPTH || --left < 0) return {};
    const schema = resolve(value, depth);
    const inner = (one: unknown) => clean(one, depth + 1);
    // ["array", "null"] gives "array"; "int64" gives nothing, and the type is left out.
    const type = [schema.type].flat().find((one) => TYPES.has(one as string));
    const { description, properties, required, additionalProperties } = schema;
    const choices = [...listOf(schema.anyOf), ...listOf(schema.oneOf)];
    const values = 'const' in schema ? [schema.const] : listOf(schema.enum);
    const named = Object.entries(objectOf(properties)).filter(([name]) => PROPERTY_NAME.test(name));
    const names = new Set<unknown>(named.map(([name]) => name));
    return {
      ...(type !== undefined && { type }),
      ...(typeof description === 'string' && { description: oneLine(description, MAX_DESCRIPTION_LENGTH) }),
      ...(values.length > 0 && { enum: values }),
      ...(type === 'array' && { items: inner(schema.items) }),
      ...(names.size > 0 && {
        properties: Object.fromEntries(named.map(([name, property]) => [name, inner(property)])),
        required: [...new Set(listOf(required))].filter((name) => names.has(name)),
      }),
      ...(isPlainObject(additionalProperties) && { additionalProperties: inner(additionalProperties) }),
      // At the top some take nothing but properties.
      ...(choices.length > 0 && depth > 0 && { anyOf: choices.map(inner) }),
    };
  }

  // The order matters: the empty properties stand in when clean found none, and type comes last,
  // so that a root of { type: 'string' } still ends as an object.
  const schema = { properties: {}, ...clean(root, 0), type: 'object' };
  // The server itself checks what it gets.
  return JSON.stringify(schema).length > MAX_SCHEMA_LENGTH ? { type: 'object', properties: {} } : schema;
}

const objectOf = (value: unknown): Schema => (isPlainObject(value) ? value : {});
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
