/*
 * Declares the wiki's settings, which begin with no model chosen, no job stored and no notes taken
 * in.
 */
import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

export const WIKI_SETTINGS: NamespaceOptions<'wiki'> = {
  name: 'wiki',
  defaults: {
    selectedModelId: null,
    unavailableModelId: null,
    chatModelId: null,
    selectedEffort: null,
    selectedFastMode: false,
    ingestionJob: null,
    ingestedNoteHashes: {},
  },
};
