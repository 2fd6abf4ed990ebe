import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { NavigationLocation } from '#renderer/foundation/navigation/location.ts';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { AllowedClisList, ApiKeysList } from './chat-permissions.tsx';
import { McpServers } from './mcp/mcp-servers.tsx';

type Destination = (NavigationLocation & { section: 'plugins' })['destination'];

/** The page's tabs, in their order. Only the screen of the open one exists. */
const TABS = [{ key: 'mcp', label: 'plugins.tabMcp', draw: (): ReactNode => <McpTab /> }] as const;
type TabKey = (typeof TABS)[number]['key'];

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
  const requested = TABS.find(({ key }) => key === destination?.kind)?.key ?? TABS[0].key;
  const [open, setOpen] = useState<TabKey>(requested);
  useEffect(() => setOpen(requested), [requested]);
  return (
    <div className="h-full overflow-y-auto [scrollbar-gutter:stable_both-edges]">
      <div className="mx-auto flex max-w-3xl flex-col gap-5 px-6 pt-10 pb-12">
        <h1 className="font-semibold text-xl">{t('plugins.pageTitle')}</h1>
        <TabSwitcher
          className="self-start"
          tabs={TABS.map(({ key, label }) => ({ key, label: t(label) }))}
          activeTab={open}
          onTabChange={(key) => setOpen(key as TabKey)}
        />
        {TABS.find(({ key }) => key === open)?.draw()}
      </div>
    </div>
  );
}
