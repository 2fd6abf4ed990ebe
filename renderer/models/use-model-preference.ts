import type { ModelPreferenceType } from '#shared/models/model-catalog.ts';
import { useModelCatalog } from '../shell/use-model-catalog.ts';
import { useSettingsStorage } from '../shell/use-settings-storage.ts';

/** The model that the user wants for one kind of work, and the one that does it until they choose. */
export function useModelPreference(type: ModelPreferenceType) {
  const { getDefaultPreferenceModelId } = useModelCatalog();
  const defaultModelId = getDefaultPreferenceModelId(type);
  const [{ modelId }, setPreference] = useSettingsStorage('modelPreferences', type, {
    modelId: defaultModelId,
  });
  return { modelId, defaultModelId, setModelId: (chosen: string) => setPreference({ modelId: chosen }) };
}
