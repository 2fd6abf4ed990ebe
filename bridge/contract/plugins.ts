import * as v from 'valibot';
import type {
  InstalledPluginInfo,
  PluginMarketplaceDetail,
  PluginMarketplaceEntry,
} from '#shared/plugins/marketplace.ts';
import { operation, programDomain } from './operation.ts';

const id = v.string();

export const plugins = programDomain({ insideOnly: true }).operations({
  listInstalled: operation([]).answers<InstalledPluginInfo[]>(),
  /** Opens the plugin's window, or closes it. Null when it isn't installed. */
  setEnabled: operation([id, v.boolean()]).answers<InstalledPluginInfo | null>(),
});

const filter = v.object({
  search: v.optional(v.string()),
  category: v.optional(v.string()),
  featured: v.optional(v.boolean()),
});

export const pluginMarketplace = programDomain({ insideOnly: true }).operations({
  list: operation([v.optional(filter)]).answers<{
    plugins: PluginMarketplaceEntry[];
    categories: string[];
  }>(),
  getDetail: operation([id]).answers<PluginMarketplaceDetail>(),
  install: operation([id]).answers<InstalledPluginInfo>(),
});
