import type { LanguageModelV3CallOptions, LanguageModelV3Prompt } from '@ai-sdk/provider';
import { TextModel } from './text-model.ts';

/** What an agent is asked. Its one input holds all turns, without their roles. */
export interface TextRequest {
  /** Undefined where there is none. */
  systemPrompt: string | undefined;
  inputText: string;
  abortSignal: AbortSignal | undefined;
  onDelta?: (delta: string) => void;
}

/**
 * The user's own agents, so that a summary or a title can be written by them. They choose their own temperature and
 * length.
 */
export abstract class AgentModel extends TextModel {
  /** Answers the whole text. */
  protected abstract runTurn(request: TextRequest): Promise<string>;

  protected async write(
    { abortSignal, prompt }: LanguageModelV3CallOptions,
    onDelta?: (delta: string) => void,
  ): Promise<string> {
    return this.runTurn({ ...this.#convertPrompt(prompt), abortSignal, ...(onDelta && { onDelta }) });
  }

  #convertPrompt(prompt: LanguageModelV3Prompt): Pick<TextRequest, 'systemPrompt' | 'inputText'> {
    const system: string[] = [];
    const input: string[] = [];
    for (const { role, content } of prompt) {
      if (role === 'system') system.push(content);
      else if (role === 'tool') throw this.refusal('tool messages');
      else {
        for (const part of content) {
          if (part.type !== 'text' && part.type !== 'reasoning') {
            throw this.refusal(`prompt part type "${part.type}"`);
          }
          input.push(part.text);
        }
      }
    }
    return { systemPrompt: system.join('\n\n') || undefined, inputText: input.join('\n\n') };
  }
}
