/*
 * Checks that settings are asked of the core once and afterwards follow what it tells. The made-up
 * core notes each question in asked and collects the listeners that setting-reads.ts adds when it
 * is imported. The test calls those listeners itself, then compares the single setting and the
 * whole namespace as their observers show them.
 */
import { QueryObserver } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import type { StorageChangeEvent } from '#bridge/contract/storage.ts';
import { reads } from '../reads/reads.ts';
import { settingRead, settingsRead } from './setting-reads.ts';

/** The core's settings, as a window meets them. */
const core = vi.hoisted(() => {
  const listeners = { changed: [] as ((change: object) => void)[], reset: [] as ((reset: object) => void)[] };
  const stored: Record<string, unknown> = { theme: 'dark', meeting: { app: 'Meet' } };
  const asked: string[] = [];
  const storage = {
    get: async (_namespace: string, key: string) => {
      asked.push(key);
      return stored[key];
    },
    getAll: async () => {
      asked.push('all');
      // A copy, so that later writes to stored don't reach the cached answer by themselves.
      return { ...stored };
    },
    onChanged: (listener: (change: object) => void) => listeners.changed.push(listener),
    onReset: (listener: (reset: object) => void) => listeners.reset.push(listener),
  };
  return { listeners, stored, asked, storage, desktopSync: { onStoreChanged() {} } };
});
// vi.mock runs before the imports, so core has to come from vi.hoisted to exist by then.
vi.mock('#bridge/client/window.ts', () => ({ api: core, bootstrap: {} }));

const settled = () => vi.waitFor(() => expect(reads.isFetching()).toBe(0));

async function write(change: Omit<StorageChangeEvent, 'namespace'>): Promise<void> {
  core.stored[change.key] = change.value;
  for (const listener of core.listeners.changed) listener({ namespace: 'settings', ...change });
  await settled();
}

test('a setting is asked for once, and then follows the core', async () => {
  const theme = new QueryObserver(reads, settingRead('settings', 'theme'));
  const all = new QueryObserver(reads, settingsRead('settings'));
  // Four subscriptions by two observers share one key, so 'theme' is asked for once.
  for (let screen = 0; screen < 3; screen++) theme.subscribe(() => {});
  new QueryObserver(reads, settingRead('settings', 'theme')).subscribe(() => {});
  all.subscribe(() => {});
  await settled();
  const shown = () => [theme.getCurrentResult().data?.value, all.getCurrentResult().data?.theme];
  expect(shown()).toEqual(['dark', 'dark']);
  const { meeting } = all.getCurrentResult().data ?? {};

  await write({ key: 'theme', value: 'light', oldValue: 'dark' });
  expect(shown()).toEqual(['light', 'light']);
  // What says the same draws nothing again.
  await write({ key: 'meeting', value: { app: 'Meet' }, oldValue: { app: 'Meet' } });
  expect(all.getCurrentResult().data?.meeting).toBe(meeting);
  // An oldValue without a value is a removed setting, not a secret.
  await write({ key: 'theme', oldValue: 'light' });
  expect(shown()).toEqual([undefined, undefined]);
  expect(core.asked).toEqual(['theme', 'all']);

  // Of a secret only the change is told.
  core.stored.theme = 'system';
  // With neither value nor oldValue the new value is unknown, so the setting has to be asked for
  // again.
  for (const listener of core.listeners.changed) listener({ namespace: 'settings', key: 'theme' });
  await settled();
  expect(shown()[0]).toBe('system');
  core.stored.theme = 'light';
  // A reset names no keys, so both the single setting and the namespace are read again.
  for (const listener of core.listeners.reset) listener({ namespace: 'settings' });
  await settled();
  expect(shown()).toEqual(['light', 'light']);
});
