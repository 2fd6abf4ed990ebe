/*
 * Adds two namespaces to the shared settings types and holds the store options for each, whose
 * names and defaults must fit the types declared here.
 */
import type { NamespaceOptions } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    transcriptionContext: Record<string, unknown>;
    ytDlp: {
      /** Epoch milliseconds. */
      lastUpdateCheck: number;
    };
  }
}

export const TRANSCRIPTION_CONTEXT_SETTINGS: NamespaceOptions<'transcriptionContext'> = {
  name: 'transcriptionContext',
  defaults: {},
};

export const YT_DLP_SETTINGS: NamespaceOptions<'ytDlp'> = {
  name: 'ytDlp',
  isCoreOnly: true,
  defaults: { lastUpdateCheck: 0 },
};
