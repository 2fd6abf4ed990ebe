/*
 * Draws the home page's cards for study and for marketplace plugins, each kind behind its own
 * feature flag. For plugins, one marketplace state feeds both the cards and the detail dialog. An
 * installed plugin opens on a click, while any other shows its details first.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MarketplaceCard } from '#renderer/extensions/marketplace/marketplace-card.tsx';
import { PluginMarketplaceDetail } from '#renderer/extensions/marketplace/plugin-marketplace-detail.tsx';
import { useMarketplace } from '#renderer/extensions/marketplace/use-marketplace.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { QUIZ_PLUGIN_ID } from '#shared/plugins/search.ts';
import { useKnownPlugins } from './known-plugins.ts';
import { StudyHomeCard } from './study-home-card.tsx';

/** What else can be done with notes: quizzes, and the plugins of the marketplace. */
export function HomeMarketplaceSection() {
  const { t } = useTranslation('layout');
  return (
    <section className="grid gap-1" aria-labelledby="marketplace">
      <h2 id="marketplace" className="px-1 font-semibold text-sm leading-7">
        {t('plugins.homeSectionTitle')}
      </h2>
      <div className="grid gap-2 lg:grid-cols-2">
        {availableFeatures.study && <StudyHomeCard />}
        {availableFeatures.pluginMarketplace && <PluginCards />}
      </div>
    </section>
  );
}

/**
 * A component of its own, so the marketplace hooks run only where the feature is available.
 */
function PluginCards() {
  const marketplace = useMarketplace();
  const { installingId, install, open } = marketplace;
  // Given the same marketplace object instead of asking for a second one, so the list and
  // `installingId` come from one state.
  const { plugins: listed, installedIds } = useKnownPlugins(marketplace);
  // Only the id is kept. Whether the plugin is installed or installing is looked up on each
  // render, so an open dialog follows an installation as it proceeds.
  const [detailId, setDetailId] = useState<string | null>(null);
  /** Its place is taken by the quizzes of Orvo itself. */
  const isRetiring = ({ id }: { id: string }) => id === QUIZ_PLUGIN_ID;
  // Moves the retiring plugin to the end and leaves the others in order: with the quiz plugin in
  // the middle, [a, quiz, b] becomes [a, b, quiz].
  const shown = [...listed.filter((plugin) => !isRetiring(plugin)), ...listed.filter(isRetiring)];
  return (
    <>
      {shown.map((plugin) => {
        const installed = installedIds.has(plugin.id);
        // Serves the launch button and, once the plugin is installed, a click on the card itself.
        const launch = () => void open(plugin.id);
        return (
          <MarketplaceCard
            key={plugin.id}
            plugin={plugin}
            installed={installed}
            installing={plugin.id === installingId}
            retiring={isRetiring(plugin)}
            onOpen={installed ? launch : () => setDetailId(plugin.id)}
            onInstall={() => void install(plugin.id)}
            onLaunch={launch}
          />
        );
      })}
      {detailId !== null && (
        <PluginMarketplaceDetail
          pluginId={detailId}
          installed={installedIds.has(detailId)}
          installing={detailId === installingId}
          onInstall={(id) => void install(id)}
          onLaunch={(id) => void open(id)}
          onClose={() => setDetailId(null)}
        />
      )}
    </>
  );
}
