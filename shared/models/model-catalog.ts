import type { ModelPreferences } from '../settings.ts';

/**
 * What the id of a language model means, and which models there are to choose from: the one that runs on this device,
 * those of the user's own connections, and those of the cloud. An id is a provider and the provider's own name for the
 * model, "openai/gpt-5-nano".
 */

export interface ModelDefinition {
  id: string;
  /** As the user reads it. */
  name: string;
  provider: string;
  tier: 'free' | 'vesk' | 'local' | 'codex' | 'claude';
  description?: string;
  /** The names of the models behind a route that picks one by itself. */
  featuredModels?: string[];
}

export type ModelCatalogGroupId = 'general' | 'chat' | 'extra_ai' | 'meeting_notes';

export interface ModelCatalogGroup {
  id: ModelCatalogGroupId;
  name: string;
  models: ModelDefinition[];
}

export interface ModelCatalog {
  models: ModelDefinition[];
  groups: ModelCatalogGroup[];
  /** On the catalogue of the cloud. */
  apiVersion?: 'v2';
}

/** The setting that the core keeps and windows follow. */
export interface ModelCatalogState {
  /** The last one that the cloud gave, with the models of the user's own endpoint. */
  cloudCatalog: ModelCatalog | null;
  codexModels: ModelDefinition[];
  claudeModels: ModelDefinition[];
  /** Those of the user's own endpoint, which are there without the cloud as well. */
  customModels: ModelDefinition[];
  /** Why the last refresh failed, wholly or in part. */
  lastError: string | null;
  /** Why the user's own endpoint lists no models; null as well where none is set. */
  endpointError: string | null;
  /** When the cloud's catalogue was loaded. */
  lastFetchedAt: number | null;
  status: 'idle' | 'loading' | 'ready' | 'error';
}

export const EMPTY_MODEL_CATALOG_STATE: ModelCatalogState = {
  cloudCatalog: null,
  codexModels: [],
  claudeModels: [],
  customModels: [],
  lastError: null,
  endpointError: null,
  lastFetchedAt: null,
  status: 'idle',
};

export type ModelPreferenceType = keyof ModelPreferences;

export const MODEL_CATALOG_GROUP_NAMES: Readonly<Record<ModelCatalogGroupId, string>> = {
  general: 'General',
  chat: 'Chat',
  extra_ai: 'Extra AI',
  meeting_notes: 'Meeting Notes',
};
const GROUP_IDS = Object.keys(MODEL_CATALOG_GROUP_NAMES) as ModelCatalogGroupId[];

export const KNOWN_PROVIDERS: ReadonlySet<string> = new Set([
  'openai',
  'anthropic',
  'google',
  'groq',
  'xai',
  'vertex',
  'zai',
  'local',
  'codex',
  'claude',
  'custom',
  'orvo',
]);

/** The gateway picks a model for these by itself. */
export const AUTO_MODEL_ID = 'orvo/auto';
export const VESK_MODEL_ID = 'orvo/vesk';

/** As the choice for small tasks: none are done. */
export const EXTRA_AI_OFF_MODEL_ID = 'off';

export const LEGACY_MODEL_ID_ALIASES: Readonly<Record<string, string>> = {
  'openai/gpt-oss-20b': 'groq/gpt-oss-20b',
  'gpt-5-nano': 'openai/gpt-5-nano',
  'gpt-5.2-chat-latest': 'openai/gpt-5.2-chat-latest',
  'gemini-3.1-pro-preview': 'vertex/gemini-3.1-pro-preview',
  'gemini-3-flash-preview': 'google/gemini-3-flash-preview',
  'xai/grok-4-fast-non-reasoning': 'xai/grok-4.1-fast-non-reasoning',
};

export const LOCAL_MODEL: ModelDefinition = {
  id: 'gemma-3n-E2B-it-Q8_0-gguf',
  name: 'Gemma Local',
  provider: 'local',
  tier: 'local',
  description: 'Works without an internet connection.',
};
export const LOCAL_MODEL_DEFINITIONS: readonly ModelDefinition[] = [LOCAL_MODEL];

/** It takes no tools, which the notetaker can't do without. */
export const LOCAL_MODEL_GROUP_IDS: readonly ModelCatalogGroupId[] = ['general', 'chat', 'extra_ai'];
export const CODEX_MODEL_GROUP_IDS: readonly ModelCatalogGroupId[] = [
  'general',
  'extra_ai',
  'chat',
  'meeting_notes',
];
export const CLAUDE_MODEL_GROUP_IDS: readonly ModelCatalogGroupId[] = ['general', 'chat'];

export const CLAUDE_MODEL_FAMILIES = ['fable', 'opus', 'sonnet', 'haiku'] as const;
export type ClaudeModelFamily = (typeof CLAUDE_MODEL_FAMILIES)[number];

/** Ids have changed over the years; every comparison is about the present one. */
export function normalizeModelId(id: string): string {
  return Object.hasOwn(LEGACY_MODEL_ID_ALIASES, id) ? (LEGACY_MODEL_ID_ALIASES[id] as string) : id;
}

export function getModelProviderFromId(id: string): string | undefined {
  const normalized = normalizeModelId(id);
  if (normalized === LOCAL_MODEL.id) return 'local';
  const [provider = '', ...rest] = normalized.split('/');
  return rest.length > 0 && KNOWN_PROVIDERS.has(provider) ? provider : undefined;
}

export const isLocalModelId = (id: string) => getModelProviderFromId(id) === 'local';
export const isCustomModelId = (id: string) => getModelProviderFromId(id) === 'custom';
export const isCodexModelId = (id: string) => getModelProviderFromId(id) === 'codex';
export const isClaudeModelId = (id: string) => getModelProviderFromId(id) === 'claude';

