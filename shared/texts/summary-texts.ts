import type { TextLookup } from './text-lookup.ts';

export const SUMMARY_SOURCES = ['transcript', 'memo', 'slide', 'meeting_notes'] as const;
export type SummarySource = (typeof SUMMARY_SOURCES)[number];

/** The name of one source of a summary. `t` reads the `transcript` texts. */
export function summarySourceLabel(
  source: SummarySource,
  available: readonly SummarySource[],
  t: TextLookup,
): string {
  // Beside slides the note's own text is called its memo, as the tabs of a slide note do.
  const isMemo = source === 'meeting_notes' && available.includes('slide');
  return t(`context.${isMemo ? 'memo' : source}`);
}

/** What the closed source selector reads, and its tooltip. */
export function summarySourcesText(
  selected: readonly SummarySource[],
  available: readonly SummarySource[],
  t: TextLookup,
): { label: string; selectedCount: number | undefined; tooltip: string } {
  const chosen = available.filter((source) => selected.includes(source));
  const hasAll = chosen.length === available.length;
  return {
    label: t(hasAll ? 'context.all' : 'context.selected'),
    selectedCount: hasAll ? undefined : chosen.length,
    tooltip: chosen.map((source) => summarySourceLabel(source, available, t)).join(', ') || t('context.none'),
  };
}

/**
 * The toast for a summary that could not start; none when the usage limit is reached, which has a dialog of its own.
 * Codes are looked for inside the message, because it may carry other words around them.
 */
export function summaryStartErrorText(
  message: string,
  languageName: (code: string | undefined) => string,
  t: TextLookup,
): string | undefined {
  if (message.includes('RATE_LIMIT_EXCEEDED')) return undefined;
  if (message.includes('SUMMARY_ALREADY_RUNNING')) return t('summaryAlreadyRunning');
  if (message.includes('SLIDE_TEXT_LANGUAGE_UNAVAILABLE')) {
    const code = /SLIDE_TEXT_LANGUAGE_UNAVAILABLE:([A-Za-z-]+)/.exec(message)?.[1];
    return t('slideTextLanguageUnavailable', { language: languageName(code) });
  }
  if (message.includes('SLIDE_TEXT_NOT_FOUND')) return t('slideTextNotFound');
  if (message.includes('No content available')) return t('slack:summary.noContent');
  return message || t('summarizeFailed');
}

/**
 * The toast for a summary that the user started and that broke off while it was written; none when a dialog asks to
 * wait or to sign in.
 */
export function summaryStreamErrorText(message: string, t: TextLookup): string | undefined {
  if (message.includes('RATE_LIMIT_EXCEEDED') || message === 'LOGIN_REQUIRED') return undefined;
  if (message === 'SUMMARY_CONTENT_CONFLICT') return t('summaryContentConflict');
  if (!message || message.startsWith('SUMMARY_')) return t('summarizeFailed');
  return message;
}

/** The chosen sources as statistics name them. */
export function summaryContexts({
  contexts,
}: {
  contexts: { transcript?: boolean; memo?: boolean; slide?: boolean };
}): string {
  const { transcript, memo, slide } = contexts;
  return [transcript && 'transcript', memo && 'memo', slide && 'slides'].filter(Boolean).join();
}
