import {
  custom,
  type GenericSchema,
  type InferInput,
  instance,
  looseObject,
  type ObjectEntries,
  type ObjectSchema,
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

/** Passed on as they are, however many. */
export const bytes: GenericSchema<Uint8Array> = instance(Uint8Array);

/** For what the operation itself refuses, with words of its own. */
export function unchecked<Value>(): GenericSchema<Value> {
  return custom<Value>(() => true);
}

const ACCOUNT_DATA = Symbol('account data');

/** Operations on the data of an account. Windows may also address them to a named one: `api.forAccount(id)`. */
export type AccountData = { readonly [ACCOUNT_DATA]: true };

export function accountData<Operations extends Record<string, Operation>>(
  operations: Operations,
): Operations & AccountData {
  return { ...operations, [ACCOUNT_DATA]: true };
}

export function isAccountData(operations: object): boolean {
  return ACCOUNT_DATA in operations;
}

/** A domain's operations as functions. */
export type CallsOf<Operations> = {
  [Name in keyof Operations & string]: Operations[Name] extends Operation<infer Call> ? Call : never;
};
