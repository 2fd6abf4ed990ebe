import type { SettingsNamespace } from '#shared/settings.ts';
import type { App } from './app.ts';
import type { Shutdown } from './process/shutdown.ts';
import type { NamespaceOptions } from './settings/store.ts';

/**
 * What a part of the core has. Each room describes itself in its own `room.ts`; `main/app.ts` lists the rooms and joins
 * them to the program, so a new one gets its line there and touches nothing else.
 */
export interface Room {
  readonly name: string;
  /** Known before any setting is read. */
  readonly settings?: readonly AnyNamespace[];
  /** Registers the answers to what windows ask for. What takes long to load comes with the first call. */
  readonly operations?: (core: Core) => void;
  readonly services?: readonly Service[];
  /**
   * The account's notes are about to close, which waits for running work: work that takes long ends here, and goes on
   * when the account is back.
   */
  readonly endLongWork?: (accountId: string) => unknown;
  /**
   * The account's notes leave this device for good. Removes what the room keeps of them outside the account's own store
   * and folders. Runs again after a crash, so it has to bear finding nothing.
   */
  readonly removeAccountData?: (accountId: string) => unknown;
}

/** What works beside the windows. One that fails to start is missed, but stops neither the others nor the program. */
export interface Service {
  readonly name: string;
  /**
   * `beforeWindow` holds up the first window: only for what that window can't do without. `withWindow` starts once it
   * stands; `whenIdle` when the notes are there, too, and nothing has happened for a moment.
   */
  readonly moment: 'beforeWindow' | 'withWindow' | 'whenIdle';
  /** Its clean-up goes to `core.shutdown`. */
  readonly start: (core: Core) => unknown;
}

/** What rooms are joined to. */
export interface Core extends App {
  /** `shutdown.add('chatStreams', () => …)`: the clean-up runs when its turn comes. */
  readonly shutdown: Pick<Shutdown, 'add'>;
  readonly accounts: OpenAccounts;
}

/** The accounts whose notes are open; null is the device itself. */
export interface OpenAccounts {
  /** The one on screen. */
  readonly selectedUserId: string | null;
  /** Runs work inside the account's notes, which stay open until it ends. */
  run<T>(accountId: string | null, work: () => T | Promise<T>): Promise<T>;
  /** In the account on screen. */
  runSelected<T>(work: () => T | Promise<T>): Promise<T>;
}

type AnyNamespace = { [Name in SettingsNamespace]: NamespaceOptions<Name> }[SettingsNamespace];
