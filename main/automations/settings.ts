import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    routines: { routines: object[]; idempotencyKeys: object[]; runs: object[] };
    automations: { automations: object[]; runs: object[]; firedKeys: string[] };
  }
}

export const ROUTINES_SETTINGS: NamespaceOptions<'routines'> = {
  name: 'routines',
  defaults: { routines: [], idempotencyKeys: [], runs: [] },
};

export const AUTOMATIONS_SETTINGS: NamespaceOptions<'automations'> = {
  name: 'automations',
  defaults: { automations: [], runs: [], firedKeys: [] },
};
