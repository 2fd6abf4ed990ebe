/*
 * Keeps the list of ended shares in the settings store, with functions to read, extend and thin it
 * out. Entries are appended without a check for duplicates.
 */
import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';

/** The page of a deleted note or folder that may still be on the web. */
export interface EndedShare {
  accountId: string;
  kind: 'note' | 'folder';
  id: string;
  /** In epoch milliseconds. */
  deletedAt: number;
}

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    sharing: { endedShares: EndedShare[] };
  }
}

export const SHARING_SETTINGS: NamespaceOptions<'sharing'> = {
  name: 'sharing',
  isCoreOnly: true,
  defaults: { endedShares: [] },
};

export const endedShares = () => settingsStorage.get('sharing', 'endedShares');

export function rememberEndedShares(ended: readonly EndedShare[]): void {
  if (ended.length > 0) settingsStorage.set('sharing', 'endedShares', [...endedShares(), ...ended]);
}

export function forgetEndedShares(isDone: (share: EndedShare) => boolean): void {
  const left = endedShares().filter((share) => !isDone(share));
  // Writes only when something was dropped. The predicate says what is done, so `() => false`
  // leaves the store untouched.
  if (left.length < endedShares().length) settingsStorage.set('sharing', 'endedShares', left);
}
