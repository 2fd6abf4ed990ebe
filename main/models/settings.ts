import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import { EMPTY_MODEL_CATALOG_STATE, type ModelCatalog } from '#shared/models/model-catalog.ts';
import { normalizeModelPreferences } from '#shared/models/model-preferences.ts';

export const MODEL_PREFERENCES: NamespaceOptions<'modelPreferences'> = {
  name: 'modelPreferences',
  defaults: normalizeModelPreferences({}),
};

/** The language models that were offered last. */
export const MODEL_CATALOG: NamespaceOptions<'modelCatalog'> = {
  name: 'modelCatalog',
  defaults: EMPTY_MODEL_CATALOG_STATE,
};

/** At each start, and with every new catalogue: models come and go, and a choice is never left empty. */
export function repairStoredModelPreferences(cloudCatalog: ModelCatalog | null = null): void {
  const stored = settingsStorage.getAll('modelPreferences');
  const repaired = normalizeModelPreferences(stored, cloudCatalog);
  if (JSON.stringify(repaired) !== JSON.stringify(stored))
    settingsStorage.setAll('modelPreferences', repaired);
}
