import { ACCOUNT_DATA_DOMAINS, type Events, type Operations } from '#bridge/contract/contract.ts';

type Answer<R> = Promise<Awaited<R>>;

type Requests<D> = D extends keyof Operations
  ? {
      [O in keyof Operations[D]]: Operations[D][O] extends (...args: infer A) => infer R
        ? (...args: A) => Answer<R>
        : never;
    }
  : unknown;

type Listeners<D> = D extends keyof Events
  ? {
      [E in keyof Events[D] & string as `on${Capitalize<E>}`]: (
        listener: (payload: Events[D][E]) => void,
      ) => () => void;
    }
  : unknown;

/** Some domains only tell things, some only answer. */
type ClientDomain = keyof Operations | keyof Events;

export type DomainClient<D extends ClientDomain> = Requests<D> & Listeners<D>;

export type Client = { [D in ClientDomain]: DomainClient<D> };

export type AccountClient = Pick<Client, Extract<(typeof ACCOUNT_DATA_DOMAINS)[number], ClientDomain>>;

/** What every window calls: `api.folders.create(…)`, `api.storage.onChanged(…)`. */
export interface Api extends Client {
  /** The same domains of account data, for one named account (null: the device's own store). */
  forAccount(accountId: string | null): AccountClient;
}

export interface Connection {
  invoke(name: string, args: unknown[]): Promise<unknown>;
  listen(event: string, listener: (payload: unknown) => void): () => void;
}

const isAccountDomain = (domain: string) => (ACCOUNT_DATA_DOMAINS as readonly string[]).includes(domain);

/** `onNoteChanged` hears the event `noteChanged`. */
function eventNameOf(property: string): string | null {
  const match = /^on([A-Z])(.*)$/.exec(property);
  return match ? `${match[1]?.toLowerCase()}${match[2]}` : null;
}

function createDomains(connection: Connection, serves: (domain: string) => boolean): Client {
  const domains = new Map<string, unknown>();
  return new Proxy({} as Client, {
    get(_target, domain) {
      if (typeof domain !== 'string' || !serves(domain)) return undefined;
      if (!domains.has(domain)) domains.set(domain, createDomain(connection, domain));
      return domains.get(domain);
    },
  });
}

function createDomain(connection: Connection, domain: string): unknown {
  const members = new Map<string, unknown>();
  return new Proxy(
    {},
    {
      get(_target, property) {
        // A domain that is awaited by mistake must not look like a promise.
        if (typeof property !== 'string' || property === 'then') return undefined;
        let member = members.get(property);
        if (!member) {
          const event = eventNameOf(property);
          member = event
            ? (listener: (payload: unknown) => void) => connection.listen(`${domain}:${event}`, listener)
            : (...args: unknown[]) => connection.invoke(`${domain}:${property}`, args);
          members.set(property, member);
        }
        return member;
      },
    },
  );
}

export { createDomains, isAccountDomain };
