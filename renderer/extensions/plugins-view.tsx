/*
 * Draws the plugins page as a row of tabs with the open one's screen below. The open tab follows
 * the navigation destination and then the user's clicks; without a destination, an empty list of
 * installed plugins moves the page on to the marketplace. Tabs whose feature is off are dropped
 * once, as the module loads, and both the switcher and the lookup of the open screen work from
 * what remains.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { NavigationLocation } from '#renderer/foundation/navigation/location.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { AllowedClisList, ApiKeysList } from './chat-permissions.tsx';
import { InstalledPlugins } from './installed/installed-plugins.tsx';
import { PluginsMarketplace } from './marketplace/plugins-marketplace.tsx';
import { McpServers } from './mcp/mcp-servers.tsx';

type Destination = (NavigationLocation & { section: 'plugins' })['destination'];

interface PageTab {
  readonly key: 'manage' | 'marketplace' | 'mcp';
  readonly label: 'plugins.tabManage' | 'plugins.tabMarketplace' | 'plugins.tabMcp';
  readonly isOffered: boolean;
  /**
   * A function, so that a screen's element is made only when its tab is open, and with the
   * destination of that moment.
   */
  readonly draw: (destination: Destination) => ReactNode;
}

/** The page's tabs, in their order. Only the screen of the open one exists. */
const TABS = (
  [
    { key: 'manage', label: 'plugins.tabManage', isOffered: true, draw: () => <InstalledPlugins /> },
    {
      key: 'marketplace',
      label: 'plugins.tabMarketplace',
      isOffered: availableFeatures.pluginMarketplace,
      draw: (destination) => (
        <PluginsMarketplace
          initialQuery={destination?.kind === 'marketplace' ? destination.query : undefined}
        />
      ),
    },
    { key: 'mcp', label: 'plugins.tabMcp', isOffered: true, draw: () => <McpTab /> },
  ] satisfies readonly PageTab[]
).filter(({ isOffered }) => isOffered) as readonly PageTab[];

function McpTab() {
  return (
    <>
      <McpServers />
      <ApiKeysList />
      <AllowedClisList />
    </>
  );
}

/** What extends Orvo. */
export function PluginsView({ destination }: { destination: Destination }) {
  const { t } = useTranslation('layout');
  // A destination whose tab isn't offered, such as 'marketplace' with the feature off, ends at
  // 'manage', as does having none.
  const requested = TABS.find(({ key }) => key === destination?.kind)?.key ?? 'manage';
  const [open, setOpen] = useState(requested);
  // A ref and not state: the answer awaited below must see a click that came after the question
  // was asked.
  const isUsersChoice = useRef(false);
  useEffect(() => {
    // A new destination outweighs an earlier click. useState took only the first value of
    // requested, so later ones have to be set here.
    isUsersChoice.current = false;
    setOpen(requested);
    if (destination || !availableFeatures.pluginMarketplace) return;
    // Whoever has none looks for some.
    let isHere = true;
    api.plugins.listInstalled().then(
      (installed) => {
        // The answer may come late: it counts only while this effect is current and the user
        // hasn't picked a tab in the meantime.
        if (isHere && installed.length === 0 && !isUsersChoice.current) setOpen('marketplace');
      },
      (error) => console.error('Failed to load plugins:', error),
    );
    return () => {
      isHere = false;
    };
  }, [requested, destination]);
  return (
    <div className="h-full overflow-y-auto [scrollbar-gutter:stable_both-edges]">
      <div className="mx-auto flex max-w-3xl flex-col gap-5 px-6 pt-10 pb-12">
        <h1 className="font-semibold text-xl">{t('plugins.pageTitle')}</h1>
        <TabSwitcher
          className="self-start"
          tabs={TABS.map(({ key, label }) => ({ key, label: t(label) }))}
          activeTab={open}
          onTabChange={(key) => {
            isUsersChoice.current = true;
            setOpen(key as PageTab['key']);
          }}
        />
        {TABS.find(({ key }) => key === open)?.draw(destination)}
      </div>
    </div>
  );
}
