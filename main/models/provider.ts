import type { LanguageModelV3 } from '@ai-sdk/provider';
import {
  AUTO_MODEL_ID,
  getCustomBaseModelId,
  getModelProviderFromId,
  normalizeModelId,
  VESK_MODEL_ID,
} from '#shared/models/model-catalog.ts';
import { backends } from './backends.ts';
import { modelCatalogService } from './catalog/model-catalog-service.ts';
import { requireCloudCatalog, supportsOrvoCloudV2Catalog } from './catalog/stored-catalog.ts';
import { fetchOrvoCloudProvider, getOrvoCloudBaseUrl, type ModelFetch } from './cloud/gateway.ts';
import { createOrvoCloudTurnFetch } from './cloud/turn-routing.ts';
import {
  createCustomOpenAiModel,
  getOpenAiCompatibleProviderConfig,
  isOpenAiApi,
} from './custom-endpoint.ts';
import { LateModel } from './late-model.ts';
import { NormalizedOrvoLanguageModel } from './normalized-model.ts';

/**
 * The way to every language model. The client library asks it:
 *
 *     const { generateText } = await import('ai');
 *     const { text } = await generateText({
 *       model: orvoProvider.languageModel(modelId), prompt, abortSignal,
 *       ...getOrvoRequestOptions({ noteId, purpose: 'note_title' }),
 *     });
 *
 * Import it inside the function that asks, as above: it takes longer to load than a window to open.
 */
export const orvoProvider = {
  /** Fails at once, before any request, where the model can't be asked. */
  languageModel(modelId: string): NormalizedOrvoLanguageModel {
    const id = normalizeModelId(modelId);
    return new NormalizedOrvoLanguageModel(findModel(id), id);
  },
};

function findModel(id: string): LanguageModelV3 {
  const provider = getModelProviderFromId(id);
  switch (provider) {
    case 'custom':
      return createCustomModel(getCustomBaseModelId(id));
    case 'local':
    case 'codex':
    case 'claude':
      return backends[provider](id);
    default: {
      // Whoever asks next may have more luck: the first start was offline, say.
      if (!supportsOrvoCloudV2Catalog()) void modelCatalogService.refreshCatalog();
      requireCloudCatalog();
      const isRouted = id === AUTO_MODEL_ID || id === VESK_MODEL_ID;
      const fetch = isRouted ? createOrvoCloudTurnFetch() : fetchOrvoCloudProvider;
      return createChatModel('orvo', { baseURL: getOrvoCloudBaseUrl(), fetch, modelId: id });
    }
  }
}

interface Endpoint {
  baseURL: string;
  fetch: ModelFetch;
  modelId: string;
}

function createCustomModel(modelId: string): LanguageModelV3 {
  const { baseURL, fetch, isCustom } = getOpenAiCompatibleProviderConfig();
  if (!isCustom) throw new Error('OpenAI-compatible API URL is not configured');
  const endpoint = { baseURL, fetch, modelId };
  if (isOpenAiApi(baseURL)) {
    return new LateModel('openai.responses', modelId, () => createCustomOpenAiModel(endpoint));
  }
  return new LateModel('custom.chat', modelId, async () => {
    const { extractReasoningMiddleware, wrapLanguageModel } = await import('ai');
    // Many servers leave in the text what a model has thought before: it would become the title of a note.
    const middleware = extractReasoningMiddleware({ tagName: 'think' });
    return wrapLanguageModel({ model: createChatModel('custom', endpoint), middleware });
  });
}

/** Speaks the chat-completions protocol. Of a call's own options only those under `name` are sent. */
function createChatModel(name: 'orvo' | 'custom', { baseURL, fetch, modelId }: Endpoint): LanguageModelV3 {
  return new LateModel(`${name}.chat`, modelId, async () => {
    const { createOpenAICompatible } = await import('@ai-sdk/openai-compatible');
    return createOpenAICompatible({ name, baseURL, fetch: fetch as typeof globalThis.fetch }).chatModel(
      modelId,
    );
  });
}
