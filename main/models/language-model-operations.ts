import { createDomainHandlers } from '#bridge/server/registry.ts';
import { modelCatalogService } from './model-catalog-service.ts';
import { getAiUsageQuota } from './usage-quota.ts';

export function setupLanguageModelHandlers(): void {
  createDomainHandlers('modelCatalog', { refresh: () => modelCatalogService.refreshCatalog() });
  createDomainHandlers('usage', { get: () => getAiUsageQuota() });
}
