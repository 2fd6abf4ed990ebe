import {
  custom,
  type GenericSchema,
  type InferInput,
  instance,
  looseObject,
  type ObjectEntries,
  type ObjectSchema,
  pipe,
  title,
} from 'valibot';

/**
 * How an operation is declared: a schema for each argument, then what it answers.
 *
 *     rename: operation([noteId, title]).answers<Note | null>({ lastSave: true }),
 *
 * The core checks every call against the schemas, whoever made it, and both sides take the types of the arguments from
 * them. Of an object only the keys that its schema names come through; `columns` and `unchecked` are the exceptions.
 *
 * Windows import types alone from the files that declare operations, else their program would carry all schemas.
 */
export interface Operation<Call = unknown> extends OperationTraits {
  readonly schemas: readonly GenericSchema[];
  /** Never there: it carries the types of the arguments and the answer. */
  readonly call?: Call;
}

/** What the core has to know of an operation besides. */
export interface OperationTraits {
  /**
   * It keeps what the user has just written or said: the last save of an open editor, the stop of a recording. It
   * still reaches an account's store when the cloud has ended the session, until that store closes.
   */
  readonly lastSave?: true;
  /** It works in the window that asks, so calls from outside Orvo are refused. */
  readonly windowOnly?: true;
  /**
   * Other programs, which may call whatever else works without a window, would give themselves more with it than they
   * have, or get round what is asked of them elsewhere.
   */
  readonly insideOnly?: true;
  /** Its answer holds bytes, which don't fit into the JSON that callers from outside get. */
  readonly answersBytes?: true;
}

type IsOptional<Schema> = Schema extends { type: 'optional' | 'nullish' } ? true : false;

/** Arguments at the end whose schema is `optional` or `nullish` may be left out. */
type ArgumentsOf<Schemas extends readonly GenericSchema[]> = Schemas extends readonly [
  ...infer Others extends readonly GenericSchema[],
  infer Last extends GenericSchema,
]
  ? IsOptional<Last> extends true
    ? [...ArgumentsOf<Others>, InferInput<Last>?]
    : [...ArgumentsOf<Others>, InferInput<Last>]
  : [];

export function operation<const Schemas extends readonly GenericSchema[]>(schemas: Schemas) {
  return {
    answers: <Answer>(
      traits: OperationTraits = {},
    ): Operation<(...args: ArgumentsOf<Schemas>) => Awaited<Answer>> => ({ schemas, ...traits }),
  };
}

/** Some columns of a row. Unknown ones come through too: whoever writes the row refuses them by their names. */
export function columns<const Entries extends ObjectEntries>(
  entries: Entries,
): GenericSchema<InferInput<ObjectSchema<Entries, undefined>>> {
  return looseObject(entries) as GenericSchema<InferInput<ObjectSchema<Entries, undefined>>>;
}

/** Tells callers from outside, who see no source, what an argument is. */
export function named<Schema extends GenericSchema>(name: string, schema: Schema): Schema {
  return pipe(schema, title(name)) as unknown as Schema;
}

/** Passed on as they are, however many. */
export const bytes: GenericSchema<Uint8Array> = instance(Uint8Array);

/** For what the operation itself refuses, with words of its own. */
export function unchecked<Value>(): GenericSchema<Value> {
  return custom<Value>(() => true);
}

/**
 * Whose operations a domain has. `account`: on the data of an account; windows may also address them to a named one:
 * `api.forAccount(id)`. `screen`: they work in the account on screen. `program`: they have nothing to do with anybody's
 * notes, and run outside every account: they work whoever is signed in, and an account can be left while one runs.
 */
export type DomainOwner = 'account' | 'screen' | 'program';

/** Operations that belong together, and what the core tells about the same: `started` is heard through `onStarted`. */
export interface Domain<
  Owner extends DomainOwner = DomainOwner,
  Operations = Record<string, Operation>,
  Events = unknown,
> {
  readonly of: Owner;
  readonly operations: Operations;
  /** Never there: it carries the payloads by the events' names. */
  readonly events?: Events;
}

const domainOf =
  <Owner extends DomainOwner>(of: Owner) =>
  // biome-ignore lint/complexity/noBannedTypes: no events at all
  <Events = {}>({ insideOnly }: Pick<OperationTraits, 'insideOnly'> = {}) => ({
    operations: <Operations extends Record<string, Operation>>(
      operations: Operations,
    ): Domain<Owner, Operations, Events> => ({
      of,
      operations: insideOnly ? stayInside(operations) : operations,
    }),
  });

function stayInside<Operations extends Record<string, Operation>>(operations: Operations): Operations {
  const inside = Object.entries(operations).map(([name, one]) => [name, { ...one, insideOnly: true }]);
  return Object.fromEntries(inside);
}

/** `export const study = accountDomain<StudyEvents>().operations({ … });` */
export const accountDomain = domainOf('account');
export const screenDomain = domainOf('screen');
export const programDomain = domainOf('program');

/** A domain's operations as functions. */
export type CallsOf<Operations> = {
  [Name in keyof Operations & string]: Operations[Name] extends Operation<infer Call> ? Call : never;
};
