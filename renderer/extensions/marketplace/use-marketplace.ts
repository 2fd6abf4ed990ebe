/*
 * Holds the marketplace's state for a screen and the two actions that work on it. On mount it
 * starts two independent reads, one for the list on offer and one for the ids already installed,
 * and merges each into state when it arrives. Installing updates the ids locally instead of
 * reading them again; opening a plugin changes nothing held here.
 */
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { showErrorToast, showToast } from '#renderer/kit/toast.tsx';
import type { PluginMarketplaceEntry } from '#shared/plugins/marketplace.ts';

export interface Marketplace {
  /** In the marketplace's order. */
  plugins: readonly PluginMarketplaceEntry[];
  categories: readonly string[];
  /**
   * Only grows while the screen is there: ids are added by the first read and by installations,
   * and none is taken out.
   */
  installedIds: ReadonlySet<string>;
  /** The plugin whose installation was started last and hasn't ended. */
  installingId: string | null;
  loading: boolean;
  /** The list couldn't be read. */
  error: boolean;
  /** Both tell the user about a failure themselves. */
  install: (pluginId: string) => Promise<void>;
  open: (pluginId: string) => Promise<void>;
}

/** The plugins that there are, read when the screen that asks is first drawn. */
export function useMarketplace(): Marketplace {
  const { t } = useTranslation('layout');
  const [list, setList] = useState<Pick<Marketplace, 'plugins' | 'categories' | 'loading' | 'error'>>({
    plugins: [],
    categories: [],
    loading: true,
    error: false,
  });
  const [installedIds, setInstalledIds] = useState<ReadonlySet<string>>(new Set());
  const [installingId, setInstallingId] = useState<string | null>(null);

  // Neither read waits for the other. If the installed ids can't be read, that is merely logged
  // and the list still shows, with its plugins offered for installation.
  useEffect(() => {
    api.pluginMarketplace.list().then(
      ({ plugins, categories }) => setList({ plugins, categories, loading: false, error: false }),
      (error) => {
        console.error('Failed to load marketplace:', error);
        setList((held) => ({ ...held, loading: false, error: true }));
      },
    );
    // Merges instead of replacing, because an installation can end before this read answers. If
    // "b" was just installed and the answer is still ["a"], the result is "a" and "b".
    api.plugins.listInstalled().then(
      (installed) => setInstalledIds((held) => held.union(new Set(installed.map(({ id }) => id)))),
      (error) => console.error('Failed to load installed plugins:', error),
    );
  }, []);

  const install = useCallback(
    async (pluginId: string) => {
      setInstallingId(pluginId);
      try {
        const { name } = await api.pluginMarketplace.install(pluginId);
        // A new set is needed, as React takes the same object for no change and wouldn't draw
        // again.
        setInstalledIds((held) => new Set(held).add(pluginId));
        showToast(t('plugins.installSuccess', { name }));
      } catch (error) {
        console.error('Failed to install plugin:', error);
        showErrorToast(t('plugins.installFailed'));
      } finally {
        // Another one may have been started meanwhile.
        setInstallingId((held) => (held === pluginId ? null : held));
      }
    },
    [t],
  );
  // Opening means enabling the plugin over the bridge.
  const open = useCallback(
    async (pluginId: string) => {
      try {
        await api.plugins.setEnabled(pluginId, true);
      } catch (error) {
        console.error('Failed to open plugin:', error);
        showErrorToast(t('plugins.openFailed'));
      }
    },
    [t],
  );
  return { ...list, installedIds, installingId, install, open };
}
