import { normalizeModelId, VESK_MODEL_ID } from '../models/model-catalog.ts';

/** What the user has chosen for summaries, as the settings keep it. Windows and automatic summaries follow it alike. */

export interface CustomPromptHistoryItem {
  id: string;
  text: string;
  /** ISO time. */
  createdAt: string;
  lastUsedAt: string;
}

export interface CustomSummaryPrompt {
  /** Of the last summary that was made with a prompt of the user's own. */
  text?: string;
  /** The name of a language, as the user typed it. */
  outputLanguage?: string;
  /** Whether `text` takes the place of the usual prompt. */
  useCustomMode?: boolean;
  /** The latest use first. */
  history?: CustomPromptHistoryItem[];
}

export const ALL_SUMMARY_CONTEXTS = {
  transcript: true,
  memo: true,
  slide: true,
  meeting_notes: true,
} as const;

export function stickyCustomSummaryPrompt(prompt: CustomSummaryPrompt | undefined): string | undefined {
  return (prompt?.useCustomMode === true && prompt.text?.trim()) || undefined;
}

export function resolveSummaryOutputLanguage(language: string | undefined): string | undefined {
  return language?.trim() || undefined;
}

/** Only this model writes summaries of any length; with others the choice waits. */
export function isDetailedSummaryRequested(detailedSummary: unknown, summaryModelId: string): boolean {
  return detailedSummary === true && normalizeModelId(summaryModelId) === VESK_MODEL_ID;
}
