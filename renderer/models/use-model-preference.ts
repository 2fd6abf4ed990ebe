import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import type { ModelPreferenceType } from '#shared/models/model-catalog.ts';
import { useModelCatalog } from './use-model-catalog.ts';

/** The model that the user wants for one kind of work, and the one that does it until they choose. */
export function useModelPreference(type: ModelPreferenceType) {
  const { getDefaultPreferenceModelId } = useModelCatalog();
  const defaultModelId = getDefaultPreferenceModelId(type);
  const [{ modelId }, setPreference, , isLoading] = useSettingsStorage('modelPreferences', type, {
    modelId: defaultModelId,
  });
  return {
    modelId,
    /** For a selector, which stores what it has to replace: until the choice is read, it would replace the default. */
    selectedModelId: isLoading ? undefined : modelId,
    defaultModelId,
    setModelId: (chosen: string) => setPreference({ modelId: chosen }),
  };
}
