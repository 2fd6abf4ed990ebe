import type { SummaryRequest } from '#bridge/contract/note-components.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import {
  ALL_SUMMARY_CONTEXTS,
  isDetailedSummaryRequested,
  resolveSummaryOutputLanguage,
  stickyCustomSummaryPrompt,
} from '#shared/notes/summary-choices.ts';

/** How the user wants texts that a model writes from notes, where no window says it. */

export const summaryModelId = (): string => settingsStorage.get('modelPreferences', 'summary.modelId');

const customPrompt = () => settingsStorage.get('customPrompts', 'prompts').summary;

/** The name of a language, as the user typed it; undefined leaves it to what the text is made from. */
export function getSummaryOutputLanguage(): string | undefined {
  return resolveSummaryOutputLanguage(customPrompt()?.outputLanguage);
}

export function buildAutoSummaryRequest(noteId: string): SummaryRequest {
  const prompt = customPrompt();
  const ownPrompt = stickyCustomSummaryPrompt(prompt);
  const { detailedSummary } = settingsStorage.get('aiSettings', 'settings');
  return {
    noteId,
    contexts: ALL_SUMMARY_CONTEXTS,
    ...(ownPrompt && { customPrompt: ownPrompt }),
    ...(prompt?.outputLanguage && { outputLanguage: prompt.outputLanguage }),
    ...(isDetailedSummaryRequested(detailedSummary, summaryModelId()) && { detailed: true }),
  };
}
