import { settingsStorage } from '#main/foundation/settings/store.ts';
import { CodedError } from '#shared/coded-error.ts';

/** Whether the gateway's models are known. Until then none of them can be asked. */
export function supportsOrvoCloudV2Catalog(): boolean {
  return settingsStorage.get('modelCatalog', 'cloudCatalog.apiVersion') === 'v2';
}

export function requireCloudCatalog(): void {
  if (!supportsOrvoCloudV2Catalog()) throw new CodedError('model_catalog_not_ready');
}
