import * as declared from './contract.ts';
import type { CallsOf, Domain, Operation } from './operation.ts';

/** The names of all operations and events, their types, and what the core knows of them. */

type Declared = typeof declared;

export type Operations = {
  [D in keyof Declared]: Declared[D] extends Domain<infer _Owner, infer Own> ? CallsOf<Own> : never;
};
export type Events = {
  [D in keyof Declared]: Declared[D] extends Domain<infer _Owner, infer _Own, infer Told> ? Told : never;
};

export type DomainName = keyof Declared & string;

export type OperationName = { [D in DomainName]: `${D}:${keyof Operations[D] & string}` }[DomainName];
export type EventName = { [D in DomainName]: `${D}:${keyof Events[D] & string}` }[DomainName];

type OperationOf<N extends OperationName> = N extends `${infer D extends DomainName}:${infer O}`
  ? O extends keyof Operations[D]
    ? Operations[D][O]
    : never
  : never;

export type OperationArguments<N extends OperationName> =
  OperationOf<N> extends (...args: infer A) => unknown ? A : never;
export type OperationResult<N extends OperationName> =
  OperationOf<N> extends (...args: never[]) => infer R ? Awaited<R> : never;

export type EventPayload<N extends EventName> = N extends `${infer D extends DomainName}:${infer E}`
  ? E extends keyof Events[D]
    ? Events[D][E]
    : never
  : never;

/** The domains whose operations windows may address to a named account. */
export type AccountDomain = {
  [D in DomainName]: Declared[D] extends Domain<'account'> ? D : never;
}[DomainName];

const domains = new Map<string, Domain>(Object.entries(declared));

const declarations = new Map<string, Operation>(
  [...domains].flatMap(([domain, { operations }]) =>
    Object.entries<Operation>(operations).map(([name, operation]) => [`${domain}:${name}`, operation]),
  ),
);

export function declarationOf(operation: string): Operation | undefined {
  return declarations.get(operation);
}

const ownerOf = (operation: string) => domains.get(operation.split(':', 1)[0] ?? '')?.of;

/** Whether it runs outside every account. */
export const isOfProgram = (operation: string): boolean => ownerOf(operation) === 'program';

/** Of any name in such a domain, whether there is an operation of that name or not. */
export const isOnAccountData = (operation: string): boolean => ownerOf(operation) === 'account';
