import { useCallback, useEffect, useMemo } from 'react';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorageAll } from '#renderer/foundation/settings/use-settings-storage.ts';
import { webBootstrap } from '#renderer/foundation/web-build.ts';
import {
  buildEffectiveModelCatalog,
  EMPTY_MODEL_CATALOG_STATE,
  findModelDefinitionInCatalog,
  getGroupModels,
  isCustomModelId,
  isLocalModelId,
  type ModelCatalogGroupId,
  type ModelPreferenceType,
  withLocalModelsGated,
} from '#shared/models/model-catalog.ts';
import { getDefaultModelId } from '#shared/models/model-preferences.ts';
import { isConnectedModelId } from './model-choice.ts';

/** Whether there is anybody to answer for it. Whether its model was downloaded, or its network is there, is another matter. */
export const canAnswer = (id: string) =>
  // On the web the page itself comes from the cloud.
  webBootstrap() !== null ||
  bootstrap.services.has('cloud') ||
  isConnectedModelId(id) ||
  isLocalModelId(id) ||
  isCustomModelId(id);

/** The language models that the user can choose from, as the core keeps them. */
export function useModelCatalog() {
  const [catalogState, , isLoading] = useSettingsStorageAll('modelCatalog', EMPTY_MODEL_CATALOG_STATE);
  const { cloudCatalog, codexModels, claudeModels, customModels } = catalogState;

  useEffect(() => {
    // The answer comes as a changed setting.
    if (!isLoading && !cloudCatalog) void refreshCatalog();
  }, [isLoading, cloudCatalog]);

  const models = useMemo(() => {
    const catalog = buildEffectiveModelCatalog(cloudCatalog, codexModels, claudeModels, customModels);
    const effectiveCatalog = withLocalModelsGated(catalog, bootstrap.platform, bootstrap.arch);
    return {
      effectiveCatalog,
      getModelById: (id: string) => (id ? findModelDefinitionInCatalog(effectiveCatalog, id) : undefined),
      getModelsForGroup: (groupId: ModelCatalogGroupId) => getGroupModels(effectiveCatalog, groupId),
    };
  }, [cloudCatalog, codexModels, claudeModels, customModels]);

  const getDefaultPreferenceModelId = useCallback(
    (type: ModelPreferenceType) => getDefaultModelId(type, cloudCatalog),
    [cloudCatalog],
  );

  return { catalogState, ...models, getDefaultPreferenceModelId, refreshCatalog };
}

const refreshCatalog = async (): Promise<void> => void (await api.modelCatalog.refresh());
