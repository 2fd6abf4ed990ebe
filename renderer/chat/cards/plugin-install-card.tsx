/*
 * Draws one card for each plugin found, with an install button until the plugin is installed. The
 * search results give the ids and fallback texts, while the marketplace hook gives the current
 * entries and the progress of an install.
 */
import { useTranslation } from 'react-i18next';
import { MarketplaceIcon } from '#renderer/extensions/marketplace/marketplace-icon.tsx';
import { useMarketplace } from '#renderer/extensions/marketplace/use-marketplace.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { type PluginSearchResult, resolveLocalizedField } from '#shared/plugins/marketplace.ts';
import { ActionCard } from './action-card.tsx';

/** Plugins that could do what the user has asked for. */
export function PluginChatInstallCard({ results }: { results: readonly PluginSearchResult[] }) {
  const { t, i18n } = useTranslation('layout');
  const { plugins, installedIds, installingId, install } = useMarketplace();
  return results.map((result) => {
    // Undefined as long as the marketplace has no entry with this id. The card then shows the
    // texts of the search result, and its button stays disabled.
    const plugin = plugins.find(({ id }) => id === result.id);
    const text = (field: 'name' | 'description') =>
      resolveLocalizedField(plugin?.locales, i18n.language, field, plugin?.[field] ?? result[field]);
    // Taken from the hook and not from the search result, so that the card changes once the
    // install is done.
    const isInstalled = installedIds.has(result.id);
    const isInstalling = installingId === result.id;
    return (
      <ActionCard
        key={result.id}
        icon={<MarketplaceIcon icon={plugin?.icon} className="size-5 rounded-sm" />}
        service={text('name')}
        status={isInstalled ? { label: t('plugins.installed'), tone: 'done' } : undefined}
        detail={text('description')}
        actions={
          !isInstalled && (
            <Button size="sm" disabled={isInstalling || !plugin} onClick={() => void install(result.id)}>
              {isInstalling && <Spinner />}
              {t('plugins.install')}
            </Button>
          )
        }
      />
    );
  });
}
