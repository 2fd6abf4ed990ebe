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
import { fetchOrvoCloudCatalog } from './cloud-catalog.ts';
import { getOpenAiCompatibleProviderConfig } from './custom-endpoint.ts';
import { discoverCustomModels, mergeCustomModels } from './custom-models.ts';
import { repairStoredModelPreferences } from './settings.ts';

interface Discovery {
  /** Null when the endpoint didn't say. */
  models: ModelDefinition[] | null;
  error: string | null;
}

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
    const state = this.#load().finally(() => {
      this.#refresh = null;
    });
    this.#refresh = { configKey, state };
    return state;
  }

  async #load(): Promise<ModelCatalogState> {
    settingsStorage.setAll('modelCatalog', { lastError: null, status: 'loading' });
    try {
      const cloud = await fetchOrvoCloudCatalog();
      const { models, error } = await this.#discover();
      const cloudCatalog = mergeCustomModels(cloud, models ?? []);
      settingsStorage.setAll('modelCatalog', {
        cloudCatalog,
        customModels: models ?? [],
        lastError: error,
        lastFetchedAt: Date.now(),
        status: 'ready',
      });
      repairStoredModelPreferences(cloudCatalog);
    } catch (error) {
      reportUnlessRefused('orvo-llm', error);
      const { models } = await this.#discover();
      const stored = settingsStorage.get('modelCatalog', 'cloudCatalog');
      settingsStorage.setAll('modelCatalog', {
        ...(models && { customModels: models, cloudCatalog: stored && mergeCustomModels(stored, models) }),
        lastError: messageOf(error, 'Failed to refresh model catalog'),
        status: stored ? 'ready' : 'error',
      });
    }
    return this.getState();
  }

  /** An endpoint that is away for a while keeps the models that it had. */
  async #discover(): Promise<Discovery> {
    const configKey = readProviderConfigKey();
    try {
      const config = getOpenAiCompatibleProviderConfig();
      if (!config.isCustom) return { models: [], error: null };
      const models = await discoverCustomModels(config);
      this.#lastDiscovery = { configKey, models };
      return { models, error: null };
    } catch (error) {
      reportUnlessRefused('external', error);
      const known = this.#lastDiscovery?.configKey === configKey ? this.#lastDiscovery.models : null;
      return { models: known, error: messageOf(error, 'Failed to discover custom models') };
    }
  }
}

export const modelCatalogService = new ModelCatalogService();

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

const messageOf = (error: unknown, otherwise: string) => (error instanceof Error ? error.message : otherwise);

/** A refusal has been reported where the reply was read. */
function reportUnlessRefused(service: 'orvo-llm' | 'external', error: unknown): void {
  if (messageOf(error, '').startsWith('HTTP ')) return;
  reportNetworkException({ operation: 'model_catalog.refresh', service }, error);
}
