import type {
  PrivateNoteDestination,
  StartRecordingOptions,
  StartRecordingRequest,
} from '#bridge/contract/app.ts';
import type { AccountDomain, Events, Operations } from '#bridge/contract/contract.ts';
import type { CalendarEventNote } from '#bridge/contract/lecture-notes.ts';
import { ACCOUNT_CALL } from '#bridge/contract/wire.ts';
import type { Connection } from './connection.ts';

declare global {
  var __orvoPickedFiles: Record<string, File> | undefined;
}

type Answer<R> = Promise<Awaited<R>>;

type Request<F> = F extends (...args: infer A) => infer R ? (...args: A) => Answer<R> : never;

/** The operation `marketplace.list` of a domain is called as `marketplace.list(…)`. */
type GroupOf<Name> = Name extends `${infer Group}.${string}` ? Group : never;

type Requests<D> = D extends keyof Operations
  ? {
      [O in keyof Operations[D] as O extends `${string}.${string}` ? never : O]: Request<Operations[D][O]>;
    } & {
      [G in GroupOf<keyof Operations[D]>]: {
        [O in keyof Operations[D] as O extends `${G}.${infer Name}` ? Name : never]: Request<
          Operations[D][O]
        >;
      };
    }
  : unknown;

type Listeners<D> = D extends keyof Events
  ? {
      [E in keyof Events[D] & string as `on${Capitalize<E>}`]: (
        listener: (payload: Events[D][E]) => void,
      ) => () => void;
    }
  : unknown;

/** What windows see otherwise than the core tells it. */
interface OwnMembers {
  app: {
    onStartRecording(
      listener: (
        destination?: PrivateNoteDestination | null,
        calendarEvent?: CalendarEventNote | null,
        options?: StartRecordingOptions,
      ) => void,
    ): () => void;
  };
  auth: {
    onSessionExpired(
      listener: (account: { userId: string | null; email: string | null }) => void,
    ): () => void;
  };
  transcription: {
    /** The disk path of a file that the user picked or dropped. */
    getAudioFilePath(file: File): Promise<AudioFilePath>;
  };
  workspaces: {
    onChanged(listener: () => void): () => void;
  };
}

export type AudioFilePath = { success: true; filePath: string } | { success: false; error: string };

type OwnMembersOf<D> = D extends keyof OwnMembers ? OwnMembers[D] : unknown;

/** Some domains only tell things, some only answer. */
type ClientDomain = keyof Operations | keyof Events | keyof OwnMembers;

export type DomainClient<D extends ClientDomain> = Omit<Requests<D> & Listeners<D>, keyof OwnMembersOf<D>> &
  OwnMembersOf<D>;

export type Client = { [D in ClientDomain]: DomainClient<D> };

export type AccountClient = Pick<Client, AccountDomain>;

/** What every window calls: `api.folders.create(…)`, `api.storage.onChanged(…)`. */
export interface Api extends Client {
  /** The domains of account data for one named account (null: the device's own store). */
  forAccount(accountId: string | null): AccountClient;
}

type Members = Record<string, unknown>;

