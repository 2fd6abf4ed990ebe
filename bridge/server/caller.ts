import type { EventName, EventPayload } from '#bridge/contract/contract.ts';

/** The page that a call came from. */
export interface Sender {
  readonly id: number;
  isDestroyed(): boolean;
  send<N extends EventName>(event: N, payload: EventPayload<N>): void;
}

export interface Caller {
  readonly sender: Sender;
}

/** An operation can't run for its caller: it needs one of Orvo's windows. */
export class OutsideCallRefusedError extends Error {
  override readonly name = 'OutsideCallRefusedError';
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

/** Refuses calls without a window: for them, reading the id throws. */
export function requireWindow({ sender }: Caller): void {
  void sender.id;
}
