/*
 * Lets the user browse plugins and MCP servers behind one search field, with tabs for both
 * together or either alone. The plugin data and the actions on it come from a single
 * useMarketplace call at the top and are passed down to the plugin list, whereas the MCP list gets
 * nothing but the query. The plugin list filters what it was given, draws the cards, and keeps the
 * id of the plugin whose detail dialog is open. Installing from a card or from that dialog runs
 * the same function, so both show the same progress.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Select, SelectContent, SelectItem, SelectTrigger } from '#renderer/kit/select.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import type { PluginMarketplaceEntry } from '#shared/plugins/marketplace.ts';
import { scorePlugin } from '#shared/plugins/search.ts';
import { MarketplaceCard } from './marketplace-card.tsx';
import { McpMarketplaceList } from './mcp-marketplace-list.tsx';
import { PluginMarketplaceDetail } from './plugin-marketplace-detail.tsx';
import { type Marketplace, useMarketplace } from './use-marketplace.ts';

/**
 * The tabs in their order, with translation keys for the tab's words and for the search field's.
 * The literal types kept by "as const" are what Kind is made from, so a new entry here widens Kind
 * too.
 */
const KINDS = [
  { key: 'all', label: 'plugins.marketplaceKindAll', search: 'plugins.marketplaceSearchPlaceholder' },
  { key: 'plugins', label: 'plugins.marketplaceKindPlugins', search: 'plugins.searchPlaceholder' },
  { key: 'mcp', label: 'plugins.marketplaceKindMcp', search: 'plugins.mcpSearchPlaceholder' },
] as const;
type Kind = (typeof KINDS)[number]['key'];

/**
 * The select's value for no filter by category. It is turned into null before it reaches the list.
 */
const ALL_CATEGORIES = 'all';
const HEADING = 'font-semibold text-sm';

/** Plugins and MCP servers to be had. With a query it opens on the servers that fit it. */
export function PluginsMarketplace({ initialQuery }: { initialQuery?: string | undefined }) {
  const { t } = useTranslation('layout');
  // Is called above the tabs on purpose: the plugin list is unmounted on the MCP tab, and a hook
  // in there would read the marketplace anew at each return.
  const marketplace = useMarketplace();
  const [kind, setKind] = useState<Kind>(initialQuery ? 'mcp' : 'all');
  const [query, setQuery] = useState(initialQuery ?? '');
  // Outlives a change of tab but counts on the plugins tab alone, where its select is drawn. With
  // "tools" chosen, the tab for both kinds passes null and lists plugins of other categories as
  // well.
  const [category, setCategory] = useState(ALL_CATEGORIES);
  // State takes its initial value at the first draw only, so a later change of the prop has to be
  // carried over here. A change to "git" selects the MCP tab and puts "git" in the field,
  // replacing what was typed; a change to undefined goes back to the first tab and an empty field.
  useEffect(() => {
    setKind(initialQuery ? 'mcp' : 'all');
    setQuery(initialQuery ?? '');
  }, [initialQuery]);

  // A lookup may yield undefined as far as the types know, hence the fallback to the first kind.
  const searchLabel = t((KINDS.find(({ key }) => key === kind) ?? KINDS[0]).search);
  return (
    <div className="grid gap-4">
      <div className="flex flex-wrap items-center gap-2">
        <TabSwitcher
          tabs={KINDS.map(({ key, label }) => ({ key, label: t(label) }))}
          activeTab={kind}
          onTabChange={(key) => setKind(key as Kind)}
        />
        <TextField
          type="search"
          className="w-auto min-w-40 flex-1"
          aria-label={searchLabel}
          placeholder={searchLabel}
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        {kind === 'plugins' && (
          <Select value={category} onValueChange={setCategory}>
            <SelectTrigger className="w-auto" aria-label={t('plugins.marketplaceAllCategories')} />
            <SelectContent>
              <SelectItem value={ALL_CATEGORIES}>{t('plugins.marketplaceAllCategories')}</SelectItem>
              {marketplace.categories.map((name) => (
                <SelectItem key={name} value={name}>
                  {name}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
      </div>
      {kind !== 'mcp' && (
        <>
          {kind === 'all' && <h2 className={HEADING}>{t('plugins.marketplaceKindPlugins')}</h2>}
          <PluginList
            marketplace={marketplace}
            query={query}
            category={kind === 'plugins' && category !== ALL_CATEGORIES ? category : null}
            showsFeatured={kind === 'plugins' && query.trim() === '' && category === ALL_CATEGORIES}
          />
        </>
      )}
      {kind !== 'plugins' && (
        <>
          {kind === 'all' && <h2 className={HEADING}>{t('plugins.marketplaceKindMcp')}</h2>}
          <McpMarketplaceList query={query} />
        </>
      )}
    </div>
  );
}

/**
 * Draws one of four things, tested in this order: the spinner, the load error, the words for no
 * results, or the cards.
 */
function PluginList({
  marketplace,
  query,
  category,
  showsFeatured,
}: {
  marketplace: Marketplace;
  query: string;
  /**
   * Null lets plugins of every category through.
   */
  category: string | null;
  /**
   * True only while nothing narrows the list, so featured plugins don't stand above search
   * results.
   */
  showsFeatured: boolean;
}) {
  const { t } = useTranslation('layout');
  // Just the id is kept. Both flags for the dialog are worked out from it at each draw, so an
  // installation started in the dialog shows there at once.
  const [detailId, setDetailId] = useState<string>();
  const { plugins, loading, error, installedIds, installingId, install, open } = marketplace;
  // The early returns have to stay below the hooks, since React needs the same hooks to run at
  // each draw.
  if (loading) return <Spinner className="my-10 size-5 justify-self-center" />;
  const told = (text: string) => <p className="py-10 text-center text-muted-foreground text-sm">{text}</p>;
  if (error) return told(t('plugins.marketplaceLoadError'));
  // A negative score means that the query doesn't fit. The score serves as a filter and not for
  // sorting, so matches keep the marketplace's order.
  const shown = plugins.filter(
    (plugin) => (category === null || plugin.category === category) && scorePlugin(plugin, query) >= 0,
  );
  if (shown.length === 0) return told(t('plugins.marketplaceNoResults'));
  // A featured plugin isn't taken out of the full list below, so it can stand in both grids.
  const featured = showsFeatured ? plugins.filter((plugin) => plugin.featured) : [];
  // Serves both grids. The promises of install and open are dropped with void because those
  // functions catch their own failures and tell the user.
  const cards = (list: readonly PluginMarketplaceEntry[]) => (
    <div className="grid gap-2 lg:grid-cols-2">
      {list.map((plugin) => (
        <MarketplaceCard
          key={plugin.id}
          plugin={plugin}
          installed={installedIds.has(plugin.id)}
          installing={installingId === plugin.id}
          onOpen={() => setDetailId(plugin.id)}
          onInstall={() => void install(plugin.id)}
          onLaunch={() => void open(plugin.id)}
        />
      ))}
    </div>
  );
  return (
    <>
      {featured.length > 0 && (
        <>
          <h2 className={HEADING}>{t('plugins.marketplaceFeatured')}</h2>
          {cards(featured)}
          <h2 className={HEADING}>{t('plugins.marketplaceAllPlugins')}</h2>
        </>
      )}
      {cards(shown)}
      {detailId && (
        <PluginMarketplaceDetail
          pluginId={detailId}
          installed={installedIds.has(detailId)}
          installing={installingId === detailId}
          onInstall={(id) => void install(id)}
          onLaunch={(id) => void open(id)}
          onClose={() => setDetailId(undefined)}
        />
      )}
    </>
  );
}
