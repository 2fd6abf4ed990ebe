import type {
  ACCOUNT_DATA_DOMAINS,
  Domain,
  EventName,
  EventPayload,
  OperationArguments,
  OperationName,
  OperationResult,
  Operations,
} from '#bridge/contract/contract.ts';

/** The page that a call came from. */
export interface Sender {
  readonly id: number;
  isDestroyed(): boolean;
  send<N extends EventName>(event: N, payload: EventPayload<N>): void;
}

export interface Caller {
  readonly sender: Sender;
}

type Handler = (caller: Caller, ...args: never[]) => unknown;

export interface HandlerOptions {
  /** Failures that a user may cause in ordinary work; they reach the window without an error line in the log. */
  isExpectedError?: (error: unknown) => boolean;
}

export interface RegisteredHandler {
  readonly handle: (caller: Caller, args: readonly unknown[]) => unknown;
  readonly options: HandlerOptions;
}

/** Runs the work of one operation in the account that it belongs to. */
export type AccountRunner = (operation: string, work: () => unknown) => unknown;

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
  const untyped = handler as unknown as Handler;
  handlers.set(name, { handle: (caller, args) => untyped(caller, ...(args as never[])), options });
}

type AccountOperationName = Extract<OperationName, `${(typeof ACCOUNT_DATA_DOMAINS)[number]}:${string}`>;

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

type DomainHandlers<D extends Domain> = {
  [O in keyof Operations[D]]: Operations[D][O] extends (...args: infer A) => infer R
    ? (caller: Caller, ...args: A) => Awaited<R> | Promise<Awaited<R>>
    : never;
};

/** Registers a whole domain, so that an operation without an answer is a type error. */
export function createDomainHandlers<D extends Domain>(
  domain: D,
  domainHandlers: DomainHandlers<D>,
  options: HandlerOptions = {},
): void {
  for (const [operation, handler] of Object.entries(domainHandlers)) {
    createIpcHandler(`${domain}:${operation}` as OperationName, handler as never, options);
  }
}

/** Answers a window's request; a failure is logged and passed on. */
export async function runOperation(caller: Caller, name: string, args: readonly unknown[]): Promise<unknown> {
  const handler = handlers.get(name);
  if (!handler) throw new Error(`Unknown operation: ${name}`);
  try {
    const work = () => handler.handle(caller, args);
    return await (accountRunner ? accountRunner(name, work) : work());
  } catch (error) {
    const isExpected =
      handler.options.isExpectedError?.(error) || [...expectedFailures].some((matches) => matches(error));
    if (!isExpected) console.error(`[IPC Error] ${name}:`, error);
    throw error;
  }
}

export function registeredHandler(name: string): RegisteredHandler | undefined {
  return handlers.get(name);
}

export function registeredOperationNames(): string[] {
  return [...handlers.keys()];
}
