import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    /** By the ids of the services. What is in it only the key store knows. */
    apiKeys: { services: Record<string, unknown> };
  }
}

/** The keys are sealed one by one. */
export const API_KEYS: NamespaceOptions<'apiKeys'> = {
  name: 'apiKeys',
  isCoreOnly: true,
  defaults: { services: {} },
};
