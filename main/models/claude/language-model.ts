/*
 * Turns a text request into one streamClaudeChat turn, hands its deltas on as they come and
 * returns the whole text of the last event.
 */
import { AgentModel, type TextRequest } from '../agent-model.ts';
import { streamClaudeChat } from './chat-stream.ts';

/** A model of the user's Claude subscription, for whatever asks a language model for a text. */
export class OrvoClaudeLanguageModel extends AgentModel {
  readonly provider = 'orvo-claude';

  constructor(modelId: string) {
    super(modelId, 'The Claude adapter');
  }

  protected async runTurn({
    systemPrompt = '',
    inputText,
    abortSignal,
    onDelta,
  }: TextRequest): Promise<string> {
    const abortController = new AbortController();
    const abort = () => abortController.abort();
    // A signal that is already aborted fires no further event, so the listener alone would miss
    // it.
    if (abortSignal?.aborted) abort();
    abortSignal?.addEventListener('abort', abort, { once: true });
    const turn = { abortController, model: this.modelId, prompt: inputText, systemPrompt };
    let text = '';
    try {
      for await (const event of streamClaudeChat(turn)) {
        if (event.type === 'text-delta') onDelta?.(event.delta);
        else text = event.text;
      }
    } finally {
      // The caller's signal may outlive this turn and would otherwise gather listeners.
      abortSignal?.removeEventListener('abort', abort);
    }
    return text;
  }
}
