/*
 * Runs the windows of plugins: it serves a plugin's site, opens a window on it, and connects the
 * page's socket to the plugin API. `#open` holds a record for each open window, with the account
 * whose notes it works with, and requests from the page run inside that account. `#opening` holds
 * openings under way, so that opening and closing the same plugin wait for each other. Records
 * leave through `#forget`, whether the host closes the window or it closes by itself. When an
 * account is left or somebody signs in, affected plugins are closed and opened anew under the
 * account on screen.
 */
import { randomBytes } from 'node:crypto';
import { getAccountOperationContext, runWithoutAccount } from '#main/database/operation-context.ts';
import { deviceDataStore } from '#main/database/store/sqlite-data-store.ts';
import { isAppQuitting, isQuitting } from '#main/foundation/process/quitting.ts';
import type { Core } from '#main/foundation/room.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import type { EndShares } from '#main/notes/library/folder-notes.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import type { DesktopWindow, Rectangle } from '#platform/desktop/desktop.ts';
import type { Stop } from '#shared/emitter.ts';
import { activeNoteId } from '../active-notes.ts';
import { streamPluginAi } from '../api/ai.ts';
import { KnownTexts } from '../api/known-texts.ts';
import { type HostEvent, PluginApi, type PluginCaller, requirePermission } from '../api/methods.ts';
import { PLUGIN_SETTINGS, readPluginSetting } from '../api/settings.ts';
import { transcribeForPlugin } from '../api/transcription.ts';
import type { PluginRegistry, RunnablePlugin } from '../packages/registry.ts';
import { type ConnectionNeeds, PluginConnection } from './connection.ts';
import { createFrameSite, createPluginSite, frameHost, pluginHost } from './sites.ts';

/** Where a window was, and how it is remembered. */
export interface WindowPlaces<State = PluginWindowState> {
  place(state: State, displays: Core['desktop']['displays']): Rectangle;
  keep(window: DesktopWindow, displays: Core['desktop']['displays'], write: (state: State) => void): void;
}
export interface PluginWindowState {
  width: number;
  height: number;
  x?: number;
  y?: number;
  isMaximized: boolean;
}

export interface PluginHostNeeds extends Pick<Core, 'desktop' | 'server' | 'accounts'> {
  readonly registry: PluginRegistry;
  readonly windowPlaces: WindowPlaces;
  readonly endShares: EndShares;
  /** In the main window. */
  readonly selectNote: (noteId: string) => void;
  /** Told also when a window closes by itself. */
  readonly onStateChange: (change: { pluginId: string; enabled: boolean }) => void;
}

interface OpenPlugin extends PluginCaller {
  /** Whose notes it works with, whoever is on screen. */
  readonly accountId: string | null;
  readonly window: DesktopWindow;
  readonly stopServing: Stop;
  connection: PluginConnection | null;
  /**
   * Aborted when the record is forgotten or its account's work ends. The API sees its signal as
   * `closed`.
   */
  readonly work: AbortController;
}

const DEFAULT_STATE: PluginWindowState = { width: 900, height: 640, isMaximized: false };
/** At the start one plugin opens after the other; one that hangs holds up the next no longer. */
const OPENING_LIMIT_MS = 15_000;
/** A plugin with which the browser ends sooner isn't opened again by itself: it may be what ends it. */
const STEADY_AFTER_MS = 60_000;

/** Gives each plugin that the user has opened a window, and answers what its page asks. */
export class PluginHost {
  readonly api: PluginApi;
  readonly #needs: PluginHostNeeds;
  readonly #open = new Map<string, OpenPlugin>();
  readonly #opening = new Map<string, Promise<void>>();
  readonly #stops: Stop[];

