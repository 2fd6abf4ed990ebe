import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

export const AI_SETTINGS: NamespaceOptions<'aiSettings'> = {
  name: 'aiSettings',
  defaults: { settings: { maxMode: false, detailedSummary: false } },
};

export const CUSTOM_PROMPTS: NamespaceOptions<'customPrompts'> = {
  name: 'customPrompts',
  defaults: { prompts: {} },
};
