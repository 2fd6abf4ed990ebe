import { toJsonSchema } from '@valibot/to-json-schema';
import type { FlexibleSchema } from 'ai';
import type { GenericSchema, InferOutput } from 'valibot';

/**
 * A schema as tools take it: models see it as JSON Schema, and no call gets to the tool that doesn't fit it. JSON
 * Schema has no word for what tidies the value up, nor for checks of our own.
 */
export function toolInput<Schema extends GenericSchema>(schema: Schema): FlexibleSchema<InferOutput<Schema>> {
  const describe = () => {
    const { $schema: _, ...described } = toJsonSchema(schema, {
      ignoreActions: ['trim', 'check'],
      // Some makers of models refuse a tool for what they don't know, and names are texts anyway.
      overrideSchema: ({ jsonSchema: { propertyNames: __, ...known } }) => known,
    });
    return described;
  };
  return {
    '~standard': { ...schema['~standard'], jsonSchema: { input: describe, output: describe } },
  } as FlexibleSchema<InferOutput<Schema>>;
}
