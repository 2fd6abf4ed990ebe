import type { LanguageModelV3, LanguageModelV3CallOptions } from '@ai-sdk/provider';

/** A model whose code is loaded with its first request; the client libraries take longer than a window to open. */
export class LateModel implements LanguageModelV3 {
  readonly specificationVersion = 'v3';
  readonly provider: string;
  readonly modelId: string;
  readonly #load: () => Promise<LanguageModelV3>;
  #model: Promise<LanguageModelV3> | undefined;

  constructor(provider: string, modelId: string, load: () => Promise<LanguageModelV3>) {
    this.provider = provider;
    this.modelId = modelId;
    this.#load = load;
  }

  get supportedUrls() {
    return this.#loaded().then((model) => model.supportedUrls);
  }

  async doGenerate(options: LanguageModelV3CallOptions) {
    return (await this.#loaded()).doGenerate(options);
  }

  async doStream(options: LanguageModelV3CallOptions) {
    return (await this.#loaded()).doStream(options);
  }

  #loaded(): Promise<LanguageModelV3> {
    this.#model ??= this.#load();
    return this.#model;
  }
}
