import type { ClaudeImage, ClaudeMessage } from '#platform/claude/claude.ts';
import { CodedError } from '#shared/coded-error.ts';
import { getClaudeModelFamily } from '#shared/models/model-catalog.ts';
import { createAbortError, isAbortError, throwIfAborted } from '../failures/abort-error.ts';
import { claude, isClaudeEnabled } from './connection.ts';
import { newestClaudeModels } from './models.ts';

export type ClaudeChatEvent =
  | { type: 'text-delta'; delta: string }
  /** The last one, with the whole reply. */
  | { type: 'complete'; text: string };

export interface ClaudeChatParams {
  abortController: AbortController;
  /** Only its family counts: the newest model of it answers. */
  model: string;
  prompt: string;
  images?: readonly ClaudeImage[];
  /** What was said before, the oldest first. */
  history?: readonly ClaudeMessage[];
  systemPrompt: string;
}

/**
 * One turn with the user's Claude subscription. It fails with the message "CLAUDE_DISABLED", "CLAUDE_MODEL_UNAVAILABLE"
 * or "CLAUDE_REQUEST_FAILED", for which windows have texts, and with an "AbortError" when it was stopped.
 */
export async function* streamClaudeChat(params: ClaudeChatParams): AsyncGenerator<ClaudeChatEvent> {
  const { abortController, model, prompt, images = [], history = [], systemPrompt } = params;
  if (!isClaudeEnabled()) throw new CodedError('CLAUDE_DISABLED');
  const { signal } = abortController;
  throwIfAborted(signal);
  const { client, credentials } = claude();
  const family = getClaudeModelFamily(model);
  const chosen = family && newestClaudeModels().get(family);
  if (!chosen || !(await credentials.read())) throw new CodedError('CLAUDE_MODEL_UNAVAILABLE');

  const messages = [...toClaudeHistory(history), { role: 'user' as const, text: prompt, images }];
  let text = '';
  try {
    for await (const delta of client.streamTurn({ modelId: chosen.id, systemPrompt, messages }, signal)) {
      text += delta;
      yield { type: 'text-delta', delta };
    }
  } catch (error) {
    if (signal.aborted || isAbortError(error)) throw createAbortError();
    // The error itself holds what was asked, and that is the user's own.
    console.error('[Claude] Provider request failed:', (error as Error).message ?? error);
    throw new CodedError('CLAUDE_REQUEST_FAILED');
  }
  throwIfAborted(signal);
  yield { type: 'complete', text };
}

/** Claude wants the user to have begun. */
function toClaudeHistory(history: readonly ClaudeMessage[]): readonly ClaudeMessage[] {
  const first = history.findIndex(({ role }) => role === 'user');
  return first < 0 ? [] : history.slice(first);
}
