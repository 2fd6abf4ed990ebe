/*
 * Tests the plugin marketplace against a local cloud service, with a real registry on a temporary
 * library. Each test starts with one plugin on offer and none installed. The first follows caching
 * by moving the clock, the second alters the download answer and expects installation to fail.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { pluginFolder } from '#tests/plugin-folder.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { PluginMarketplace } from './marketplace.ts';
import { PluginRegistry } from './packages/registry.ts';

let cloud: Cloud;
let program: TestProgram;
let library: TestLibrary;
let registry: PluginRegistry;
let marketplace: PluginMarketplace;

// The order matters: the program needs the settings of the running cloud, and the registry needs
// the library's store and folder.
beforeEach(async () => {
  cloud = await startCloud();
  program = createTestProgram(cloud.settings);
  library = createTestLibrary();
  registry = new PluginRegistry(library.store, library.path('plugins'));
  marketplace = new PluginMarketplace(registry);
  cloud.plugins.offer(pluginFolder('complete'), { category: 'Study' });
});
afterEach(async () => {
  // Done here and not in the test, so that the real clock returns even after a failed expectation.
  vi.useRealTimers();
  library.remove();
  program.remove();
  await cloud.stop();
});

test('the list is asked for once in five minutes, and filtered ones each time', async () => {
  // Just the date is faked. Real timers keep running, so requests to the cloud can still finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  const names = async () => (await marketplace.list()).plugins.map(({ name }) => name);
  // Two calls at once, before anything is cached, have to agree.
  expect(await Promise.all([names(), names()])).toEqual([['Complete'], ['Complete']]);
  cloud.plugins.offer(pluginFolder('hostile'));
  // Four minutes on, the list still lacks the new plugin, while the filtered request below finds
  // it.
  vi.advanceTimersByTime(4 * 60_000);
  expect(await names()).toEqual(['Complete']);
  expect((await marketplace.list({ q: 'host' })).plugins).toHaveLength(1);
  // Now six minutes have passed since the first request, more than the five the list is kept.
  vi.advanceTimersByTime(2 * 60_000);
  expect(await names()).toEqual(['Complete', 'Hostile']);
  // Installing has to show in later search results as installed: true.
  await marketplace.install('com.example.complete');
  expect(await marketplace.search('uses all')).toMatchObject([
    { id: 'com.example.complete', installed: true },
  ]);
});

test('a download that isn’t what was offered is not installed', async () => {
  // Fetched before the route is replaced, so each case starts from a valid answer and changes one
  // thing.
  const offered = await (await fetch(`${cloud.url}/api/plugins/com.example.complete/download`)).json();
  const offer = (change: object) =>
    cloud.on('GET', '/api/plugins/:id/download', () =>
      Response.json({ ok: true, download: { ...offered.download, ...change } }),
    );
  const install = (id = 'com.example.complete') => marketplace.install(id);
  // One byte less than the real size fails the size check.
  offer({ size: offered.download.size - 1 });
  await expect(install()).rejects.toThrow('Downloaded plugin size mismatch');
  // The size is right again, so this one gets as far as the hash.
  offer({ sha256: '0'.repeat(64) });
  await expect(install()).rejects.toThrow('Downloaded plugin failed its integrity check');
  // The download itself is unchanged, but it holds com.example.complete while another id was asked
  // for.
  offer({});
  await expect(install('com.example.other')).rejects.toThrow('Downloaded plugin failed its integrity check');
  // None of the three failed attempts may leave an entry in the registry.
  expect(await registry.list()).toEqual([]);
});
