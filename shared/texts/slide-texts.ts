import type { TextLookup } from './text-lookup.ts';

/** What the reader of a note's slides could not do. */
export interface SlideTextLimits {
  languageUnavailable?: boolean;
  unavailableLanguage?: string;
  skippedWhileRecording?: boolean;
  /** The system's name as Node gives it: only Windows has a settings page that helps. */
  platform: string;
}

/** Tells why slides made of images were not read. `t` reads the `slideViewer` texts. */
export function slideTextNotice(
  { languageUnavailable, unavailableLanguage, skippedWhileRecording, platform }: SlideTextLimits,
  languageName: (code: string | undefined) => string,
  t: TextLookup,
): string | undefined {
  if (languageUnavailable) {
    const key =
      platform === 'win32' ? 'extractTextLanguageUnavailable' : 'transcript:slideTextLanguageUnavailable';
    return t(key, { language: languageName(unavailableLanguage) });
  }
  return skippedWhileRecording ? t('extractTextSkippedWhileRecording') : undefined;
}

/** Some systems give a dropped PDF no type, so its name counts as well. */
export function isPdfFile({ type, name }: { type: string; name: string }): boolean {
  return type === 'application/pdf' || name.toLowerCase().endsWith('.pdf');
}
