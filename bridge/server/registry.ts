import type {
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

const handlers = new Map<string, RegisteredHandler>();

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

export function registeredHandler(name: string): RegisteredHandler | undefined {
  return handlers.get(name);
}

export function registeredOperationNames(): string[] {
  return [...handlers.keys()];
}
