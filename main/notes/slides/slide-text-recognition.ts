import type { DataStore } from '#main/database/data-store.ts';

export interface SlideTextRecognition {
  languageUnavailable: boolean;
  skippedWhileRecording: boolean;
  /** The first language that could not be read. */
  unavailableLanguage?: string;
}

/**
 * Reads the text of pages that are only pictures, and stores it with the slides. Nothing reads pictures yet: no
 * language is available.
 */
export async function recognizeSlideImagePages(
  _store: DataStore,
  _noteId: string,
  _onStart?: () => void,
  _onlyComponentId?: string,
): Promise<SlideTextRecognition> {
  return { languageUnavailable: true, skippedWhileRecording: false };
}
