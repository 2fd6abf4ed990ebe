import type { LanguageModelV3, LanguageModelV3Middleware } from '@ai-sdk/provider';
import { refuseLoginPage } from '#main/foundation/network/login-page.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { fetchOrvoCloudProvider, getOrvoCloudBaseUrl, type ModelFetch } from './cloud/gateway.ts';

/** A server of the user's own choice that speaks as OpenAI's does. It learns nothing of Orvo's account or device. */

export interface OpenAiCompatibleProviderConfig {
  baseURL: string;
  fetch: ModelFetch;
  /** The user's endpoint rather than the gateway. */
  isCustom: boolean;
}

const OPENAI_API_HOST = 'api.openai.com';

export const isOpenAiApi = (baseURL: string) => new URL(baseURL).hostname === OPENAI_API_HOST;

/** Empty where the user has set none. */
export function getCustomOpenAiCompatibleApiUrl(): string {
  const address = settingsStorage.get('settings', 'openAiCompatibleApiUrl').trim();
  if (address !== '' && !['http:', 'https:'].includes(new URL(address).protocol)) {
    throw new Error('OpenAI-compatible API URL must use http:// or https://');
  }
  return address;
}

export function getOpenAiCompatibleProviderConfig(): OpenAiCompatibleProviderConfig {
  const endpoint = getCustomOpenAiCompatibleApiUrl();
  return endpoint === ''
    ? { baseURL: getOrvoCloudBaseUrl(), fetch: fetchOrvoCloudProvider, isCustom: false }
    : { baseURL: endpoint, fetch: fetchCustomOpenAiCompatibleProvider, isCustom: true };
}

export const fetchCustomOpenAiCompatibleProvider: ModelFetch = async (address, request = {}) => {
  const key = settingsStorage.get('settings', 'openAiCompatibleApiKey');
  const headers = new Headers(request.headers);
  if (key) headers.set('Authorization', `Bearer ${key}`);
  const reply = await networkFetch(address, { ...request, headers }, { timeoutMs: 0 });
  // A page that refuses may be the endpoint's own, and tell of a wrong address.
  return reply.ok ? refuseLoginPage(reply) : reply;
};

/** OpenAI keeps what it is asked and answers unless it is told not to. */
const statelessRequests: LanguageModelV3Middleware = {
  specificationVersion: 'v3',
  transformParams: async ({ params }) => ({
    ...params,
    providerOptions: {
      ...params.providerOptions,
      openai: { ...params.providerOptions?.openai, store: false },
    },
  }),
};

export async function createCustomOpenAiModel({
  baseURL,
  fetch,
  modelId,
}: {
  baseURL: string;
  fetch: ModelFetch;
  modelId: string;
}): Promise<LanguageModelV3> {
  const [{ createOpenAI }, { wrapLanguageModel }] = await Promise.all([
    import('@ai-sdk/openai'),
    import('ai'),
  ]);
  const provider = createOpenAI({
    baseURL,
    // The library insists on one; the user's own goes in last.
    apiKey: 'unused',
    fetch: withoutPlaceholderKey(fetch) as typeof globalThis.fetch,
  });
  return wrapLanguageModel({ model: provider.responses(modelId), middleware: statelessRequests });
}

function withoutPlaceholderKey(fetch: ModelFetch): ModelFetch {
  return (address, request = {}) => {
    const headers = new Headers(request.headers);
    headers.delete('Authorization');
    return fetch(address, { ...request, headers });
  };
}
