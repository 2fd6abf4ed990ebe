import {
  AUTO_MODEL_ID,
  CLAUDE_MODEL_GROUP_IDS,
  CODEX_MODEL_GROUP_IDS,
  getModelProviderFromId,
  isClaudeModelId,
  isCodexModelId,
  type ModelCatalogGroupId,
  type ModelDefinition,
  normalizeModelId,
  VESK_MODEL_ID,
} from '#shared/models/model-catalog.ts';

export const isConnectedModelId = (id: string) => isCodexModelId(id) || isClaudeModelId(id);

const has = (models: readonly ModelDefinition[], id: string) => models.some((model) => model.id === id);

/** The better of the two models that choose for themselves takes the place of the other. */
export function withoutReplacedModels(models: readonly ModelDefinition[]): ModelDefinition[] {
  return models.filter(({ id }) => id !== AUTO_MODEL_ID || !has(models, VESK_MODEL_ID));
}

/** Which of the user's own connections are on, whether or not anybody answers there now. */
export type OwnConnections = Readonly<Record<'custom' | 'codex' | 'claude', boolean>>;

/**
 * The chosen model where its connection doesn't list it now: a server that isn't started yet, or an agent without a
 * network. Another one in its place would be given the user's notes unasked.
 */
export function findAwayModel(
  requested: string | undefined,
  {
    models,
    groupId,
    connections,
  }: { models: readonly ModelDefinition[]; groupId: ModelCatalogGroupId; connections: OwnConnections },
): ModelDefinition | undefined {
  const id = normalizeModelId(requested ?? '');
  const provider = getModelProviderFromId(id);
  if (provider !== 'custom' && provider !== 'codex' && provider !== 'claude') return undefined;
  const isOffered =
    provider === 'custom' ||
    (provider === 'codex' ? CODEX_MODEL_GROUP_IDS : CLAUDE_MODEL_GROUP_IDS).includes(groupId);
  // Who lists others has given this one up. A server of the user's own may list only what is loaded there.
  const isGone = provider !== 'custom' && models.some((model) => model.provider === provider);
  if (!isOffered || !connections[provider] || has(models, id) || isGone) return undefined;
  return {
    id,
    name: id.slice(provider.length + 1),
    provider,
    tier: provider === 'custom' ? 'free' : provider,
  };
}

export function getDefaultSelectorModelId(
  models: readonly ModelDefinition[],
  defaultModelId?: string,
): string {
  const isListed = defaultModelId !== undefined && has(models, defaultModelId);
  return isListed ? defaultModelId : (models[0]?.id ?? '');
}

/** What a choice means among the models that there are now. */
export function resolveModelChoice(
  requested: string | undefined,
  {
    models,
    defaultModelId,
    isComplete,
  }: {
    models: readonly ModelDefinition[];
    defaultModelId?: string | undefined;
    /** Otherwise a model that isn't listed may still come. */
    isComplete: boolean;
  },
): string {
  const id = normalizeModelId(requested ?? '');
  if (models.length === 0) return id;
  if (id === AUTO_MODEL_ID && has(models, VESK_MODEL_ID)) return VESK_MODEL_ID;
  if (has(models, id) || (id && !isComplete)) return id;
  return getDefaultSelectorModelId(models, defaultModelId);
}

/**
 * Among the models that may answer about a part of the notes. The choice is one of them already: what a selector has to
 * replace it stores, for all chats.
 */
export function chooseInScope(
  preference: { modelId: string; defaultModelId: string },
  offered: readonly ModelDefinition[],
  connections: OwnConnections,
): { models: ModelDefinition[]; modelId: string; defaultModelId: string } {
  const away = findAwayModel(preference.modelId, { models: offered, groupId: 'chat', connections });
  const allowed = [...offered, ...(away ? [away] : [])].filter(({ id }) => !isConnectedModelId(id));
  const models = withoutReplacedModels(allowed);
  if (models.length === 0) return { models, modelId: AUTO_MODEL_ID, defaultModelId: AUTO_MODEL_ID };
  const defaultModelId = resolveModelChoice(preference.defaultModelId, { models, isComplete: true });
  const modelId = resolveModelChoice(preference.modelId, { models, defaultModelId, isComplete: true });
  return { models, modelId, defaultModelId };
}

/** Orvo's own models, which the one on this device belongs to, then those of the user's other subscriptions. */
export function groupModels(models: readonly ModelDefinition[]) {
  return {
    orvo: models.filter(({ id }) => !isConnectedModelId(id)),
    codex: models.filter(({ id }) => isCodexModelId(id)),
    claude: models.filter(({ id }) => isClaudeModelId(id)),
  };
}
