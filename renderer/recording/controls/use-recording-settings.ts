/*
 * Bundles what recording controls need into one object: the note's context settings, the languages
 * that can be translated to, and the open state of the context dialog. The chosen translation
 * language is not held here; the caller owns it and passes it in with its setter.
 */
import { useCallback, useMemo, useState } from 'react';
import { noteProperty, trackProductEvent } from '#renderer/foundation/analytics.ts';
import { getTranslationTargets, type SpokenLanguage } from '#shared/recording/spoken-languages.ts';
import { type ContextSettings, useContextSettings } from '../keywords/use-context-settings.ts';
import { useLanguageName } from '../languages/use-language-name.ts';

export interface RecordingSettings extends ContextSettings {
  translationTargets: SpokenLanguage[];
  handleDisableTranslation: () => void;
  getTranslationLanguageName: () => string | null;
  contextDialogOpen: boolean;
  setContextDialogOpen: (open: boolean) => void;
  /**
   * The same function as setContextDialogOpen, so a call with true reloads as well.
   */
  handleDialogClose: (open: boolean) => void;
  hasKeywords: boolean;
}

/** What a row of recording controls needs to know of a note, or of one that is yet to be made. */
export function useRecordingSettings(
  lectureLanguage: string,
  targetTranslationLanguage: string | null,
  setTargetTranslationLanguage: (code: string | null) => void,
  currentNoteId: string | null,
): RecordingSettings {
  const keywords = useContextSettings(currentNoteId);
  const nameOf = useLanguageName();
  const [contextDialogOpen, setOpen] = useState(false);
  const { reload } = keywords;
  // Opening also reads the context settings again. The reload is not awaited, so the dialog opens
  // at once with what is held and is updated afterwards.
  const setContextDialogOpen = useCallback(
    (open: boolean) => {
      setOpen(open);
      if (open) void reload();
    },
    [reload],
  );
  return {
    ...keywords,
    translationTargets: useMemo(() => getTranslationTargets(lectureLanguage), [lectureLanguage]),
    handleDisableTranslation() {
      // Null stands for no translation.
      setTargetTranslationLanguage(null);
      void trackProductEvent('translation_language_changed', {
        source_language: lectureLanguage,
        ...noteProperty(currentNoteId),
      });
    },
    // Without a target language the null is handed back and no name is looked up.
    getTranslationLanguageName: () => targetTranslationLanguage && nameOf(targetTranslationLanguage),
    contextDialogOpen,
    setContextDialogOpen,
    handleDialogClose: setContextDialogOpen,
    hasKeywords: keywords.context.trim() !== '',
  };
}
