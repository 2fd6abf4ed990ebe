import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    slideTextAttempts: Record<string, string>;
  }
}

export const AI_SETTINGS: NamespaceOptions<'aiSettings'> = {
  name: 'aiSettings',
  defaults: { settings: { maxMode: false, detailedSummary: false } },
};

export const CUSTOM_PROMPTS: NamespaceOptions<'customPrompts'> = {
  name: 'customPrompts',
  defaults: { prompts: {} },
};

/** By slides component: the text whose pictures have been read, as a hash, so that they are read once. */
export const SLIDE_TEXT_ATTEMPTS: NamespaceOptions<'slideTextAttempts'> = {
  name: 'slideTextAttempts',
  isCoreOnly: true,
  defaults: {},
};
