/*
 * Connects what windows ask about the catalog, usage and the local model to the services that
 * answer. The handlers keep no state of their own.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { modelCatalogService } from './catalog/model-catalog-service.ts';
import { getAiUsageQuota } from './cloud/usage-quota.ts';
import { llamaWorkerService } from './local/worker-service.ts';
import { completeForWindow } from './window-completion.ts';

export function setupLanguageModelHandlers(): void {
  createDomainHandlers('modelCatalog', { refresh: () => modelCatalogService.refreshCatalog() });
  createDomainHandlers('usage', { get: () => getAiUsageQuota() });
  createDomainHandlers('localModel', {
    checkHealth: () => llamaWorkerService.checkLlamaHealth(),
    start: () => llamaWorkerService.ensureLlamaRunning(),
    stop() {
      llamaWorkerService.stopLlamaWorker();
      return { success: true };
    },
    // The one handler that needs its caller: the sender goes along with the request to
    // `completeForWindow`.
    complete: ({ sender }, request) => completeForWindow(sender, request),
  });
}