const ownMembers: Record<string, (connection: Connection) => Members> = {
  app: (connection) => ({
    onStartRecording: (listener: (...request: StartRecordingRequest) => void) =>
      connection.listen('app:startRecording', (request) => listener(...(request as StartRecordingRequest))),
  }),
  auth: (connection) => ({
    onSessionExpired: (listener: (account: { userId: string | null; email: string | null }) => void) =>
      connection.listen('auth:sessionExpired', (payload) => {
        const { userId = null, email = null } = (payload ?? {}) as Events['auth']['sessionExpired'];
        listener({ userId, email });
      }),
  }),
  noteComponents: (connection) => ({ getByNoteId: sharedListRead(connection, 'noteComponents:getByNoteId') }),
  transcription: (connection) => ({
    async getAudioFilePath(file: File): Promise<AudioFilePath> {
      try {
        const filePath = await withPickedFile(file, (key) => connection.invoke('app:getFilePath', [key]));
        if (typeof filePath === 'string') return { success: true, filePath };
        return { success: false, error: 'Selected audio file is not available on disk.' };
      } catch (error) {
        return { success: false, error: error instanceof Error ? error.message : String(error) };
      }
    },
  }),
  workspaces: (connection) => ({
    onChanged(listener: () => void) {
      const subscriptionId = crypto.randomUUID();
      const stop = connection.listen('workspaces:changed', (payload) => {
        if ((payload as Events['workspaces']['changed']).subscriptionId === subscriptionId) listener();
      });
      // Without an account there is nothing to watch; the listener then just stays silent.
      connection.invoke('workspaces:watch', [subscriptionId]).catch(() => {});
      return () => {
        stop();
        connection.invoke('workspaces:unwatch', [subscriptionId]).catch(() => {});
      };
    },
  }),
};

/** Only the browser knows where a picked file lies; the core asks it for the file that is kept here under the key. */
async function withPickedFile<T>(file: File, ask: (key: string) => Promise<T>): Promise<T> {
  const key = crypto.randomUUID();
  globalThis.__orvoPickedFiles ??= {};
  const picked = globalThis.__orvoPickedFiles;
  picked[key] = file;
  try {
    return await ask(key);
  } finally {
    delete picked[key];
  }
}

/** Several parts of a screen read the same note at once: they share one request and get a list of their own each. */
function sharedListRead(connection: Connection, name: string) {
  const running = new Map<unknown, Promise<unknown>>();
  return async (id: unknown): Promise<unknown> => {
    let read = running.get(id);
    if (!read) {
      read = connection.invoke(name, [id]);
      running.set(id, read);
      setTimeout(() => running.delete(id), 0);
    }
    const list = await read;
    return Array.isArray(list) ? [...list] : list;
  };
}

/** `onStoreChanged` hears the event `storeChanged`. */
function eventNameOf(property: string): string | null {
  const match = /^on([A-Z])(.*)$/.exec(property);
  return match ? `${match[1]?.toLowerCase()}${match[2]}` : null;
}

/** A record whose members are made when they are first read. */
function lazily(make: (name: string) => unknown, target: object = {}): unknown {
  const members = new Map<string, unknown>();
  return new Proxy(target, {
    get(_target, name) {
      // Whatever is awaited or printed by mistake must not look like a promise.
      if (typeof name !== 'string' || name === 'then' || name in target) return Reflect.get(target, name);
      if (!members.has(name)) members.set(name, make(name));
      return members.get(name);
    },
  });
}

function createDomain(connection: Connection, domain: string): unknown {
  const own = ownMembers[domain]?.(connection) ?? {};
  const request = (operation: string): unknown =>
    lazily(
      (member) => request(`${operation}.${member}`),
      (...args: unknown[]) => connection.invoke(`${domain}:${operation}`, args),
    );
  return lazily((member) => {
    const event = eventNameOf(member);
    if (!event) return request(member);
    return (listener: (payload: unknown) => void) => connection.listen(`${domain}:${event}`, listener);
  }, own);
}

/** The same calls, run in one account, and of the events only that account's. */
function inAccount(connection: Connection, accountId: string | null): Connection {
  return {
    invoke: (name, args) => connection.invoke(ACCOUNT_CALL, [accountId, name, args]),
    listen: (event, listener) =>
      connection.listen(event, (payload) => {
        const isOwn = typeof payload === 'object' && payload !== null && 'accountId' in payload;
        if (isOwn && payload.accountId === accountId) listener(payload);
      }),
  };
}

export function createApi(connection: Connection): Api {
  const forAccount = (accountId: string | null) => {
    const own = inAccount(connection, accountId);
    return lazily((domain) => createDomain(own, domain));
  };
  return lazily((domain) => createDomain(connection, domain), { forAccount }) as Api;
}
