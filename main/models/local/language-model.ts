/*
 * Answers AI SDK calls with the llama worker on this device. `write` flattens the prompt to
 * messages of plain text, streams them through the worker service, and gathers the pieces into one
 * text while passing each on. What the worker can't take is refused where the answer would be
 * about something else, such as files, and only warned of where it merely shapes the wording.
 */
import type { LanguageModelV3CallOptions, LanguageModelV3Prompt, SharedV3Warning } from '@ai-sdk/provider';
import { throwIfAborted } from '../failures/abort-error.ts';
import { TextModel } from '../text-model.ts';
import type { LlamaMessage } from './worker-messages.ts';
import { llamaWorkerService } from './worker-service.ts';

export const LOCAL_PROVIDER_ID = 'orvo-local';

/**
 * Setting one of these does not fail the call: the option is left out of the worker's request and
 * named in a warning.
 */
const IGNORED_OPTIONS = [
  'frequencyPenalty',
  'presencePenalty',
  'seed',
  'stopSequences',
  'topK',
  'topP',
] as const satisfies (keyof LanguageModelV3CallOptions)[];

/** The model on this device, asked like any other. */
export class OrvoLocalLanguageModel extends TextModel {
  readonly provider = LOCAL_PROVIDER_ID;
  readonly #service;

  constructor(modelId: string, service = llamaWorkerService) {
    super(modelId, 'The local llama worker adapter');
    this.#service = service;
  }

  protected async write(
    options: LanguageModelV3CallOptions,
    onDelta?: (delta: string) => void,
  ): Promise<string> {
    const { abortSignal, maxOutputTokens, prompt, temperature } = options;
    const messages = this.#convertPrompt(prompt);
    const request = { maxTokens: maxOutputTokens, messages, temperature, ...getLocalRequestContext(options) };
    let text = '';
    const onChunk = (chunk: string) => {
      text += chunk;
      onDelta?.(chunk);
    };
    // The handlers for the end and for errors are empty because both are taken from the awaited
    // promise.
    await this.#service.streamLlamaCompletion(request, { onChunk, onDone() {}, onError() {} }, abortSignal);
    // If the stream ends quietly after an abort, `text` is only half an answer; without this check
    // it would be returned as a whole one.
    throwIfAborted(abortSignal);
    return text;
  }

  protected override warningsOf(options: LanguageModelV3CallOptions): SharedV3Warning[] {
    // An empty list asks for nothing, so `stopSequences: []` gives no warning, while `topK: 0`
    // does.
    const isSet = (value: unknown) => (Array.isArray(value) ? value.length > 0 : value !== undefined);
    return IGNORED_OPTIONS.filter((name) => isSet(options[name])).map((feature) => ({
      type: 'compatibility',
      feature,
      details: 'Ignored by the local llama worker adapter.',
    }));
  }

  protected override describe(options: LanguageModelV3CallOptions) {
    const { maxOutputTokens, temperature } = options;
    return { body: { ...super.describe(options).body, maxOutputTokens, temperature } };
  }

  /** The model takes one system message, so later ones are added to the first. */
  #convertPrompt(prompt: LanguageModelV3Prompt): LlamaMessage[] {
    const messages: LlamaMessage[] = [];
    const textOf = (part: { type: string; text?: string }) => {
      if (part.type === 'text' || part.type === 'reasoning') return part.text ?? '';
      throw this.refusal(`prompt part type "${part.type}"`);
    };
    for (const { role, content } of prompt) {
      if (role === 'tool') throw this.refusal('tool role messages');
      // For other roles this is `false`, and the message is pushed in its place. System A, user B,
      // system C become system "A, empty line, C" and user B.
      const system = role === 'system' && messages.find((message) => message.role === 'system');
      if (system) system.content += `\n\n${content}`;
      else messages.push({ role, content: role === 'system' ? content : content.map(textOf).join('') });
    }
    return messages;
  }
}

/** What `getOrvoRequestOptions` has put on the call. */
export function getLocalRequestContext({ providerOptions }: LanguageModelV3CallOptions): {
  noteId?: string;
  purpose?: string;
} {
  // Metadata is untyped, so a value that is not a string is left out.
  const { noteId, purpose } = (providerOptions?.orvo?.metadata ?? {}) as Record<string, unknown>;
  return {
    ...(typeof noteId === 'string' && { noteId }),
    ...(typeof purpose === 'string' && { purpose }),
  };
}
