import { sendToMainWindow } from '#bridge/server/events.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { deviceDataStore } from '#main/database/store/sqlite-data-store.ts';
import type { Core } from '#main/foundation/room.ts';
import type { EndShares } from '#main/notes/library/folder-notes.ts';
import type { PluginMarketplace } from './marketplace.ts';
import type { PluginRegistry } from './packages/registry.ts';
import type { PluginHost, WindowPlaces } from './window/host.ts';

export interface Plugins {
  readonly registry: PluginRegistry;
  readonly marketplace: PluginMarketplace;
  readonly host: PluginHost;
}

/** What plugins need of higher rooms. */
export interface PluginNeeds {
  readonly windowPlaces: WindowPlaces;
  /** Takes the public pages of deleted notes off the web. */
  readonly endShares: EndShares;
}

let start: (() => Promise<Plugins>) | undefined;
let opened: Promise<Plugins> | undefined;

/** From now on there are plugins, unless nobody asks for them. */
export function offerPlugins(core: Core, needs: PluginNeeds): void {
  start = () => open(core, needs);
  opened = undefined;
}

/** Comes with the first question: a start has no time for it. */
export function getPlugins(): Promise<Plugins> {
  if (!start) throw new Error('There are no plugins yet');
  opened ??= start();
  return opened;
}

async function open(core: Core, needs: PluginNeeds): Promise<Plugins> {
  const [{ PluginRegistry }, { PluginMarketplace }, { PluginHost }] = await Promise.all([
    import('./packages/registry.ts'),
    import('./marketplace.ts'),
    import('./window/host.ts'),
  ]);
  const registry = new PluginRegistry(deviceDataStore, `${core.program.userData()}/plugins`);
  const host = new PluginHost({
    ...core,
    ...needs,
    registry,
    selectNote: (noteId) => core.mainWindow.tell('pluginNotes:selected', { noteId }),
    onStateChange: (change) => sendToMainWindow('plugins:stateChanged', change),
  });
  return { registry, marketplace: new PluginMarketplace(registry), host };
}

/** Plugins that are open now open again at the next start. */
export async function closePlugins(): Promise<void> {
  await (await opened)?.host.closeAll();
}

/** The account is being left, which waits for its work. */
export async function endPluginWork(accountId: string): Promise<void> {
  (await opened)?.host.endWorkOf(accountId);
}

/** Most users have none, and their start needn't wait for what plugins take. */
export async function openEnabledPlugins(): Promise<void> {
  if (!(await readFirst(deviceDataStore, sql`SELECT 1 FROM installed_plugins WHERE enabled = 1`))) return;
  await (await getPlugins()).host.openAllEnabled();
}
