import { createDomainHandlers } from '#bridge/server/registry.ts';

/** Plugins can't run yet, so there are none to be had. */
function refuse(): never {
  throw new Error('Plugins are not available');
}

export function setupPluginHandlers(): void {
  createDomainHandlers('plugins', { listInstalled: () => [], setEnabled: refuse });
  createDomainHandlers('pluginMarketplace', { list: refuse, getDetail: refuse, install: refuse });
}
