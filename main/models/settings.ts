import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import type { ModelPreferences } from '#shared/settings.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    modelCatalog: ModelCatalogState;
    codexThreads: Record<string, unknown>;
  }
}

const automatic = { modelId: 'orvo/auto' };

export const DEFAULT_MODEL_PREFERENCES: ModelPreferences = {
  summary: automatic,
  slideSummary: automatic,
  extra: automatic,
  chat: automatic,
  meetingNotes: automatic,
};

export const MODEL_PREFERENCES: NamespaceOptions<'modelPreferences'> = {
  name: 'modelPreferences',
  defaults: DEFAULT_MODEL_PREFERENCES,
};

/** A stored choice that names no model gives way to the automatic one; nothing else is known without a catalogue. */
export function repairModelPreferences(stored: Partial<ModelPreferences>): ModelPreferences {
  const repaired = { ...DEFAULT_MODEL_PREFERENCES };
  for (const kind of Object.keys(repaired) as (keyof ModelPreferences)[]) {
    const modelId: unknown = stored[kind]?.modelId;
    if (typeof modelId === 'string' && modelId !== '') repaired[kind] = { modelId };
  }
  return repaired;
}

/** At each start. */
export function normalizeStoredModelPreferences(): void {
  const stored: Partial<ModelPreferences> = settingsStorage.getAll('modelPreferences');
  const repaired = repairModelPreferences(stored);
  const kinds = Object.keys(repaired) as (keyof ModelPreferences)[];
  if (kinds.some((kind) => repaired[kind].modelId !== stored[kind]?.modelId)) {
    settingsStorage.setAll('modelPreferences', repaired);
  }
}

/** The language models that were offered last. */
export interface ModelCatalogState {
  cloudCatalog: object | null;
  codexModels: object[];
  claudeModels: object[];
  lastError: string | null;
  lastFetchedAt: string | null;
  status: string;
}

export const EMPTY_MODEL_CATALOG_STATE: ModelCatalogState = {
  cloudCatalog: null,
  codexModels: [],
  claudeModels: [],
  lastError: null,
  lastFetchedAt: null,
  status: 'idle',
};

export const MODEL_CATALOG: NamespaceOptions<'modelCatalog'> = {
  name: 'modelCatalog',
  defaults: EMPTY_MODEL_CATALOG_STATE,
};

export const CODEX_THREADS: NamespaceOptions<'codexThreads'> = {
  name: 'codexThreads',
  isCoreOnly: true,
  defaults: {},
};
