import { createDomainHandlers } from '#bridge/server/registry.ts';

/** No models can be downloaded yet, so none are offered. */
export function setupModelHandlers(): void {
  createDomainHandlers('models', {
    getAll: () => [],
    isInstalled: () => false,
  });
}
