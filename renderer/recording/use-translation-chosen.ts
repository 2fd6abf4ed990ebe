/*
 * Answers a newly chosen translation language in two ways that don't wait for each other: it has
 * the note's finished transcript translated and reports the choice.
 */
import { useCallback } from 'react';
import { noteProperty, trackProductEvent } from '#renderer/foundation/analytics.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { ConfirmOptions } from '#renderer/kit/confirm-dialog.tsx';
import { translateFinishedTranscript } from './languages/translate-finished-transcript.ts';
import { useTranscription } from './transcription-provider.tsx';

/** What follows when the user has chosen another language to translate into, for a note or the next one. */
export function useTranslationChosen(
  noteId: string | null,
  confirm: (options: ConfirmOptions) => Promise<boolean>,
): (code: string | null) => void {
  const t = useTextLookup('transcript');
  const { lectureLanguage } = useTranscription();
  return useCallback(
    (code) => {
      // Without a code or without a note there is nothing to translate, but the event below is
      // sent all the same. A null code adds no `target_language` to it, rather than an empty one.
      if (code && noteId) void translateFinishedTranscript(noteId, code, t, confirm);
      void trackProductEvent('translation_language_changed', {
        ...(code && { target_language: code }),
        source_language: lectureLanguage,
        ...noteProperty(noteId),
      });
    },
    [noteId, confirm, t, lectureLanguage],
  );
}
