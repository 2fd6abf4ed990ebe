/** What the settings hold about models before the first choice and the first catalogue. */

const automatic = { modelId: 'orvo/auto' };

export const DEFAULT_MODEL_PREFERENCES = {
  summary: automatic,
  slideSummary: automatic,
  extra: automatic,
  chat: automatic,
  meetingNotes: automatic,
};

export type ModelPreferences = Record<keyof typeof DEFAULT_MODEL_PREFERENCES, { modelId: string }>;

/** A stored choice that names no model gives way to the automatic one; nothing else is known without a catalogue. */
export function repairModelPreferences(stored: Record<string, unknown>): ModelPreferences {
  const repaired = { ...DEFAULT_MODEL_PREFERENCES };
  for (const kind of Object.keys(repaired) as (keyof ModelPreferences)[]) {
    const { modelId } = (stored[kind] ?? {}) as { modelId?: unknown };
    if (typeof modelId === 'string' && modelId !== '') repaired[kind] = { modelId };
  }
  return repaired;
}

export const EMPTY_MODEL_CATALOG_STATE = {
  cloudCatalog: null,
  codexModels: [],
  claudeModels: [],
  lastError: null,
  lastFetchedAt: null,
  status: 'idle',
};
