import { randomUUID } from 'node:crypto';
import type {
  LanguageModelV3,
  LanguageModelV3CallOptions,
  LanguageModelV3GenerateResult,
  LanguageModelV3Prompt,
  LanguageModelV3StreamPart,
  LanguageModelV3StreamResult,
  LanguageModelV3Usage,
} from '@ai-sdk/provider';
import { createAbortError, isAbortError } from './abort-error.ts';

/** What a model of texts alone is asked. Its one input holds all turns, without their roles. */
export interface TextRequest {
  /** Undefined where there is none. */
  systemPrompt: string | undefined;
  inputText: string;
  abortSignal: AbortSignal | undefined;
  onDelta?: (delta: string) => void;
}

const STOP_FINISH_REASON = { raw: 'stop', unified: 'stop' } as const;

/**
 * The user's own agents as models that answer a text with a text, so that a summary or a title can be written by them.
 * They take neither tools nor pictures, and choose their own temperature and length.
 */
export abstract class TextModel implements LanguageModelV3 {
  readonly specificationVersion = 'v3';
  readonly supportedUrls = {};
  abstract readonly provider: string;
  readonly modelId: string;
  /** As refusals name it: "The Codex raw adapter". */
  readonly #name: string;

  constructor(modelId: string, name: string) {
    this.modelId = modelId;
    this.#name = name;
  }

  /** Answers the whole text. */
  protected abstract runTurn(request: TextRequest): Promise<string>;

  async doGenerate(options: LanguageModelV3CallOptions): Promise<LanguageModelV3GenerateResult> {
    this.#checkOptions(options);
    const text = await this.#run(options, options.abortSignal);
    return {
      content: text === '' ? [] : [{ type: 'text', text }],
      finishReason: STOP_FINISH_REASON,
      request: this.#describe(options),
      response: this.#response(),
      usage: createEmptyUsage(),
      warnings: [],
    };
  }

  async doStream(options: LanguageModelV3CallOptions): Promise<LanguageModelV3StreamResult> {
    this.#checkOptions(options);
    // Whoever stops reading doesn't want the rest to be written.
    const reader = new AbortController();
    const signals = [reader.signal, ...(options.abortSignal ? [options.abortSignal] : [])];
    const abortSignal = AbortSignal.any(signals);
    const run = async (controller: ReadableStreamDefaultController<LanguageModelV3StreamPart>) => {
      const id = randomUUID();
      controller.enqueue({ type: 'stream-start', warnings: [] });
      controller.enqueue({ type: 'response-metadata', ...this.#response() });
      controller.enqueue({ type: 'text-start', id });
      const onDelta = (delta: string) => {
        if (!abortSignal.aborted) controller.enqueue({ type: 'text-delta', id, delta });
      };
      try {
        await this.#run(options, abortSignal, onDelta);
        controller.enqueue({ type: 'text-end', id });
        controller.enqueue({ type: 'finish', finishReason: STOP_FINISH_REASON, usage: createEmptyUsage() });
        controller.close();
      } catch (error) {
        if (!reader.signal.aborted) {
          controller.error(abortSignal.aborted || isAbortError(error) ? createAbortError() : error);
        }
      }
    };
    const stream = new ReadableStream<LanguageModelV3StreamPart>({
      // It is not waited for, else nothing could be read before the end.
      start: (controller) => void run(controller),
      cancel: () => reader.abort(),
    });
    return { request: this.#describe(options), stream };
  }

  #describe({ prompt }: LanguageModelV3CallOptions) {
    return { body: { modelId: this.modelId, prompt } };
  }

  #response() {
    return { id: randomUUID(), modelId: this.modelId, timestamp: new Date() };
  }

  #checkOptions({ responseFormat, tools = [] }: LanguageModelV3CallOptions): void {
    if (responseFormat?.type === 'json') throw this.#refusal('JSON response format');
    if (tools.length > 0) throw this.#refusal('tools');
  }

  async #run(
    { prompt }: LanguageModelV3CallOptions,
    abortSignal: AbortSignal | undefined,
    onDelta?: (delta: string) => void,
  ): Promise<string> {
    return this.runTurn({ ...this.#convertPrompt(prompt), abortSignal, ...(onDelta && { onDelta }) });
  }

  #convertPrompt(prompt: LanguageModelV3Prompt): Pick<TextRequest, 'systemPrompt' | 'inputText'> {
    const system: string[] = [];
    const input: string[] = [];
    for (const { role, content } of prompt) {
      if (role === 'system') system.push(content);
      else if (role === 'tool') throw this.#refusal('tool messages');
      else {
        for (const part of content) {
          if (part.type !== 'text' && part.type !== 'reasoning') {
            throw this.#refusal(`prompt part type "${part.type}"`);
          }
          input.push(part.text);
        }
      }
    }
    return { systemPrompt: system.join('\n\n') || undefined, inputText: input.join('\n\n') };
  }

  #refusal(what: string): Error {
    return new Error(`${this.#name} does not support ${what}.`);
  }
}

/** Neither tells how much it has read and written. */
function createEmptyUsage(): LanguageModelV3Usage {
  return {
    inputTokens: { total: undefined, noCache: undefined, cacheRead: undefined, cacheWrite: undefined },
    outputTokens: { total: undefined, text: undefined, reasoning: undefined },
  };
}
