/*
 * Answers the calls that windows make about plugins, in three domains: the installed ones, their
 * active note, and the marketplace. Handlers get the registry, the host and the marketplace from
 * `getPlugins` when they are called, not at setup. Where a file is needed, a dialog comes first,
 * and null goes back when the user cancels it.
 */
import path from 'node:path';
import type { Sender } from '#bridge/server/caller.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import type { InstalledPluginInfo } from '#shared/plugins/marketplace.ts';
import { getPlugins, renewOpenPlugin, setActiveNote } from './plugins.ts';
import { listSubmissions, submitPlugin } from './submissions.ts';

export function setupPluginHandlers({ desktop, windowOf }: Pick<App, 'desktop' | 'windowOf'>): void {
  async function chooseFile(
    sender: Sender,
    title: string,
    extensions: readonly string[],
  ): Promise<string | null> {
    const parent = windowOf(sender);
    const filters = [{ name: 'Orvo Plugin', extensions }];
    // A sender without a window gets a dialog without a parent. No answer and an empty choice both
    // become null.
    return (await desktop.dialogs.openFiles({ title, filters, ...(parent && { parent }) }))?.[0] ?? null;
  }

  createDomainHandlers('plugins', {
    async listInstalled() {
      const { registry, isOpen } = await getPlugins();
      // `enabled` comes after the spread and replaces the stored switch: here it tells whether the
      // plugin is open now.
      return (await registry.list()).map((plugin) => ({ ...plugin, enabled: isOpen(plugin.id) }));
    },
    async install({ sender }) {
      // Dialogs take files or folders, never both: the manifest stands for its folder.
      const chosen = await chooseFile(sender, 'Add Plugin', ['zip', 'json']);
      if (chosen === null) return null;
      // Choosing `/x/quiz/manifest.json` installs the folder `/x/quiz`. Any other JSON file goes
      // on as it is and is refused as neither a folder nor a ZIP file.
      const isManifest = path.basename(chosen) === 'manifest.json';
      const { registry } = await getPlugins();
      return renewOpenPlugin(await registry.install(isManifest ? path.dirname(chosen) : chosen));
    },
    setEnabled: (_caller, id, enabled) => setEnabled(id, enabled),
    async uninstall(_caller, id) {
      const { getHost } = await getPlugins();
      return { ok: await (await getHost()).uninstall(id) };
    },
    guideLinks() {
      const links = {
        template: serviceSetting('pluginTemplateUrl'),
        example: serviceSetting('pluginExampleUrl'),
        sdk: serviceSetting('pluginSdkUrl'),
        guide: serviceSetting('pluginGuideUrl'),
      };
      // Links whose setting is empty are left out, so the receiver must expect missing keys.
      return Object.fromEntries(Object.entries(links).filter(([, address]) => address !== ''));
    },
    async submit({ sender }, notes) {
      const chosen = await chooseFile(sender, 'Submit Plugin for Review', ['zip']);
      return chosen === null ? null : submitPlugin(chosen, notes);
    },
    listSubmissions,
  });
  createDomainHandlers('pluginNotes', {
    setActive: (_caller, noteId) => setActiveNote(noteId),
  });
  createDomainHandlers('pluginMarketplace', {
    list: async (_caller, filter) => (await getPlugins()).marketplace.list(filter),
    getDetail: async (_caller, id) => (await getPlugins()).marketplace.detail(id),
    install: async (_caller, id) => renewOpenPlugin(await (await getPlugins()).marketplace.install(id)),
  });
}

async function setEnabled(id: string, enabled: boolean): Promise<InstalledPluginInfo | null> {
  const { registry, getHost } = await getPlugins();
  const host = await getHost();
  const plugin = await registry.setEnabled(id, enabled);
  // An id without a row changes nothing and gives null, before the host is asked to do anything.
  if (!plugin) return null;
  if (!enabled) await host.close(id);
  else {
    try {
      await host.open(id);
    } catch (error) {
      // The switch was stored before the opening, because the registry's `runnable` gives null for
      // a plugin that is off. If opening fails, it is turned off again, so that the row doesn't
      // claim a plugin that didn't open.
      await registry.setEnabled(id, false);
      throw error;
    }
  }
  return plugin;
}
