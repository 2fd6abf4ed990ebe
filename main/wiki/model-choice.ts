import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { WikiIngestionRequest } from '#shared/wiki/records.ts';

/** The model that writes the wiki, as the user has chosen it. */

export function saveWikiModelChoice({ modelId, effort, fastMode }: WikiIngestionRequest): void {
  settingsStorage.setAll('wiki', {
    selectedModelId: modelId,
    selectedEffort: effort,
    selectedFastMode: fastMode,
    unavailableModelId: null,
  });
}

/** Codex has refused it: the user has to choose another one. */
export function markWikiModelUnavailable(modelId: string): void {
  if (settingsStorage.get('wiki', 'selectedModelId') !== modelId) return;
  settingsStorage.setAll('wiki', {
    selectedModelId: null,
    selectedEffort: null,
    unavailableModelId: modelId,
  });
  console.warn(`[Wiki] Codex refused model ${modelId}; asking the user to choose again`);
}
