/*
 * Gathers a note's data, reduces it to one plain text and has a summary generated from that. Every
 * outcome comes back as an answer: either the summary or an error code, so the caller has no
 * exception to catch. The steps run in order, and the first that yields nothing ends the run with
 * its own code.
 */
import { generateSlackSummary } from '#main/chat/titles/slack-summary.ts';
import { isExtraAiDisabledError } from '#main/models/extra-ai.ts';
import { isQuotaExceededError } from '#main/models/failures/ai-error.ts';
import { extractPlainTextFromStoredRichText } from '#shared/rich-text/plain-text.ts';
import type { IntegrationAnswer } from '#shared/sharing/integrations.ts';
import type { ShareNoteData } from '#shared/sharing/share-records.ts';
import { cutText } from '#shared/texts/cut-text.ts';
import { collectNoteData } from '../collect-note.ts';
import { LONGEST_SUMMARY_SOURCE } from './constants.ts';
import { transcriptText } from './transcript-text.ts';

/** A proposal for the message with which a note goes to Slack. */
export async function summarizeForSlack(noteId: string): Promise<IntegrationAnswer<{ summary: string }>> {
  try {
    const note = await collectNoteData(noteId);
    if (!note) return { success: false, error: 'note_not_found' };
    const source = pickSummarySource(note);
    if (!source) return { success: false, error: 'no_content' };
    const summary = await generateSlackSummary(source, { noteId, quotaHandling: 'silent' });
    return summary ? { success: true, summary } : { success: false, error: 'generation_failed' };
  } catch (error) {
    // Both refusals are told apart from other errors, which are logged and become
    // `generation_failed`, as an empty summary does.
    if (isExtraAiDisabledError(error)) return { success: false, error: 'extra_ai_off' };
    if (isQuotaExceededError(error)) return { success: false, error: 'quota_exceeded' };
    console.error('[Slack] Summary generation failed:', error);
    return { success: false, error: 'generation_failed' };
  }
}

/** What others have made of the note already says most in few words; what was said comes last. */
function pickSummarySource({ noteTitle, components }: ShareNoteData): string | null {
  const { summary, meeting_notes, memo } = components;
  const written = [meeting_notes, memo].map(extractPlainTextFromStoredRichText).filter((one) => one.trim());
  // Trimmed before `||`, so a text of mere spaces counts as empty and the next source gets its
  // turn.
  const source =
    extractPlainTextFromStoredRichText(summary).trim() ||
    written.join('\n\n').trim() ||
    transcriptText(components);
  if (!source) return null;
  // The title is added before the cut, so it counts towards the limit. A title alone isn't enough:
  // without a source the answer is null.
  return cutText(noteTitle ? `${noteTitle}\n\n${source}` : source, LONGEST_SUMMARY_SOURCE);
}
