import type {
  AccountDomain,
  DomainName,
  OperationArguments,
  OperationName,
  OperationResult,
  Operations,
} from '#bridge/contract/contract.ts';
import { declarationOf, isOnAccountData } from '#bridge/contract/names.ts';
import { ACCOUNT_CALL } from '#bridge/contract/wire.ts';
import { checkArguments } from './arguments.ts';
import { type Caller, requireWindow } from './caller.ts';

type Handler = (caller: Caller, ...args: never[]) => unknown;

export interface HandlerOptions {
  /** Failures that a user may cause in ordinary work; they reach the window without an error line in the log. */
  isExpectedError?: (error: unknown) => boolean;
}

interface RegisteredHandler {
  /** Checks who calls and with what, then runs the operation: there is no other way to it. */
  readonly handle: (caller: Caller, args: readonly unknown[]) => unknown;
  readonly options: HandlerOptions;
}

/** Runs the work of one operation in the named account, or else in the one that it belongs to. */
export type AccountRunner = (
  operation: string,
  work: () => unknown,
  accountId: string | null | undefined,
) => unknown;

const handlers = new Map<string, RegisteredHandler>();
const expectedFailures = new Set<(error: unknown) => boolean>();
let accountRunner: AccountRunner | null = null;

/** From now on every operation that a window asks for runs through `runner`. */
export function setAccountRunner(runner: AccountRunner | null): void {
  accountRunner = runner;
}

/** Failures that are part of ordinary work in any operation (a used-up quota, no network): no error line in the log. */
export function expectFailures(isExpected: (error: unknown) => boolean): () => void {
  expectedFailures.add(isExpected);
  return () => expectedFailures.delete(isExpected);
}

/** Registers the core's answer to one operation; a name can be taken once. */
export function createIpcHandler<N extends OperationName>(
  name: N,
  handler: (
    caller: Caller,
    ...args: OperationArguments<N>
  ) => OperationResult<N> | Promise<OperationResult<N>>,
  options: HandlerOptions = {},
): void {
  if (handlers.has(name)) throw new Error(`Operation registered twice: ${name}`);
  const declaration = declarationOf(name);
  if (!declaration) throw new Error(`Operation not declared: ${name}`);
  const untyped = handler as unknown as Handler;
  handlers.set(name, {
    options,
    handle(caller, args) {
      if (declaration.windowOnly || declaration.insideOnly) requireWindow(caller);
      return untyped(caller, ...(checkArguments(name, declaration, args) as never[]));
    },
  });
}

type AccountOperationName = Extract<OperationName, `${AccountDomain}:${string}`>;

/** The same for operations on account data, which windows may also address to a named account. */
export function registerAccountIpcHandler<N extends AccountOperationName>(
  name: N,
  handler: (
    caller: Caller,
    ...args: OperationArguments<N>
  ) => OperationResult<N> | Promise<OperationResult<N>>,
): void {
  createIpcHandler(name, handler);
}

export type DomainHandlers<D extends DomainName> = {
  [O in keyof Operations[D]]: Operations[D][O] extends (...args: infer A) => infer R
    ? (caller: Caller, ...args: A) => Awaited<R> | Promise<Awaited<R>>
    : never;
};

/** Registers a whole domain, so that an operation without an answer is a type error. */
export function createDomainHandlers<D extends DomainName>(
  domain: D,
  domainHandlers: DomainHandlers<D>,
  options: HandlerOptions = {},
): void {
  for (const [operation, handler] of Object.entries(domainHandlers)) {
    createIpcHandler(`${domain}:${operation}` as OperationName, handler as never, options);
  }
}

export interface AddressedCall {
  readonly name: string;
  readonly args: readonly unknown[];
  /** Absent unless the call names an account. */
  readonly accountId?: string | null;
}

/** Takes a call out of its envelope, so that all that follows deals with the operation that is really meant. */
export function addressedCall(name: string, args: readonly unknown[]): AddressedCall {
  if (name !== ACCOUNT_CALL) return { name, args };
  const [accountId, innerName, innerArgs] = args;
  const isCall =
    (accountId === null || typeof accountId === 'string') &&
    typeof innerName === 'string' &&
    Array.isArray(innerArgs);
  if (!isCall) throw new Error('Invalid account operation');
  return { accountId, name: innerName, args: innerArgs };
}

/** The names of all that can be asked for. */
export const registeredOperations = (): string[] => [...handlers.keys()];

/**
 * Answers a call, whoever makes it; a failure is logged and passed on. Callers without a window name the account
 * (`accountId`) for any operation that isn't the program's own; windows address those on account data alone, and all
 * others work in the account on screen.
 */
export async function runOperation(
  caller: Caller,
  name: string,
  args: readonly unknown[],
  accountId?: string | null,
): Promise<unknown> {
  const call = addressedCall(name, args);
  const handler = handlers.get(call.name);
  const work = () => {
    if (call.accountId !== undefined) return invokeAccountDataHandler(caller, call.name, call.args);
    if (!handler) throw new Error(`Unknown operation: ${call.name}`);
    return handler.handle(caller, call.args);
  };
  try {
    const account = call.accountId === undefined ? accountId : call.accountId;
    return await (accountRunner ? accountRunner(call.name, work, account) : work());
  } catch (error) {
    const isExpected =
      handler?.options.isExpectedError?.(error) || [...expectedFailures].some((matches) => matches(error));
    if (!isExpected) console.error(`[IPC Error] ${call.name}:`, error);
    throw error;
  }
}

/**
 * Runs an operation on account data for the account whose context is open around this call; accounts are
 * checked by whoever opened it.
 */
export function invokeAccountDataHandler(caller: Caller, name: string, args: readonly unknown[]): unknown {
  if (!isOnAccountData(name)) throw new Error('This operation does not support account routing');
  const handler = handlers.get(name);
  if (!handler) throw new Error('Unknown account operation');
  return handler.handle(caller, args);
}
