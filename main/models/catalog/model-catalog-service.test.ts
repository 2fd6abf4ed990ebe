/*
 * Runs the catalogue service against a test server that plays both the cloud and, under `/own/`,
 * the user's own endpoint. Each test begins with a new service, an empty `modelCatalog` namespace
 * and no endpoint, so neither stored state nor a remembered discovery carries over.
 * `cloud.disturb` spoils one reply of a path; the request after it is served as usual again.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import type { ModelCatalog, ModelDefinition } from '#shared/models/model-catalog.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { connectToModels } from '../test-models.ts';
import { ModelCatalogService } from './model-catalog-service.ts';

let cloud: Cloud;
let program: TestProgram;
let service: ModelCatalogService;
/** What the user's own endpoint lists for each key. */
const ownModels: Record<string, unknown[]> = {
  'Bearer one': [{ id: 'llama' }, { id: 'llama' }, { id: '' }, 'odd', { id: 'a/b' }],
  'Bearer two': [{ id: 'qwen' }],
};

beforeAll(async () => {
  cloud = await startCloud();
  // For an unknown key the lookup is undefined, and JSON leaves the field out: the reply is `{}`,
  // which is no list of models.
  cloud.on('GET', '/own/models', ({ headers }) =>
    Response.json({ data: ownModels[headers.get('authorization') ?? ''] }),
  );
  // The cloud has to run first, because its settings are written into the program's store.
  program = createTestProgram(cloud.settings);
  await connectToModels(cloud);
});

beforeEach(() => {
  service = new ModelCatalogService();
  settingsStorage.clear('modelCatalog');
  settingsStorage.setAll('settings', { openAiCompatibleApiUrl: '', openAiCompatibleApiKey: '' });
});

afterAll(async () => {
  program.remove();
  await cloud.stop();
});

/**
 * The address ends in a slash, which discovery strips before it appends `/models`, so the request
 * still meets `/own/models`.
 */
function useOwnEndpoint(key = 'one'): void {
  settingsStorage.setAll('settings', {
    openAiCompatibleApiUrl: `${cloud.url}/own/`,
    openAiCompatibleApiKey: key,
  });
}

/**
 * One string for each group: `custom/` has 7 characters, so `custom/a/b` is shown as `a/b`, and a
 * group without such models gives an empty string.
 */
const custom = () =>
  service
    .getEffectiveCatalog()
    .groups.map(({ models }) =>
      models.flatMap(({ id }) => (id.startsWith('custom/') ? [id.slice(7)] : [])).join(),
    );

test('one request serves all who ask, and mends what was chosen', async () => {
  // The catalogue has no such model, so the refresh has to replace the choice.
  settingsStorage.set('modelPreferences', 'chat', { modelId: 'vendor/gone' });
  const writes = vi.fn();
  // Counted beforehand, since the server's record spans the whole run.
  const requests = cloud.received('GET', '/v2/model-catalog').length;
  // The first call notes its running refresh before it waits for anything, so the second finds it
  // and shares its result.
  const [first, second] = await Promise.all([service.refreshCatalog(), service.ensureCloudCatalogLoaded()]);
  expect(first).toEqual(second);
  expect(first).toMatchObject({ status: 'ready', lastError: null, cloudCatalog: { apiVersion: 'v2' } });
  expect(cloud.received('GET', '/v2/model-catalog')).toHaveLength(requests + 1);
  expect(settingsStorage.get('modelPreferences', 'chat')).toEqual({ modelId: 'orvo/auto' });
  // Watched only from here on: a second refresh finds a valid choice and must not write it again.
  const stop = settingsStorage.watch('modelPreferences', ['chat'], writes);
  await service.refreshCatalog();
  stop();
  expect(writes).not.toHaveBeenCalled();
});

test("the models of the user's endpoint are offered everywhere, and none of another endpoint's", async () => {
  useOwnEndpoint();
  await service.refreshCatalog();
  // Of the five entries for this key, the repeated `llama`, the empty id and the bare string fall
  // away, in each of the four groups.
  expect(custom()).toEqual(Array(4).fill('llama,a/b'));

  cloud.disturb('/own/models', () => new Response(null, { status: 500, statusText: 'Out of order' }));
  // The cloud did answer, so the status stays ready. The models are those remembered from the last
  // discovery with this same address and key.
  expect(await service.refreshCatalog()).toMatchObject({
    status: 'ready',
    lastError: 'HTTP 500: Out of order',
  });
  expect(custom()).toEqual(Array(4).fill('llama,a/b'));

  // The key changes while the old one is still being asked about.
  const old = service.refreshCatalog();
  // The second call waits for the running refresh, sees that it was begun for another key, and
  // starts one of its own.
  useOwnEndpoint('two');
  await Promise.all([old, service.refreshCatalog()]);
  expect(custom()).toEqual(Array(4).fill('qwen'));

  useOwnEndpoint('unknown');
  expect((await service.refreshCatalog()).lastError).toBe('Invalid OpenAI-compatible models response');
  // The list remembered for key `two` does not count for this one, so the groups end up without
  // own models instead of keeping foreign ones.
  expect(custom()).toEqual(Array(4).fill(''));
});

