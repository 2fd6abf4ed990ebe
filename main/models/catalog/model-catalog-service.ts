import { createHash } from 'node:crypto';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { reportNetworkException } from '#main/telemetry/failure-reports.ts';
import {
  buildEffectiveModelCatalog,
  hasOrvoCloudV2Catalog,
  type ModelCatalog,
  type ModelCatalogState,
  type ModelDefinition,
  withLocalModelsGated,
} from '#shared/models/model-catalog.ts';
import { getOpenAiCompatibleProviderConfig } from '../custom-endpoint.ts';
import { repairStoredModelPreferences } from '../settings.ts';
import { fetchOrvoCloudCatalog } from './cloud-catalog.ts';
import { discoverCustomModels, mergeCustomModels } from './custom-models.ts';

/** Keeps the list of language models that there are: the core routes by it, and windows offer them to the user. */
export class ModelCatalogService {
  #refresh: { readonly configKey: string; readonly state: Promise<ModelCatalogState> } | null = null;
  #lastDiscovery: { readonly configKey: string; readonly models: ModelDefinition[] } | null = null;

  /** Answers at once; the cloud is asked beside. */
  initialize(): void {
    ensureCatalogState();
    void this.refreshCatalog();
  }

  getState(): ModelCatalogState {
    ensureCatalogState();
    return settingsStorage.getAll('modelCatalog');
  }

  /** What the user can choose from on this machine. */
  getEffectiveCatalog(): ModelCatalog {
    const { cloudCatalog, codexModels, claudeModels, customModels } = this.getState();
    const catalog = buildEffectiveModelCatalog(cloudCatalog, codexModels, claudeModels, customModels);
    return withLocalModelsGated(catalog, process.platform, process.arch);
  }

  async ensureCloudCatalogLoaded(): Promise<ModelCatalogState> {
    const state = this.getState();
    return state.cloudCatalog ? state : this.refreshCatalog();
  }

  /** Never fails: what went wrong is part of the state. */
  async refreshCatalog(): Promise<ModelCatalogState> {
    const configKey = readProviderConfigKey();
    if (this.#refresh) {
      const running = this.#refresh;
      const state = await running.state;
      // A list for an endpoint that the user has changed meanwhile is no answer.
      return running.configKey === configKey ? state : this.refreshCatalog();
    }
    ensureCatalogState();
    const state = this.#load()
      .catch((error) => {
        console.error('[ModelCatalog] The catalogue could not be kept:', error);
        return this.getState();
      })
      .finally(() => {
        this.#refresh = null;
      });
    this.#refresh = { configKey, state };
    return state;
  }

  async #load(): Promise<ModelCatalogState> {
    saveState({ lastError: null, status: 'loading' });
    const cloud = await outcomeOf('orvo-llm', 'Failed to refresh model catalog', fetchOrvoCloudCatalog);
    const configKey = readProviderConfigKey();
    const own = await outcomeOf('external', 'Failed to discover custom models', listOwnModels);
    if (own.value) this.#lastDiscovery = { configKey, models: own.value };
    // An endpoint that is away for a while keeps the models that it had.
    const known = this.#lastDiscovery?.configKey === configKey ? this.#lastDiscovery.models : null;
    const customModels = known ?? (cloud.value && []);

    const catalog = cloud.value ?? settingsStorage.get('modelCatalog', 'cloudCatalog');
    const cloudCatalog = catalog && customModels ? mergeCustomModels(catalog, customModels) : catalog;
    saveState({
      cloudCatalog,
      ...(customModels && { customModels }),
      ...(cloud.value && { lastFetchedAt: Date.now() }),
      // The endpoint is the user's to mend; the cloud comes back by itself.
      lastError: own.error ?? cloud.error,
      endpointError: own.error,
      status: catalog ? 'ready' : 'error',
    });
    if (cloud.value) repairStoredModelPreferences(cloudCatalog);
    return this.getState();
  }
}

export const modelCatalogService = new ModelCatalogService();

/** Windows hear of every setting that is written, and draw again: what stays the same is left alone. */
function saveState(updates: Partial<ModelCatalogState>): void {
  const stored = settingsStorage.getAll('modelCatalog');
  const isNew = ([name, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(stored[name as keyof ModelCatalogState]);
  settingsStorage.setAll('modelCatalog', Object.fromEntries(Object.entries(updates).filter(isNew)));
}

/** Writes what is missing, and drops a catalogue from before the present kind. */
function ensureCatalogState(): void {
  if (!settingsStorage.hasNamespace('modelCatalog')) return;
  const state = settingsStorage.getAll('modelCatalog');
  if (!settingsStorage.has('modelCatalog', 'status')) settingsStorage.setAll('modelCatalog', state);
  if (state.cloudCatalog && !hasOrvoCloudV2Catalog(state.cloudCatalog)) {
    const fresh = { cloudCatalog: null, lastError: null, lastFetchedAt: null, status: 'idle' } as const;
    settingsStorage.setAll('modelCatalog', fresh);
  }
}

/** Tells one configuration of the endpoint from another, and nothing of the key. */
function readProviderConfigKey(): string {
  try {
    const { baseURL, isCustom } = getOpenAiCompatibleProviderConfig();
    const key = settingsStorage.get('settings', 'openAiCompatibleApiKey');
    return isCustom ? `custom:${baseURL}:${createHash('sha256').update(key).digest('hex')}` : 'orvo';
  } catch {
    return 'invalid';
  }
}

async function listOwnModels(): Promise<ModelDefinition[]> {
  const config = getOpenAiCompatibleProviderConfig();
  return config.isCustom ? discoverCustomModels(config) : [];
}

async function outcomeOf<T>(
  service: 'orvo-llm' | 'external',
  unknownFailure: string,
  work: () => Promise<T>,
): Promise<{ value: T | null; error: string | null }> {
  try {
    return { value: await work(), error: null };
  } catch (thrown) {
    const error = thrown instanceof Error ? thrown.message : unknownFailure;
    // A refusal has been reported where the reply was read.
    if (!error.startsWith('HTTP ')) {
      reportNetworkException({ operation: 'model_catalog.refresh', service }, thrown);
    }
    return { value: null, error };
  }
}
