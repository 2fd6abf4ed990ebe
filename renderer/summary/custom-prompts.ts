import type { CustomPromptHistoryItem, CustomSummaryPrompt } from '#shared/notes/summary-choices.ts';

/** The user's own prompts for summaries, as the settings keep them. */

const PREVIEW_LENGTH = 180;

export function sortByLastUsed(history: readonly CustomPromptHistoryItem[]): CustomPromptHistoryItem[] {
  return [...history].sort(
    (a, b) => Number(a.lastUsedAt < b.lastUsedAt) - Number(a.lastUsedAt > b.lastUsedAt),
  );
}

export const getCustomPromptHistory = (record: CustomSummaryPrompt | undefined) =>
  sortByLastUsed(record?.history ?? []);

/** The record after a summary was made with this prompt: the language is the one that was used, also when none was. */
export function upsertCustomPromptHistory(
  record: CustomSummaryPrompt | undefined,
  promptText: string,
  outputLanguage: string | undefined,
  now = new Date().toISOString(),
): CustomSummaryPrompt {
  const text = promptText.trim();
  const { outputLanguage: _, ...kept } = record ?? {};
  const language = outputLanguage === undefined ? {} : { outputLanguage };
  const history = record?.history ?? [];
  if (!text) return { ...kept, ...language, text: record?.text ?? '', history: sortByLastUsed(history) };
  const known = history.find((item) => item.text === text);
  const used = known
    ? { ...known, lastUsedAt: now }
    : { id: crypto.randomUUID(), text, createdAt: now, lastUsedAt: now };
  const others = history.filter((item) => item !== known);
  return { ...kept, ...language, text, history: sortByLastUsed([used, ...others]) };
}

export function removeCustomPromptHistoryItem(
  record: CustomSummaryPrompt | undefined,
  id: string,
): CustomSummaryPrompt | undefined {
  return record && { ...record, history: (record.history ?? []).filter((item) => item.id !== id) };
}

/** A prompt on one line. */
export function promptPreview(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > PREVIEW_LENGTH ? `${line.slice(0, PREVIEW_LENGTH)}...` : line;
}
