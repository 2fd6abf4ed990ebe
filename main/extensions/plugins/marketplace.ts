/*
 * Asks the cloud for plugins and passes downloaded ones on to the registry of this device.
 * Requests go through one shared client, and an answer without the field it is needed for becomes
 * an error. The list without filters is held for five minutes, and a request for it that is under
 * way is shared; `search` works on that list and marks what the registry already has. Filtered
 * lists are asked for anew each time.
 */
import type { PluginFilter } from '#bridge/contract/plugins.ts';
import { apiAddress } from '#main/foundation/settings/services.ts';
import type {
  InstalledPluginInfo,
  PluginMarketplaceDetail,
  PluginMarketplaceEntry,
  PluginSearchResult,
} from '#shared/plugins/marketplace.ts';
import { scorePlugin } from '#shared/plugins/search.ts';
import { type MarketplaceDownload, MarketplaceRequests } from '../marketplace-requests.ts';
import type { PluginRegistry } from './packages/registry.ts';

interface PluginList {
  plugins: PluginMarketplaceEntry[];
  categories: string[];
}

/** The start screen asks with every visit. */
const LIST_CACHE_TTL_MS = 300_000;

const cloud = new MarketplaceRequests('Marketplace', 'plugin', 'plugins.marketplace');

/**
 * The path must already be encoded, as the callers do with ids. A query without entries adds no
 * question mark.
 */
function addressOf(path: '' | `/${string}`, query?: URLSearchParams): string {
  const address = apiAddress(`/api/plugins${path}`);
  if (address === null) throw new Error('There is no marketplace without the cloud');
  return query?.size ? `${address}?${query}` : address;
}

/** The cloud's catalogue of plugins. It asks for no sign-in. */
export class PluginMarketplace {
  readonly #registry: PluginRegistry;
  /**
   * Holds the list without filters. It is replaced when a new one has arrived, so a failed request
   * leaves it as it was.
   */
  #held: { list: PluginList; at: number } | null = null;
  #asking: Promise<PluginList> | null = null;

  constructor(registry: PluginRegistry) {
    this.#registry = registry;
  }

  async list({ q, category, featured }: PluginFilter = {}): Promise<PluginList> {
    // Empty and false filters add nothing, so `{ q: '', featured: false }` counts as no filter and
    // may be answered from the held list.
    const query = new URLSearchParams({
      ...(q && { q }),
      ...(category && { category }),
      ...(featured && { featured: 'true' }),
    });
    if (query.size > 0) return this.#ask(query);
    if (this.#held && Date.now() - this.#held.at < LIST_CACHE_TTL_MS) return this.#held.list;
    // Whoever asks while a request is under way gets the same promise. It is cleared after a
    // failure too; otherwise each later call would get the old error.
    this.#asking ??= this.#ask()
      .then((list) => {
        this.#held = { list, at: Date.now() };
        return list;
      })
      .finally(() => {
        this.#asking = null;
      });
    return this.#asking;
  }

  async #ask(query?: URLSearchParams): Promise<PluginList> {
    const { plugins, categories } = await cloud.ask(addressOf('', query), 'list');
    if (!Array.isArray(plugins)) throw new Error('Marketplace returned an unexpected response');
    return { plugins, categories: Array.isArray(categories) ? categories : [] };
  }

  async detail(id: string): Promise<PluginMarketplaceDetail> {
    const { plugin } = await cloud.ask(addressOf(`/${encodeURIComponent(id)}`), 'detail');
    if (!plugin) throw new Error('Marketplace returned an unexpected response');
    return plugin as PluginMarketplaceDetail;
  }

  async install(id: string): Promise<InstalledPluginInfo> {
    const address = addressOf(`/${encodeURIComponent(id)}/download`);
    const { download } = await cloud.ask(address, 'download_metadata');
    if (!download) throw new Error('Marketplace returned an unexpected response');
    // The id goes along so that the registry refuses a bundle whose manifest names another plugin.
    return this.#registry.install(await cloud.download(download as MarketplaceDownload), id);
  }

  /** For chats: the best first, all of them without a query. */
  async search(query = ''): Promise<PluginSearchResult[]> {
    // The list comes without the query, and the scoring happens here: a negative score drops a
    // plugin, and equal scores keep the catalogue's order.
    const [{ plugins }, installed] = await Promise.all([this.list(), this.#registry.list()]);
    const ids = new Set(installed.map(({ id }) => id));
    return plugins
      .map((plugin) => ({ plugin, score: scorePlugin(plugin, query) }))
      .filter(({ score }) => score >= 0)
      .sort((one, other) => other.score - one.score)
      .map(({ plugin: { id, name, description, category } }) => ({
        id,
        name,
        description,
        ...(category && { category }),
        installed: ids.has(id),
      }));
  }
}
