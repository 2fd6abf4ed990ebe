import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    slideTextAttempts: Record<string, unknown>;
  }
}

/** Pages of slides whose text could not be read, so that they aren't tried each time. */
export const SLIDE_TEXT_ATTEMPTS: NamespaceOptions<'slideTextAttempts'> = {
  name: 'slideTextAttempts',
  isCoreOnly: true,
  defaults: {},
};
