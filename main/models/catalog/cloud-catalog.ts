/*
 * Fetches the cloud's catalogue of models and checks it against a schema before anything is handed
 * on. The schema covers single models, lists of them, and how the groups agree with the main list.
 * A refused request and an invalid reply both end in a throw, which `outcomeOf` in the catalogue
 * service turns into a message.
 */
import * as v from 'valibot';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { InvalidBackendResponseError, reportHttpResponseFailure } from '#main/telemetry/failure-reports.ts';
import {
  AUTO_MODEL_ID,
  MODEL_CATALOG_GROUP_NAMES,
  type ModelCatalog,
  type ModelDefinition,
  VESK_MODEL_ID,
} from '#shared/models/model-catalog.ts';

/** The catalogue that the cloud serves. A reply that breaks one of its rules is refused as a whole. */

const ROUTE_TIERS: Readonly<Record<string, string>> = { [AUTO_MODEL_ID]: 'free', [VESK_MODEL_ID]: 'vesk' };

/**
 * For an id that is no route the lookup gives undefined, which equals no tier, so `orvo` can offer
 * nothing but the two routes.
 */
const isRoute = ({ id, provider, tier }: ModelFields) => provider === 'orvo' && ROUTE_TIERS[id] === tier;
const isOfVendor = ({ id, provider, tier }: ModelFields) =>
  provider !== 'orvo' && tier === 'vesk' && !id.startsWith('orvo/');

type ModelFields = Pick<ModelDefinition, 'id' | 'name' | 'provider'> & { tier: string };

/**
 * Used for the main list and for each group. Ids must be unique within one list: a, b, b makes a
 * set of 2 against a length of 3, and fails.
 */
const modelsSchema = v.pipe(
  v.array(
    v.pipe(
      v.looseObject({
        id: v.string(),
        name: v.pipe(v.string(), v.regex(/\S/)),
        provider: v.string(),
        tier: v.string(),
        featuredModels: v.optional(v.array(v.string())),
      }),
      v.check((model) => isRoute(model) || isOfVendor(model)),
    ),
  ),
  v.check((models) => new Set(models.map(({ id }) => id)).size === models.length),
);

const replySchema = v.object({
  object: v.literal('model_catalog'),
  data: v.pipe(
    v.looseObject({
      models: v.pipe(
        modelsSchema,
        v.check((models) => offersBothRoutes(models)),
      ),
      groups: v.array(v.looseObject({ id: v.string(), name: v.string(), models: modelsSchema })),
    }),
    v.check(({ models, groups }) => {
      // Each model of a group must stand in the main list under the same name; an id that is
      // missing there gives undefined and fails as well.
      const names = new Map(models.map(({ id, name }) => [id, name]));
      const ids = groups.map(({ id }) => id);
      // Comparing the sorted ids demands exactly the known groups: one that is missing, unknown or
      // listed twice changes the string.
      return (
        String(ids.toSorted()) === String(Object.keys(MODEL_CATALOG_GROUP_NAMES).toSorted()) &&
        groups.every((group) => group.models.every(({ id, name }) => names.get(id) === name)) &&
        groups.every((group) =>
          group.id === 'extra_ai'
            ? group.models.length === 1 && group.models[0]?.id === AUTO_MODEL_ID
            : offersBothRoutes(group.models),
        )
      );
    }),
  ),
});

/**
 * Both routes must be there; further models may stand beside them. The `extra_ai` group is the
 * exception, with the automatic route alone.
 */
function offersBothRoutes(models: readonly ModelFields[]): boolean {
  return [AUTO_MODEL_ID, VESK_MODEL_ID].every((route) => models.some(({ id }) => id === route));
}

export async function fetchOrvoCloudCatalog(): Promise<ModelCatalog> {
  const base = serviceSetting('llmApiUrl');
  if (base === '') throw new Error('No address is set for the cloud models');
  const reply = await networkFetch(
    `${base}/v2/model-catalog?include=vesk_models`,
    {},
    { includesBody: true },
  );
  if (!reply.ok) {
    reportHttpResponseFailure({ operation: 'model_catalog.refresh', service: 'orvo-llm' }, reply);
    // `outcomeOf` knows by the `HTTP ` at the start that this failure has been reported already,
    // and does not report it again.
    throw new Error(`HTTP ${reply.status}: ${reply.statusText}`);
  }
  const parsed = v.safeParse(replySchema, await reply.json());
  if (!parsed.success) throw new InvalidBackendResponseError('Invalid model catalog response');
  // The version is set after the spread, so it wins over a field of that name in the reply, which
  // the loose schema lets through.
  return { ...(parsed.output.data as unknown as ModelCatalog), apiVersion: 'v2' };
}
