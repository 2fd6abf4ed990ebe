import type {
  LanguageModelV3,
  LanguageModelV3CallOptions,
  LanguageModelV3StreamPart,
  LanguageModelV3StreamResult,
} from '@ai-sdk/provider';
import { currentAccount, currentAccountId } from '#main/accounts/current-account.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getModelProviderFromId, isCustomModelId } from '#shared/models/model-catalog.ts';
import type { AiErrorContext, AiSource } from './failures/ai-error.ts';

type Failure = (error: unknown) => Promise<unknown>;

/** Any model, whoever serves it: it fails with an `OrvoAIError`, and what only Orvo need know stays here. */
export class NormalizedOrvoLanguageModel implements LanguageModelV3 {
  readonly specificationVersion = 'v3';
  readonly #model: LanguageModelV3;
  readonly #requestedId: string;

  /** `requestedId` is how Orvo names the model, where whoever serves it has another name for it. */
  constructor(model: LanguageModelV3, requestedId = model.modelId) {
    this.#model = model;
    this.#requestedId = requestedId;
  }

  get provider() {
    return this.#model.provider;
  }

  get modelId() {
    return this.#model.modelId;
  }

  get supportedUrls() {
    return this.#model.supportedUrls;
  }

  async doGenerate(options: LanguageModelV3CallOptions) {
    const failure = this.#failureOf(options);
    try {
      return await this.#model.doGenerate(this.#optionsOfModel(options));
    } catch (error) {
      throw await failure(error);
    }
  }

  async doStream(options: LanguageModelV3CallOptions): Promise<LanguageModelV3StreamResult> {
    const failure = this.#failureOf(options);
    try {
      const result = await this.#model.doStream(this.#optionsOfModel(options));
      return { ...result, stream: withFailures(result.stream, failure) };
    } catch (error) {
      throw await failure(error);
    }
  }

  /** Read before the request: by the time that it fails another account may be on screen. */
  #failureOf({ providerOptions }: LanguageModelV3CallOptions): Failure {
    const { noteId, purpose } = (providerOptions?.orvo?.metadata ?? {}) as AiErrorContext;
    const { quotaHandling } = (providerOptions?.orvoClient ?? {}) as AiErrorContext;
    const source = sourceOf(this.#requestedId);
    const context = { noteId, purpose, quotaHandling, source, accountId: currentAccountId() };
    return async (error) => {
      const { normalizeAndNotifyOrvoAiError, quotaConfirmation } = await import('./failures/ai-failures.ts');
      return normalizeAndNotifyOrvoAiError(error, context, quotaConfirmation);
    };
  }

  #optionsOfModel({ maxOutputTokens, ...options }: LanguageModelV3CallOptions): LanguageModelV3CallOptions {
    const { orvoClient: _, ...providerOptions } = options.providerOptions ?? {};
    // Models write for minutes, and nobody who signs out shall wait for a title.
    const signals = [options.abortSignal, getAccountOperationContext()?.leaving].filter((signal) => !!signal);
    // A server of the user's own refuses to be asked for more than its model can write, and knows that limit itself.
    const hasOwnLimit = isCustomModelId(this.#requestedId);
    return {
      ...options,
      ...(maxOutputTokens !== undefined && !hasOwnLimit && { maxOutputTokens }),
      ...(options.providerOptions && { providerOptions }),
      ...(signals.length > 0 && { abortSignal: AbortSignal.any(signals) }),
    };
  }
}

const SOURCES: Readonly<Record<string, AiSource>> = {
  custom: 'custom_endpoint',
  local: 'local_model',
  codex: 'codex',
  claude: 'claude',
};

function sourceOf(modelId: string): AiSource {
  const source = SOURCES[getModelProviderFromId(modelId) ?? ''];
  return source ?? (currentAccount()?.getSession() ? 'authenticated_cloud' : 'anonymous_cloud');
}

/** A connection that breaks while the model writes ends the stream with an error part, as a failure of the model does. */
function withFailures(
  stream: ReadableStream<LanguageModelV3StreamPart>,
  failure: Failure,
): ReadableStream<LanguageModelV3StreamPart> {
  const reader = stream.getReader();
  return new ReadableStream({
    async pull(controller) {
      try {
        const { done, value: part } = await reader.read();
        if (done) controller.close();
        else if (part.type === 'error') controller.enqueue({ ...part, error: await failure(part.error) });
        else controller.enqueue(part);
      } catch (broken) {
        const error = await failure(broken);
        // The caller's own doing, which the client library tells from a failure by this.
        if ((error as Error).name === 'AbortError') return controller.error(error);
        controller.enqueue({ type: 'error', error });
        controller.close();
      }
    },
    cancel: (reason) => reader.cancel(reason),
  });
}
