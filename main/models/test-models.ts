import { SERVICES_NAMESPACE } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Cloud } from '#tests/services/cloud.ts';
import { modelCatalogService } from './catalog/model-catalog-service.ts';
import { MODEL_CATALOG, MODEL_PREFERENCES } from './settings.ts';

/**
 * For tests of what asks language models: from now on the cloud's answer, `cloud.models.answer`. The settings are open
 * already; namespaces that the test has registered stay as they are.
 */
export async function connectToModels({ settings }: Cloud): Promise<void> {
  const endpoint = { openAiCompatibleApiUrl: '', openAiCompatibleApiKey: '' };
  for (const namespace of [
    SERVICES_NAMESPACE,
    MODEL_PREFERENCES,
    MODEL_CATALOG,
    { name: 'settings', defaults: endpoint } as never,
  ]) {
    const { name } = namespace as { name: string };
    if (!settingsStorage.hasNamespace(name)) settingsStorage.registerNamespace(namespace);
  }
  settingsStorage.setAll('services', settings);
  await modelCatalogService.refreshCatalog();
}
