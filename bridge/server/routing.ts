import { ACCOUNT_DATA_DOMAINS } from '#bridge/contract/contract.ts';
import { type Caller, registeredHandler, type Sender } from './registry.ts';

/** An operation can't run for its caller: it needs one of Orvo's windows. */
export class OutsideCallRefusedError extends Error {
  override readonly name = 'OutsideCallRefusedError';
}

/**
 * Runs an operation on account data for the account whose context is open around this call; accounts are
 * checked by whoever opened it.
 */
export function invokeAccountDataHandler(caller: Caller, name: unknown, args: unknown): unknown {
  if (typeof name !== 'string' || !Array.isArray(args)) throw new Error('Invalid account operation');
  const [domain] = name.split(':', 1);
  if (!(ACCOUNT_DATA_DOMAINS as readonly string[]).includes(domain ?? '')) {
    throw new Error('This operation does not support account routing');
  }
  const handler = registeredHandler(name);
  if (!handler) throw new Error('Unknown account operation');
  return handler.handle(caller, args);
}

/** Stands in for the window of a call that comes without one, from the local HTTP API. */
export function windowlessEvent(name: string): Caller {
  const gone = { isDestroyed: () => true, send() {} };
  const sender = new Proxy(gone, {
    get(target, property) {
      if (typeof property === 'symbol' || Object.hasOwn(target, property))
        return Reflect.get(target, property);
      throw new OutsideCallRefusedError(`${name} works only in Orvo's window`);
    },
  });
  return { sender: sender as unknown as Sender };
}
