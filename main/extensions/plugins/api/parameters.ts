import * as v from 'valibot';

/** The number by which plugins know a note, one of its parts, or a folder. */
export const alias = v.pipe(v.number(), v.integer(), v.minValue(1));
export const optionalAlias = v.optional(v.nullable(alias));
