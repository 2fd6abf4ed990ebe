import * as v from 'valibot';
import { InvalidBackendResponseError, reportHttpResponseFailure } from '#main/telemetry/failure-reports.ts';
import {
  dedupeModels,
  isCustomModelId,
  type ModelCatalog,
  type ModelDefinition,
} from '#shared/models/model-catalog.ts';
import { MODEL_DISCOVERY_TIMEOUT_MS } from '../constants.ts';
import { isOpenAiApi, type OpenAiCompatibleProviderConfig } from '../custom-endpoint.ts';

const listSchema = v.object({ data: v.array(v.unknown()) });
const entrySchema = v.object({ id: v.pipe(v.string(), v.minLength(1)) });

/** OpenAI lists whatever it has; these words stand in the ids of models that write no text. */
const NO_TEXT =
  /embedding|moderation|whisper|tts|dall-e|image|audio|realtime|transcribe|sora|babbage|davinci/;

/** The models that the user's own endpoint offers now. */
export async function discoverCustomModels({
  baseURL,
  fetch,
}: OpenAiCompatibleProviderConfig): Promise<ModelDefinition[]> {
  const signal = AbortSignal.timeout(MODEL_DISCOVERY_TIMEOUT_MS);
  const reply = await fetch(`${baseURL.replace(/\/+$/, '')}/models`, { signal });
  if (!reply.ok) {
    reportHttpResponseFailure({ operation: 'model_catalog.refresh', service: 'external' }, reply);
    throw new Error(`HTTP ${reply.status}: ${reply.statusText}`);
  }
  const models = parseOpenAiModels(await reply.json());
  if (!models) throw new InvalidBackendResponseError('Invalid OpenAI-compatible models response');
  return isOpenAiApi(baseURL) ? models.filter(({ name }) => !NO_TEXT.test(name)) : models;
}

/** Null for what is no list of models. */
export function parseOpenAiModels(value: unknown): ModelDefinition[] | null {
  if (!v.is(listSchema, value)) return null;
  const ids = new Set(value.data.filter((entry) => v.is(entrySchema, entry)).map(({ id }) => id));
  return [...ids].map((id) => ({ id: `custom/${id}`, name: id, provider: 'custom', tier: 'free' }));
}

/** They stand in every group, in place of those from before. */
export function mergeCustomModels(
  cloud: ModelCatalog,
  customModels: readonly ModelDefinition[],
): ModelCatalog {
  const withCustom = (models: readonly ModelDefinition[]) =>
    dedupeModels([...models.filter(({ id }) => !isCustomModelId(id)), ...customModels]);
  return {
    ...cloud,
    models: withCustom(cloud.models),
    groups: cloud.groups.map((group) => ({ ...group, models: withCustom(group.models) })),
  };
}