const withoutPrefix = (id: string, prefix: string) => {
  const normalized = normalizeModelId(id);
  return normalized.startsWith(prefix) ? normalized.slice(prefix.length) : normalized;
};

export const getCustomBaseModelId = (id: string) => withoutPrefix(id, 'custom/');
export const getCodexBaseModelId = (id: string) => withoutPrefix(id, 'codex/');
export const getClaudeBaseModelId = (id: string) => withoutPrefix(id, 'claude/');

export function getClaudeModelFamily(id: string): ClaudeModelFamily | undefined {
  const base = getClaudeBaseModelId(id);
  return base === 'default' ? 'opus' : CLAUDE_MODEL_FAMILIES.find((family) => base.includes(family));
}

/** Macs with an Intel processor are too slow for a language model of their own. */
export const supportsLocalLlm = (platform: string, arch: string) =>
  !(platform === 'darwin' && arch === 'x64');

export const isExtraAiOff = (id: string) => id === EXTRA_AI_OFF_MODEL_ID;
export const supportsChatImages = (id: string) => !isCustomModelId(id) && !isLocalModelId(id);
export const supportsMcpTools = (id: string) => !isCodexModelId(id) && !isClaudeModelId(id);

export const hasOrvoCloudV2Catalog = (catalog: ModelCatalog | null | undefined) =>
  catalog?.apiVersion === 'v2';

export function getPreferenceGroupId(type: ModelPreferenceType): ModelCatalogGroupId {
  if (type === 'extra') return 'extra_ai';
  if (type === 'meetingNotes') return 'meeting_notes';
  return type === 'chat' ? 'chat' : 'general';
}

export function getGroupModels(catalog: ModelCatalog, groupId: ModelCatalogGroupId): ModelDefinition[] {
  return catalog.groups.find(({ id }) => id === groupId)?.models ?? [];
}

const findModel = (models: readonly ModelDefinition[], modelId: string) => {
  const wanted = normalizeModelId(modelId);
  return models.find(({ id }) => normalizeModelId(id) === wanted);
};

export const findModelDefinitionInCatalog = (catalog: ModelCatalog, id: string) =>
  findModel(catalog.models, id);

export const findModelDefinitionInPreferenceGroup = (
  catalog: ModelCatalog,
  type: ModelPreferenceType,
  id: string,
) => findModel(getGroupModels(catalog, getPreferenceGroupId(type)), id);

export function withLocalModelsGated(catalog: ModelCatalog, platform: string, arch: string): ModelCatalog {
  if (supportsLocalLlm(platform, arch)) return catalog;
  const withoutLocal = (models: ModelDefinition[]) => models.filter(({ id }) => !isLocalModelId(id));
  return {
    ...catalog,
    models: withoutLocal(catalog.models),
    groups: catalog.groups.map((group) => ({ ...group, models: withoutLocal(group.models) })),
  };
}

/** Of two records of a model the later one counts, in the place of the earlier one. */
export function dedupeModels(models: readonly ModelDefinition[]): ModelDefinition[] {
  return [...new Map(models.map((model) => [normalizeModelId(model.id), model])).values()];
}

const withPresentIds = (models: readonly ModelDefinition[]) =>
  models.map((model) => ({ ...model, id: normalizeModelId(model.id) }));

/**
 * Everything that the user can choose from now. In each group the cloud's models stand in the cloud's order, those of
 * the user's own endpoint behind them, then the one on this device, Codex and Claude.
 */
export function buildEffectiveModelCatalog(
  cloud: ModelCatalog | null | undefined,
  codexModels: readonly ModelDefinition[] = [],
  claudeModels: readonly ModelDefinition[] = [],
  customModels: readonly ModelDefinition[] = [],
): ModelCatalog {
  const cloudGroups = (cloud?.groups ?? []).map((group) => ({
    ...group,
    models: withPresentIds(group.models),
  }));
  const models = dedupeModels([
    ...LOCAL_MODEL_DEFINITIONS,
    ...codexModels,
    ...claudeModels,
    ...withPresentIds(cloud?.models ?? []),
    ...cloudGroups.flatMap((group) => group.models),
    ...customModels,
  ]);
  const localModels = LOCAL_MODEL_DEFINITIONS.map(({ id }) => findModel(models, id) as ModelDefinition);
  const connected = [
    { groupIds: GROUP_IDS, models: customModels },
    { groupIds: LOCAL_MODEL_GROUP_IDS, models: localModels },
    { groupIds: CODEX_MODEL_GROUP_IDS, models: codexModels },
    { groupIds: CLAUDE_MODEL_GROUP_IDS, models: claudeModels },
  ];
  const groupIds = new Set([...GROUP_IDS, ...cloudGroups.map(({ id }) => id)]);
  return {
    models,
    groups: [...groupIds].map((id) => {
      const ofCloud = cloudGroups.filter((group) => group.id === id);
      const ofUser = connected.filter((one) => one.groupIds.includes(id));
      return {
        id,
        name: ofCloud.findLast(({ name }) => name !== '')?.name ?? MODEL_CATALOG_GROUP_NAMES[id] ?? '',
        models: dedupeModels([...ofCloud, ...ofUser].flatMap((one) => one.models)),
      };
    }),
  };
}

export function resolveMeetingNotesModel(
  models: readonly ModelDefinition[],
  preferredId: string,
): ModelDefinition | undefined {
  return (
    findModel(models, preferredId) ??
    models.find(({ tier }) => tier === 'vesk') ??
    models.find(({ tier }) => tier === 'free') ??
    models[0]
  );
}