test('without the cloud everything else is still there', async () => {
  const codex: ModelDefinition = { id: 'codex/gpt', name: 'GPT', provider: 'codex', tier: 'codex' };
  settingsStorage.set('modelCatalog', 'codexModels', [codex]);
  useOwnEndpoint();
  cloud.disturb('/v2/model-catalog', 'drop');
  // No catalogue was stored before, so there is nothing to fall back on and the status is an
  // error, while the endpoint's models are still discovered and offered.
  expect(await service.refreshCatalog()).toMatchObject({ cloudCatalog: null, status: 'error' });
  expect(custom()).toEqual(Array(4).fill('llama,a/b'));
  expect(service.getState().codexModels).toEqual([codex]);

  cloud.disturb('/v2/model-catalog', 'drop');
  cloud.disturb('/own/models', () => new Response(null, { status: 401, statusText: 'Wrong key' }));
  // Both requests fail here, and the endpoint's error takes precedence over the cloud's.
  expect((await service.refreshCatalog()).lastError).toBe('HTTP 401: Wrong key');

  await service.refreshCatalog();
  const { lastFetchedAt, cloudCatalog } = service.getState();
  cloud.disturb('/v2/model-catalog', () => new Response(null, { status: 503, statusText: 'Busy' }));
  // Once a catalogue has been loaded, a failed refresh changes only the error: the catalogue, its
  // time and the ready status stay.
  const kept = { status: 'ready', lastError: 'HTTP 503: Busy', lastFetchedAt, cloudCatalog };
  expect(await service.refreshCatalog()).toMatchObject(kept);
});

test('a catalogue from an older version gives way, and nothing else', () => {
  // This catalogue lacks the `apiVersion` that a fetched one carries. It is dropped together with
  // its status, while the Claude models beside it stay.
  const old = { cloudCatalog: { models: [], groups: [] }, claudeModels: [{ id: 'claude/opus' }] };
  settingsStorage.setAll('modelCatalog', old as never);
  const claude = { claudeModels: old.claudeModels };
  expect(service.getState()).toMatchObject({
    cloudCatalog: null,
    status: 'idle',
    codexModels: [],
    ...claude,
  });
});

type Group = ModelCatalog['groups'][number];

// Each row breaks one rule of the schema by changing the catalogue in place. `models[2]` is a
// vendor's model, and giving `extra_ai` the contents of `chat` breaks the rule that it holds a
// single model.
test.each<[why: string, spoil: (catalog: ModelCatalog, groups: Record<string, Group>) => void]>([
  ['a free model of a vendor', ({ models }) => Object.assign(models[2] ?? {}, { tier: 'free' })],
  ['a nameless model', ({ models }) => Object.assign(models[2] ?? {}, { name: ' ' })],
  ['a model that is listed twice', ({ models }) => models.push(models[2] as ModelDefinition)],
  ['a group too many', ({ groups }) => groups.push(groups[0] as Group)],
  ['a group without its route', (_catalog, { chat }) => chat?.models.splice(1, 1)],
  [
    'two models for small tasks',
    (_catalog, { extra_ai: extra, chat }) => Object.assign(extra ?? {}, chat, { id: 'extra_ai' }),
  ],
  ['a model under two names', (_catalog, { chat }) => Object.assign(chat?.models[2] ?? {}, { name: 'Else' })],
])('a catalogue with %s is refused', async (_why, spoil) => {
  const data: ModelCatalog = structuredClone(cloud.models.catalog);
  // structuredClone keeps references that are shared within the cloned object. Cloning each list
  // apart makes sure that spoiling one group leaves the main list and the other groups as they
  // were.
  for (const group of data.groups) group.models = structuredClone(group.models);
  spoil(data, Object.fromEntries(data.groups.map((group) => [group.id, group])));
  cloud.disturb('/v2/model-catalog', () => Response.json({ object: 'model_catalog', data }));
  // The store was cleared before the test, so null shows that nothing of the refused reply was
  // kept.
  expect(await service.refreshCatalog()).toMatchObject({
    cloudCatalog: null,
    lastError: 'Invalid model catalog response',
  });
});