  constructor(needs: PluginHostNeeds) {
    this.#needs = needs;
    this.api = new PluginApi({
      store: deviceDataStore,
      endShares: needs.endShares,
      // Goes only to plugins of the account in which the event arises.
      tell: (event, data) => this.#tell(event, data, currentAccount()),
      activeNoteId,
      selectNote: (noteId) => {
        // The main window shows the notes of one account.
        if (currentAccount() === needs.accounts.selectedUserId) needs.selectNote(noteId);
      },
    });
    this.#stops = [
      settingsStorage.on('change', ({ namespace, key }) => {
        if (namespace !== 'settings') return;
        for (const setting of PLUGIN_SETTINGS) {
          // A change of a parent key also counts for the settings below it: `a` touches `a` and
          // `a.b`, but not `ab`.
          if (setting !== key && !setting.startsWith(`${key}.`)) continue;
          this.#tell('settingChanged', { key: setting, value: readPluginSetting(setting) });
        }
      }),
      getRecordingOrchestrator().onStatusChanged(() => this.#tellRecordingStatus()),
      needs.accounts.onSelected(() => this.#leaveDevice()),
    ];
  }

  isOpen(pluginId: string): boolean {
    return this.#open.has(pluginId);
  }

  /** Opens the plugin's window, or brings it to the front. */
  open(pluginId: string): Promise<void> {
    // A second request during an opening shares its promise, so there is never a second window for
    // the same plugin.
    const opening = this.#opening.get(pluginId) ?? this.#openOnce(pluginId);
    this.#opening.set(pluginId, opening);
    const forget = () => {
      // A later opening may have taken the place by now, and that one must stay.
      if (this.#opening.get(pluginId) === opening) this.#opening.delete(pluginId);
    };
    // Handling both outcomes keeps this side branch from becoming an unhandled rejection; the
    // caller still gets the error from `opening`.
    opening.then(forget, forget);
    return opening;
  }

  async #openOnce(pluginId: string): Promise<void> {
    const open = this.#open.get(pluginId);
    if (open) {
      if (open.window.isMinimised()) await open.window.restore();
      return open.window.focus();
    }
    const plugin = await this.#needs.registry.runnable(pluginId);
    if (!plugin) throw new Error('Plugin not found or disabled');
    // New for each opening. The page receives it through the window's globals, and the site
    // accepts a socket only with this key.
    const key = randomBytes(32).toString('base64url');
    // The sites must be up before the window exists, because it loads from them at once.
    const stopServing = this.#serve(plugin, key);
    let window: DesktopWindow;
    try {
      window = await this.#createWindow(plugin, key);
    } catch (error) {
      // No record exists yet that `#forget` could clean up, so serving has to be ended here.
      stopServing();
      throw error;
    }
    const record: OpenPlugin = {
      id: pluginId,
      granted: plugin.granted,
      known: new KnownTexts(),
      subscriptions: new Set(),
      accountId: currentAccount() ?? this.#needs.accounts.selectedUserId,
      window,
      stopServing,
      connection: null,
      work: new AbortController(),
      get closed() {
        return this.work.signal;
      },
      isInUse: () => window.isFocused(),
    };
    // Recorded before it is watched: the `closed` listener ignores a window that isn't the
    // recorded one.
    this.#open.set(pluginId, record);
    this.#watch(record);
    this.#needs.onStateChange({ pluginId, enabled: true });
  }

  #serve({ site: name, manifest: { id: pluginId } }: RunnablePlugin, key: string): Stop {
    const { server, registry } = this.#needs;
    const site = createPluginSite(
      name,
      () => registry.bundle(pluginId),
      (given) =>
        given === key
          ? (socket) => {
              // Looked up when a socket comes, as serving starts before there is a record.
              const plugin = this.#open.get(pluginId);
              if (!plugin) return socket.terminate();
              // The page was loaded anew.
              plugin.connection?.close();
              // The new page hasn't subscribed to anything yet and must ask again.
              plugin.subscriptions.clear();
              plugin.connection = new PluginConnection(socket, this.#answersFor(plugin));
            }
          : null,
    );
    const stops = [
      server.serveSite(pluginHost(name), site),
      server.serveSite(frameHost(name), createFrameSite(name)),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  async #createWindow({ manifest, site }: RunnablePlugin, key: string): Promise<DesktopWindow> {
    const { desktop, windowPlaces } = this.#needs;
    const [address, frame] = [`http://${pluginHost(site)}`, `http://${frameHost(site)}`];
    const state = settingsStorage.get('pluginWindowStates', site) ?? DEFAULT_STATE;
    const { width, height } = state;
    // Without both coordinates only the size is passed on, as with the default of 900 by 640.
    const isPlaced = state.x !== undefined && state.y !== undefined;
    const window = await desktop.windows.create({
      url: `${frame}/`,
      title: manifest.name,
      bounds: isPlaced ? windowPlaces.place(state, desktop.displays) : { width, height },
      isolation: { partition: partitionOf(site), allowedOrigins: [frame, address] },
      globals: { __orvoPlugin: { address: `${address}/`, key } },
    });
    if (state.isMaximized) await window.maximise();
    windowPlaces.keep(window, desktop.displays, (next) =>
      settingsStorage.set('pluginWindowStates', site, next),
    );
    return window;
  }

  #watch(plugin: OpenPlugin): void {
    const { id, window } = plugin;
    const openedAt = Date.now();
    let isUsersWish = false;
    window.onDownload(async () => null);
    window.on('navigationRequested', (navigation) => {
      // Only the address the window already shows may be loaded, so a reload passes.
      if (navigation.url !== window.url()) navigation.refuse();
    });
    window.on('closeRequested', () => {
      // A close that comes with quitting isn't a wish to disable the plugin; it has to open again
      // at the next start.
      isUsersWish = !isQuitting();
    });
    window.on('closed', () => {
      // The host forgets a window before destroying it, so its own closings end here. What goes on
      // is a close by the user or a loss.
      if (this.#open.get(id) !== plugin) return;
      this.#forget(plugin);
      if (isQuitting() || isAppQuitting()) return;
      if (isUsersWish) {
        this.#needs.registry
          .setEnabled(id, false)
          .catch((error) => console.error('Failed to mark plugin disabled on close:', error));
      } else if (Date.now() - openedAt > STEADY_AFTER_MS) {
        // Lost after 70 seconds, it comes back; after 40 it stays closed, though the registry
        // still has it enabled.
        console.warn(`[Plugins] The window of ${id} was lost; opening it again`);
        // In the old record's account, or the new window would take whichever is on screen.
        this.#inAccount(plugin, () => this.open(id)).catch((error) =>
          console.error(`Failed to open plugin ${id} again:`, error),
        );
      }
      // Sent even when the window is being reopened. The opening waits for the registry first, so
      // its `enabled: true` follows this one.
      this.#needs.onStateChange({ pluginId: id, enabled: false });
    });
  }

  #answersFor(plugin: OpenPlugin): ConnectionNeeds {
    return {
      call: (method, params) => this.#inAccount(plugin, () => this.api.invoke(plugin, method, params)),
      stream: (kind, request, post, signal) =>
        this.#inAccount(plugin, async () => {
          if (kind === 'ai') {
            requirePermission(plugin, 'ai:chat');
            await streamPluginAi(request, post, signal);
          } else if (!plugin.granted.has('transcription:run')) {
            // Posted rather than thrown, as the connection would report a thrown error as
            // `PIPELINE_ERROR` and lose the code.
            const message = 'Plugin permission required: transcription:run';
            post({ type: 'error', error: { code: 'FORBIDDEN', message } });
          } else await transcribeForPlugin(kind, request, this.api.aliases, post, signal);
        }),
    };
  }

  #inAccount<T>({ accountId }: OpenPlugin, work: () => Promise<T>): Promise<T> {
    return this.#needs.accounts.run(accountId, work);
  }

  #forget(plugin: OpenPlugin): void {
    // Deletes by id alone, so the caller must hold the current record. It has to go before the
    // window is destroyed, or `closed` would take that for a loss.
    this.#open.delete(plugin.id);
    plugin.work.abort();
    plugin.connection?.close();
    plugin.stopServing();
  }

  /** The plugin stays enabled. */
  async close(pluginId: string): Promise<void> {
    // Without this wait, a window still being opened would appear after the close. A failed
    // opening is reported to whoever asked for it, and leaves nothing to close.
    await this.#opening.get(pluginId)?.catch(() => {});
    const plugin = this.#open.get(pluginId);
    if (!plugin) return;
    this.#forget(plugin);
    await plugin.window.destroy();
  }

  /** Another version of it was installed: an open window goes on with that one, and with what it may do. */
  async renew(pluginId: string): Promise<void> {
    // Taken before closing, since the record with its account is gone from the map afterwards.
    const plugin = this.#open.get(pluginId);
    if (!plugin) return;
    await this.close(pluginId);
    await this.#inAccount(plugin, () => this.open(pluginId));
  }

  /** With all that it has stored, in the browser, too. False when it isn't installed. */
  async uninstall(pluginId: string): Promise<boolean> {
    const { registry, desktop } = this.#needs;
    await this.close(pluginId);
    // Asked before uninstalling, because the settings and the browser partition are found by it
    // afterwards.
    const site = await registry.site(pluginId);
    if (site === null || !(await registry.uninstall(pluginId))) return false;
    settingsStorage.delete('pluginWindowStates', site);
    await desktop.windows
      .removePartition(partitionOf(site))
      .catch((error) => console.error(`[Plugins] What ${pluginId} has stored in the browser stays:`, error));
    return true;
  }

  /** At the end of the program: those that are open now are opened at the next start. */
  async closeAll(): Promise<void> {
    // First of all, so that a change of account can't open plugins again during the closing.
    for (const stop of this.#stops) stop();
    // The keys are copied, as each close removes one from the map. Nothing is disabled here, which
    // is why they return.
    await Promise.all([...this.#open.keys()].map((id) => this.close(id)));
  }

  async openAllEnabled(): Promise<void> {
    for (const { id, enabled } of await this.#needs.registry.list()) {
      // Asked again for each plugin, since quitting may begin while an earlier one opens.
      if (!enabled || isQuitting()) continue;
      // Caught here, so one plugin's failure doesn't keep the others from opening.
      const opening = this.open(id).catch((error) =>
        console.error(`Failed to open plugin ${id} on startup:`, error),
      );
      // The limit ends only the waiting; the slow opening itself goes on.
      if ((await settleWithTimeout(opening, OPENING_LIMIT_MS)) === 'timed-out') {
        console.warn(`[Plugins] ${id} takes long to open; going on with the next`);
      }
    }
  }

  /** The account is left, and waits for its work. Its plugins go on with the notes that are on screen now. */
  endWorkOf(accountId: string): void {
    for (const plugin of this.#open.values()) {
      if (plugin.accountId !== accountId) continue;
      // Aborting happens at once, while closing and reopening follow in the background, so the
      // account's work needn't wait for a new window.
      plugin.work.abort();
      plugin.connection?.cancelAll();
      // Outside the ending account's context, so that `#openOnce` falls back to the account on
      // screen. `close` waits before it changes the map, so this loop still sees the old records.
      if (!isQuitting()) void runWithoutAccount(() => this.#openAnew(plugin));
    }
  }

  /** Somebody has signed in, and sees the device's own notes no more. */
  #leaveDevice(): void {
    if (this.#needs.accounts.selectedUserId === null || isQuitting()) return;
    for (const plugin of this.#open.values()) {
      // Plugins that already belong to an account keep it, even if another one is selected.
      if (plugin.accountId === null) void runWithoutAccount(() => this.#openAnew(plugin));
    }
  }

  async #openAnew({ id }: OpenPlugin): Promise<void> {
    // Callers don't wait for this, so errors must end here.
    try {
      await this.close(id);
      await this.open(id);
    } catch (error) {
      console.error(`Failed to open plugin ${id} after a change of account:`, error);
    }
  }

  /** To the plugins of the running account. */
  async tellActiveNote(): Promise<void> {
    // With no window open, the note isn't even read.
    if (this.#open.size > 0) this.#tell('activeNoteChanged', await this.api.activeNote(), currentAccount());
  }

  /** To all accounts' plugins when none is named. */
  #tell(event: HostEvent, data: unknown, accountId?: string | null): void {
    // Null and undefined differ: null names the plugins on the device's own notes, undefined names
    // no account and reaches all subscribers.
    for (const plugin of this.#open.values()) {
      if (!plugin.subscriptions.has(event)) continue;
      if (accountId === undefined || plugin.accountId === accountId) plugin.connection?.tell(event, data);
    }
  }

  #tellRecordingStatus(): void {
    for (const plugin of this.#open.values()) {
      if (!plugin.subscriptions.has('recordingStatusChanged')) continue;
      // Asked once per plugin, each time inside that plugin's account. The connection is looked up
      // when the answer comes, as the page may have reloaded meanwhile.
      this.#inAccount(plugin, () => this.api.recording.status()).then(
        (status) => plugin.connection?.tell('recordingStatusChanged', status),
        (error) => console.warn('[Plugins] The recording’s status was not told:', error),
      );
    }
  }
}

/**
 * Opening and uninstalling must agree on this name, or the stored data would be left behind.
 */
const partitionOf = (site: string) => `plugin-${site}`;

const currentAccount = () => getAccountOperationContext()?.accountId ?? null;
