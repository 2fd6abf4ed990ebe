import type { BridgeServer } from '#bridge/server/server.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { followSystemTimeZone } from '#platform/machine/time-zone.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import type { Stop } from '#shared/emitter.ts';
import type { SettingsNamespace } from '#shared/settings.ts';
import type { App } from './app.ts';
import { removeForsakenFolders } from './files/temporary-folder.ts';
import { startNetwork } from './network/start-network.ts';
import type { Shutdown, ShutdownStep } from './process/shutdown.ts';
import { SERVICES_NAMESPACE } from './settings/services.ts';
import type { NamespaceOptions } from './settings/store.ts';
import type { ShortcutPause } from './shortcut-pause.ts';

/**
 * What a part of the core has. Each room describes itself in its own `room.ts`; `main/app.ts` lists the rooms, lowest
 * first, and joins them to the program: a new one gets its line there, and its height in `scripts/layers.ts`.
 *
 * A room that needs something of a higher one exports a function in place of the record, and `main/app.ts` hands it
 * over: `notes({ generateTitle })`.
 */
export interface Room {
  readonly name: string;
  /** Known before any setting is read. */
  readonly settings?: readonly AnyNamespace[];
  /** Brings what earlier versions have stored up to date, as soon as all settings are known. */
  readonly repairSettings?: (program: DesktopProcess) => void;
  /**
   * Makes what the room works with. The notes are open, and so are the rooms listed before this one; windows can't ask
   * for anything yet. The first window waits for it.
   */
  readonly open?: (core: Core) => void;
  /** Registers the answers to what windows ask for. What takes long to load comes with the first call. */
  readonly operations?: (core: Core) => void;
  readonly services?: readonly Service[];
  /** What ends with the program, each in its turn; from `open` on. What a service starts, it adds to `core.shutdown`. */
  readonly cleanUps?: { readonly [Step in ShutdownStep]?: () => unknown };
  /**
   * Runs inside the notes of each account that opens, once the window stands: what a crash has left half done, one
   * after the other.
   */
  readonly finishLeftWork?: readonly ((core: Core) => unknown)[];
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
   * stands; `whenIdle` some seconds later, which belong to the user's first clicks. Nobody waits for the last two.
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
  /** Seals what only this user may read. */
  readonly secrets: Secrets;
  readonly shortcutPause: ShortcutPause;
  /** Where windows load files from. */
  readonly server: Pick<BridgeServer, 'serveFiles' | 'serveSite'>;
}

/** The accounts whose notes are open; null is the device itself. */
export interface OpenAccounts {
  /** The one on screen. */
  readonly selectedUserId: string | null;
  /** Runs work inside the account's notes, which stay open until it ends. */
  run<T>(accountId: string | null, work: () => T | Promise<T>): Promise<T>;
  /** In the account on screen. */
  runSelected<T>(work: () => T | Promise<T>): Promise<T>;
  /** Other notes are on screen now. */
  onSelected(listener: () => void): Stop;
}

type AnyNamespace = { [Name in SettingsNamespace]: NamespaceOptions<Name> }[SettingsNamespace];

export const foundation: Room = {
  name: 'foundation',
  settings: [SERVICES_NAMESPACE],
  services: [
    { name: 'network', moment: 'withWindow', start: ({ desktop }) => startNetwork(desktop.system) },
    { name: 'temporaryFolders', moment: 'whenIdle', start: removeForsakenFolders },
    { name: 'timeZone', moment: 'whenIdle', start: followSystemTimeZone },
  ],
};
