import type { TextLookup } from './text-lookup.ts';

/** Why a plugin wasn't submitted. A sign-in that has run out also closes the dialog. */
export function submissionError(message: string, t: TextLookup): { text: string; signInNeeded: boolean } {
  if (/not.authenticated|session.expired|invalid or expired/i.test(message)) {
    return { text: t('plugins.submitLoginRequired'), signInNeeded: true };
  }
  const reason = message.replace(/^Error:\s*/, '').trim();
  return { text: reason || t('plugins.submitFailed'), signInNeeded: false };
}

/** The marketplace speaks English. What Orvo knows of a server by itself is told in the language of the interface. */
export function mcpEntryDescription(
  t: TextLookup,
  id: string,
  description: string | null | undefined,
): string {
  return t(`plugins.mcpEntryDescriptions.${id}`, { defaultValue: '' }) || description || '';
}

export function downloadsText(count: number, t: TextLookup, locale: string): string {
  return `${count.toLocaleString(locale)} ${t('plugins.downloads')}`;
}
