import type { LanguageModelV3 } from '@ai-sdk/provider';
import { OrvoClaudeLanguageModel } from './claude/language-model.ts';
import { OrvoCodexLanguageModel } from './codex/language-model.ts';
import { OrvoLocalLanguageModel } from './local/language-model.ts';

/**
 * Who serves the models that are neither the cloud's nor those of the user's own endpoint, by the provider in their ids.
 * A model loads what it needs with its first request: asking for one is nothing that a start should wait for.
 */
export const backends: Record<'local' | 'codex' | 'claude', (modelId: string) => LanguageModelV3> = {
  local: (modelId) => new OrvoLocalLanguageModel(modelId),
  codex: (modelId) => new OrvoCodexLanguageModel(modelId),
  claude: (modelId) => new OrvoClaudeLanguageModel(modelId),
};
