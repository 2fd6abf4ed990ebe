/*
 * Turns stored model choices into ones that can be used now. A choice passes through id
 * normalization, then the exceptions for switched-off small tasks and the user's own connections,
 * and only then is it compared with the group that belongs to its kind of work. What that group
 * doesn't offer gives way to a successor or the default. Nothing is written back: callers get new
 * objects.
 */
import type { ModelPreferences } from '../settings.ts';
import {
  AUTO_MODEL_ID,
  buildEffectiveModelCatalog,
  findModelDefinitionInPreferenceGroup,
  getClaudeModelFamily,
  getGroupModels,
  getPreferenceGroupId,
  hasOrvoCloudV2Catalog,
  isClaudeModelId,
  isCodexModelId,
  isCustomModelId,
  isExtraAiOff,
  type ModelCatalog,
  type ModelPreferenceType,
  normalizeModelId,
  VESK_MODEL_ID,
} from './model-catalog.ts';

/** The model that the user has chosen for each kind of work; the choices are mended when models come and go. */

export interface ModelPreference {
  modelId: string;
}

export const DEFAULT_MODEL_IDS: Readonly<Record<ModelPreferenceType, string>> = {
  summary: AUTO_MODEL_ID,
  slideSummary: AUTO_MODEL_ID,
  extra: AUTO_MODEL_ID,
  chat: AUTO_MODEL_ID,
  meetingNotes: AUTO_MODEL_ID,
};

/** Models that the cloud no longer lists, and the route that has taken their place. */
const RETIRED_MODEL_IDS: Readonly<Record<string, string>> = {
  'openai/gpt-5.4-mini': VESK_MODEL_ID,
  'openai/gpt-5.4': VESK_MODEL_ID,
  'vertex/gemini-3.1-pro-preview': VESK_MODEL_ID,
  'google/gemini-3.1-flash-lite': VESK_MODEL_ID,
  'xai/grok-4.1-fast-non-reasoning': VESK_MODEL_ID,
  'xai/grok-4.1-fast-reasoning': VESK_MODEL_ID,
  'openai/gpt-5-nano': AUTO_MODEL_ID,
};

export function getDefaultModelId(
  type: ModelPreferenceType,
  cloudCatalog: ModelCatalog | null | undefined,
): string {
  const usual = normalizeModelId(DEFAULT_MODEL_IDS[type]);
  if (!cloudCatalog) return usual;
  // Building adds the local model too, so a chat group that is empty in the cloud still yields the
  // local id below; an empty meeting_notes group has no such entry and keeps the usual id.
  const catalog = buildEffectiveModelCatalog(cloudCatalog);
  if (findModelDefinitionInPreferenceGroup(catalog, type, usual)) return usual;
  return getGroupModels(catalog, getPreferenceGroupId(type))[0]?.id ?? usual;
}

export const getDefaultModelPreference = (
  type: ModelPreferenceType,
  cloudCatalog?: ModelCatalog | null,
): ModelPreference => ({ modelId: getDefaultModelId(type, cloudCatalog) });

/** Without a catalogue nothing is held against a model: it may well exist. */
export function normalizeModelPreference(
  type: ModelPreferenceType,
  preference: { modelId?: unknown } | null | undefined,
  cloudCatalog?: ModelCatalog | null,
): ModelPreference {
  // Settings may hold anything: a missing preference or a modelId such as 7 counts as an empty
  // choice and ends at the default.
  const stored = typeof preference?.modelId === 'string' ? preference.modelId : '';
  const modelId = normalizeModelId(stored);
  // Only small tasks can be off. For chat, 'off' goes on as an ordinary id and, with a catalogue
  // that doesn't list it, becomes the default.
  if (type === 'extra' && isExtraAiOff(modelId)) return { modelId };
  // These belong to the user's own connections, which may be away for a while.
  if (isCustomModelId(modelId) || isCodexModelId(modelId)) return { modelId };
  if (isClaudeModelId(modelId)) {
    // A choice is kept by family, so 'claude/default' becomes 'claude/opus' and
    // 'claude/claude-sonnet-5' becomes 'claude/sonnet'; an unknown family stays as chosen.
    const family = getClaudeModelFamily(modelId);
    return { modelId: family ? `claude/${family}` : modelId };
  }
  if (modelId === '') return getDefaultModelPreference(type, cloudCatalog);
  if (!cloudCatalog) return { modelId };

  // No Codex, Claude or custom lists are passed in, so the returns above must come first, or
  // choices among those could be replaced as not offered.
  const catalog = buildEffectiveModelCatalog(cloudCatalog);
  const isOffered = (id: string) => findModelDefinitionInPreferenceGroup(catalog, type, id) !== undefined;
  // Checked before the retired ids, so openai/gpt-5-nano stays for summaries as long as the
  // general group lists it.
  if (isOffered(modelId)) return { modelId };
  const successor = Object.hasOwn(RETIRED_MODEL_IDS, modelId) ? RETIRED_MODEL_IDS[modelId] : undefined;
  if (successor && hasOrvoCloudV2Catalog(cloudCatalog) && isOffered(successor)) return { modelId: successor };
  return getDefaultModelPreference(type, cloudCatalog);
}

export function normalizeModelPreferences(
  preferences: Partial<ModelPreferences>,
  cloudCatalog?: ModelCatalog | null,
): ModelPreferences {
  // A kind that is missing from the partial input gets its default, which makes the result
  // complete.
  const repaired = (type: ModelPreferenceType) =>
    normalizeModelPreference(type, preferences[type], cloudCatalog);
  return {
    summary: repaired('summary'),
    slideSummary: repaired('slideSummary'),
    extra: repaired('extra'),
    chat: repaired('chat'),
    meetingNotes: repaired('meetingNotes'),
  };
}
