import { useEffect, useState } from 'react';
import type { Marketplace } from '#renderer/extensions/marketplace/use-marketplace.ts';

const STORAGE_KEY = 'home-plugins';

type Shown = Pick<Marketplace, 'plugins' | 'installedIds'>;

const NOTHING: Shown = { plugins: [], installedIds: new Set() };

/**
 * The marketplace may take seconds to answer, and its cards stand above the notes: until then those that it had last stay,
 * so that nothing moves under the pointer.
 */
export function useKnownPlugins({ plugins, installedIds, loading, error }: Marketplace): Shown {
  const [known] = useState(readKnown);
  const isNew = !loading && !error;
  useEffect(() => {
    if (isNew) storeKnown({ plugins, installedIds });
  }, [isNew, plugins, installedIds]);
  return isNew
    ? { plugins, installedIds }
    : { ...known, installedIds: known.installedIds.union(installedIds) };
}

function readKnown(): Shown {
  try {
    const { plugins, installedIds } = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null') ?? {};
    return Array.isArray(plugins) ? { plugins, installedIds: new Set(installedIds) } : NOTHING;
  } catch {
    return NOTHING;
  }
}

function storeKnown({ plugins, installedIds }: Shown): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify({ plugins, installedIds: [...installedIds] }));
  } catch (error) {
    console.warn('[Home] The plugins are not kept for the next start:', error);
  }
}
