/*
 * Adds the `analytics` namespace to the shared settings types and defines its options, with no
 * client id at first.
 */
import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    analytics: { clientId: string | null };
  }
}

export const ANALYTICS_SETTINGS: NamespaceOptions<'analytics'> = {
  name: 'analytics',
  isCoreOnly: true,
  defaults: { clientId: null },
};
