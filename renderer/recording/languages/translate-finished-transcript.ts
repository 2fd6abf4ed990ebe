/*
 * Asks the bridge twice: first only for a count, then, once the user has agreed, for the
 * translation itself. While the second request runs, the note is marked in the shared set of
 * translating notes.
 */
import { api } from '#bridge/client/window.ts';
import type { TranscriptTranslationAnswer } from '#bridge/contract/transcription.ts';
import type { ConfirmOptions } from '#renderer/kit/confirm-dialog.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { getLanguageByCode } from '#shared/recording/spoken-languages.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { setTranslating } from './translating-notes.ts';

const FAILED: TranscriptTranslationAnswer = { success: false };

/**
 * Turns a rejection into a failed answer, so callers need no `try`, and the mark set below is
 * lifted after a failure too.
 */
async function translate(...request: Parameters<typeof api.transcription.translateNoteTranscript>) {
  try {
    return await api.transcription.translateNoteTranscript(...request);
  } catch (error) {
    console.error('[Recording] Could not translate the transcript:', error);
    return FAILED;
  }
}

/** Offers to translate what a note's transcript says already, when a language is chosen after the recording. */
export async function translateFinishedTranscript(
  noteId: string,
  targetLanguage: string,
  t: TextLookup,
  confirm: (options: ConfirmOptions) => Promise<boolean>,
): Promise<void> {
  const open = await translate(noteId, targetLanguage, { countOnly: true });
  // Ends without a message: nobody has asked for a translation yet.
  if (!open.success || open.total === 0) return;
  const isWanted = await confirm({
    title: t('translateTranscriptConfirmTitle'),
    description: t('translateTranscriptConfirmDescription', {
      language: getLanguageByCode(targetLanguage)?.name ?? targetLanguage,
    }),
    confirmLabel: t('translateTranscriptConfirm'),
  });
  if (!isWanted) return;

  setTranslating(noteId, true);
  const answer = await translate(noteId, targetLanguage);
  setTranslating(noteId, false);
  // With 12 open texts, 3 translated is a success and 0 a failure. When none were open any more,
  // nothing is shown.
  if (answer.success && answer.translated > 0) showSuccessToast(t('translateTranscriptDone'));
  // A spent quota has a notice of its own.
  else if (answer.success ? answer.total > 0 : answer.errorCode !== 'quota_exceeded') {
    showErrorToast(t('translateTranscriptFailed'));
  }
}
