/*
 * Keeps the persistent list of quizzes whose media still has to be uploaded, each with the account
 * it belongs to. Changes go through one function that reads the list, applies a callback and
 * stores the result.
 */
import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';

export interface UnfinishedMedia {
  quizId: string;
  accountId: string;
}

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    study: { unfinishedMedia: UnfinishedMedia[] };
  }
}

export const STUDY_SETTINGS: NamespaceOptions<'study'> = {
  name: 'study',
  isCoreOnly: true,
  defaults: { unfinishedMedia: [] },
};

/** Quizzes whose sound and pages are not all with the study service yet. */
export const unfinishedMedia = () => settingsStorage.get('study', 'unfinishedMedia');

export function changeUnfinishedMedia(change: (quizzes: UnfinishedMedia[]) => UnfinishedMedia[]): void {
  const before = unfinishedMedia();
  const after = change(before);
  // Length is the sign of a change, so a callback must add or drop entries, not edit them.
  if (after.length !== before.length) settingsStorage.set('study', 'unfinishedMedia', after);
}

export function forgetUnfinishedMedia(isGone: (quiz: UnfinishedMedia) => boolean): void {
  changeUnfinishedMedia((quizzes) => quizzes.filter((quiz) => !isGone(quiz)));
}
