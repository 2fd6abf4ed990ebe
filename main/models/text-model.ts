/*
 * Gives a model that can only turn a prompt into a text the two faces the client library asks for,
 * a whole result and a stream. A subclass supplies `write`; both `doGenerate` and `doStream` first
 * refuse what can't be done, then run `write` in a race against the caller's abort signal. The
 * stream turns each piece that `write` reports into a part, while the whole result uses only the
 * text it returns.
 */
import { randomUUID } from 'node:crypto';
import type {
  LanguageModelV3,
  LanguageModelV3CallOptions,
  LanguageModelV3GenerateResult,
  LanguageModelV3StreamPart,
  LanguageModelV3StreamResult,
  LanguageModelV3Usage,
  SharedV3Warning,
} from '@ai-sdk/provider';
import { createAbortError, isAbortError, throwIfAborted } from './failures/abort-error.ts';

const STOP_FINISH_REASON = { raw: 'stop', unified: 'stop' } as const;

/** A model that answers a text with a text: it takes neither tools nor pictures, and tells no figures. */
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

  /** Answers the whole text; its pieces go to `onDelta` as they come. */
  protected abstract write(
    options: LanguageModelV3CallOptions,
    onDelta?: (delta: string) => void,
  ): Promise<string>;

  /**
   * Both paths pass on what a subclass answers here; without an override there are no warnings.
   */
  protected warningsOf(_options: LanguageModelV3CallOptions): SharedV3Warning[] {
    return [];
  }

  async doGenerate(options: LanguageModelV3CallOptions): Promise<LanguageModelV3GenerateResult> {
    this.#checkOptions(options);
    const text = await this.#writeUntilAborted(options);
    // An empty answer yields no content part at all, rather than a part with an empty text.
    return {
      content: text === '' ? [] : [{ type: 'text', text }],
      finishReason: STOP_FINISH_REASON,
      request: this.describe(options),
      response: this.#response(),
      usage: createEmptyUsage(),
      warnings: this.warningsOf(options),
    };
  }

  async doStream(options: LanguageModelV3CallOptions): Promise<LanguageModelV3StreamResult> {
    // Refused options reject the promise of `doStream` itself. Whatever fails in `write` comes
    // later, as an error of the stream.
    this.#checkOptions(options);
    // Whoever stops reading doesn't want the rest to be written.
    const reader = new AbortController();
    // Either the reader's cancelling or the caller's abort ends the run; a caller may have given
    // no signal.
    const signals = [reader.signal, ...(options.abortSignal ? [options.abortSignal] : [])];
    const abortSignal = AbortSignal.any(signals);
    // The parts come in a fixed order: start, metadata, the text between its start and end, then
    // the finish. The one `id` ties the text parts together.
    const run = async (controller: ReadableStreamDefaultController<LanguageModelV3StreamPart>) => {
      const id = randomUUID();
      controller.enqueue({ type: 'stream-start', warnings: this.warningsOf(options) });
      controller.enqueue({ type: 'response-metadata', ...this.#response() });
      controller.enqueue({ type: 'text-start', id });
      const onDelta = (delta: string) => {
        // `write` may go on for a while after an abort. By then the stream is cancelled or has
        // failed, and adding a part to it would throw.
        if (!abortSignal.aborted) controller.enqueue({ type: 'text-delta', id, delta });
      };
      try {
        await this.#writeUntilAborted({ ...options, abortSignal }, onDelta);
        controller.enqueue({ type: 'text-end', id });
        controller.enqueue({ type: 'finish', finishReason: STOP_FINISH_REASON, usage: createEmptyUsage() });
        controller.close();
      } catch (error) {
        // Whoever cancelled has closed the stream already, so there is nobody left to tell.
        if (!reader.signal.aborted) {
          // Once aborted, any failure is told as an abort, even if `write` broke off with an error
          // of its own.
          controller.error(abortSignal.aborted || isAbortError(error) ? createAbortError() : error);
        }
      }
    };
    const stream = new ReadableStream<LanguageModelV3StreamPart>({
      // It is not waited for, else nothing could be read before the end.
      start: (controller) => void run(controller),
      cancel: () => reader.abort(),
    });
    return { request: this.describe(options), stream };
  }

  /** A program that hangs, or a model of gigabytes that is being loaded, would hold a caller who has given up. */
  async #writeUntilAborted(
    options: LanguageModelV3CallOptions,
    onDelta?: (delta: string) => void,
  ): Promise<string> {
    const { abortSignal } = options;
    throwIfAborted(abortSignal);
    // Without a signal this promise stays open for good, and `write` alone decides the race.
    const aborted = Promise.withResolvers<never>();
    const abort = () => aborted.reject(createAbortError());
    abortSignal?.addEventListener('abort', abort);
    try {
      // The `await` is needed: returning the bare promise would run `finally` at once and remove
      // the listener while `write` is still working. Losing the race doesn't stop `write`; it has
      // to heed the signal in its options.
      return await Promise.race([this.write(options, onDelta), aborted.promise]);
    } finally {
      abortSignal?.removeEventListener('abort', abort);
    }
  }

  protected describe({ prompt }: LanguageModelV3CallOptions) {
    return { body: { modelId: this.modelId, prompt } };
  }

  #response() {
    return { id: randomUUID(), modelId: this.modelId, timestamp: new Date() };
  }

  #checkOptions({ responseFormat, tools = [] }: LanguageModelV3CallOptions): void {
    // Refused rather than ignored, as the caller would otherwise wait for JSON or tool calls and
    // get plain text. An empty list of tools passes.
    if (responseFormat?.type === 'json') throw this.refusal('JSON response format');
    if (tools.length > 0) throw this.refusal('tools');
  }

  protected refusal(what: string): Error {
    return new Error(`${this.#name} does not support ${what}.`);
  }
}

/**
 * Undefined stands for unknown; zeros would claim that nothing was used.
 */
function createEmptyUsage(): LanguageModelV3Usage {
  return {
    inputTokens: { total: undefined, noCache: undefined, cacheRead: undefined, cacheWrite: undefined },
    outputTokens: { total: undefined, text: undefined, reasoning: undefined },
  };
}
