import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    transcriptionContext: Record<string, unknown>;
  }
}

export const TRANSCRIPTION_CONTEXT_SETTINGS: NamespaceOptions<'transcriptionContext'> = {
  name: 'transcriptionContext',
  defaults: {},
};
