import { useCallback } from 'react';
import type { ConfirmOptions } from '../kit/confirm-dialog.tsx';
import { noteProperty, trackProductEvent } from '../shell/analytics.ts';
import { useTextLookup } from '../shell/use-text-lookup.ts';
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
