import { sendToMainWindow } from '#bridge/server/events.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { deviceDataStore } from '#main/database/store/sqlite-data-store.ts';
import type { Core } from '#main/foundation/room.ts';
import type { EndShares } from '#main/notes/library/folder-notes.ts';
import { rememberActiveNote } from './active-notes.ts';
import type { PluginMarketplace } from './marketplace.ts';
import type { PluginRegistry } from './packages/registry.ts';
import type { PluginHost, WindowPlaces } from './window/host.ts';

export interface Plugins {
  readonly registry: PluginRegistry;
  readonly marketplace: PluginMarketplace;
  /** Opens their windows. It comes with the first one. */
  readonly getHost: () => Promise<PluginHost>;
  readonly isOpen: (pluginId: string) => boolean;
}

/** What plugins need of higher rooms. */
export interface PluginNeeds {
  readonly windowPlaces: WindowPlaces;
  /** Takes the public pages of deleted notes off the web. */
  readonly endShares: EndShares;
}

let start: (() => Promise<Plugins>) | undefined;
let opened: Promise<Plugins> | undefined;
let host: PluginHost | undefined;

/** From now on there are plugins, unless nobody asks for them. */
export function offerPlugins(core: Core, needs: PluginNeeds): void {
  start = () => open(core, needs);
  opened = undefined;
  host = undefined;
}

/** Comes with the first question: a start has no time for it. */
export function getPlugins(): Promise<Plugins> {
  if (!start) throw new Error('There are no plugins yet');
  opened ??= start();
  return opened;
}

async function open(core: Core, needs: PluginNeeds): Promise<Plugins> {
  const [{ PluginRegistry }, { PluginMarketplace }] = await Promise.all([
    import('./packages/registry.ts'),
    import('./marketplace.ts'),
  ]);
  const registry = new PluginRegistry(deviceDataStore, `${core.program.userData()}/plugins`);
  await registry.tidy();
  return {
    registry,
    marketplace: new PluginMarketplace(registry),
    async getHost() {
      const { PluginHost } = await import('./window/host.ts');
      host ??= new PluginHost({
        ...core,
        ...needs,
        registry,
        selectNote: (noteId) => core.mainWindow.tell('pluginNotes:selected', { noteId }),
        onStateChange: (change) => sendToMainWindow('plugins:stateChanged', change),
      });
      return host;
    },
    isOpen: (pluginId) => host?.isOpen(pluginId) ?? false,
  };
}

/** Told by the main window with every note: nobody has to listen yet. */
export async function setActiveNote(noteId: string | null): Promise<void> {
  rememberActiveNote(noteId);
  await host?.tellActiveNote();
}

/** Its new version is in place, whatever becomes of the window that shows the old one. */
export async function renewOpenPlugin<Plugin extends { id: string }>(plugin: Plugin): Promise<Plugin> {
  await host
    ?.renew(plugin.id)
    .catch((error) => console.error(`Failed to open the new version of plugin ${plugin.id}:`, error));
  return plugin;
}

/** Plugins that are open now open again at the next start. */
export async function closePlugins(): Promise<void> {
  await host?.closeAll();
}

/** The account is being left, which waits for its work. */
export function endPluginWork(accountId: string): void {
  host?.endWorkOf(accountId);
}

/** Most users have none, and their start needn't wait for what plugins take. */
export async function openEnabledPlugins(): Promise<void> {
  if (!(await readFirst(deviceDataStore, sql`SELECT 1 FROM installed_plugins WHERE enabled = 1`))) return;
  const { getHost } = await getPlugins();
  await (await getHost()).openAllEnabled();
}
