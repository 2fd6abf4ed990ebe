import { settingsStorage } from '#main/foundation/settings/store.ts';
import { WIKI_EFFORTS, type WikiEffort, type WikiIngestionRequest } from '#shared/wiki/records.ts';

/** The model that writes the wiki, as the user has chosen it. */

/** Null for one that Codex has got since: nothing could name it. */
export const toWikiEffort = (effort: string | null | undefined): WikiEffort | null =>
  WIKI_EFFORTS.find((known) => known === effort) ?? null;

export const selectedWikiEffort = (): WikiEffort | null =>
  toWikiEffort(settingsStorage.get('wiki', 'selectedEffort'));

export function saveWikiModelChoice({ modelId, effort, fastMode }: WikiIngestionRequest): void {
  try {
    settingsStorage.setAll('wiki', {
      selectedModelId: modelId,
      selectedEffort: effort,
      selectedFastMode: fastMode,
      unavailableModelId: null,
    });
  } catch (error) {
    // If the disk is full, the build that begins now tells so.
    console.error('[Wiki] The chosen model could not be stored:', error);
  }
}

/** Gives up a chosen model that Codex no longer offers. An empty list says nothing. */
export function reconcileWikiModelSelection(offered: readonly { readonly id: string }[]): {
  selectedModelId: string | null;
  unavailableModelId: string | null;
} {
  const chosen = settingsStorage.get('wiki', 'selectedModelId');
  if (chosen && offered.length > 0 && !offered.some(({ id }) => id === chosen)) {
    markWikiModelUnavailable(chosen);
    return { selectedModelId: null, unavailableModelId: chosen };
  }
  return { selectedModelId: chosen, unavailableModelId: settingsStorage.get('wiki', 'unavailableModelId') };
}

/** The user has to choose another one. */
export function markWikiModelUnavailable(modelId: string): void {
  if (settingsStorage.get('wiki', 'selectedModelId') !== modelId) return;
  settingsStorage.setAll('wiki', {
    selectedModelId: null,
    selectedEffort: null,
    unavailableModelId: modelId,
  });
  console.warn(`[Wiki] Codex does not offer ${modelId}; asking the user to choose again`);
}
