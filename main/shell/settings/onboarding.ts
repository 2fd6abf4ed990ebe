/*
 * Keeps one stored answer to whether the user is past the first steps. It starts as null;
 * recogniseFormerUser turns null into true or false by looking for notes, and the 'complete'
 * operation sets it to true later. The namespace is core-only, so windows finish the steps through
 * that operation and not by writing the setting.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import type { Core } from '#main/foundation/room.ts';
import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    /** The first steps with Orvo; null until the first start that knows of them has decided. */
    onboarding: { isComplete: boolean | null };
  }
}

export const ONBOARDING: NamespaceOptions<'onboarding'> = {
  name: 'onboarding',
  isCoreOnly: true,
  defaults: { isComplete: null },
};

/**
 * Compares with true, so an undecided null counts as not complete.
 */
export const isOnboardingComplete = (): boolean => settingsStorage.get('onboarding', 'isComplete') === true;

export function setupOnboardingHandlers(): void {
  createDomainHandlers('onboarding', {
    complete() {
      // The store can refuse a write by returning false; throwing passes that on to the page.
      if (!settingsStorage.set('onboarding', 'isComplete', true))
        throw new Error('The end of the onboarding could not be stored');
    },
  });
}

/** Whoever has notes from before there were any first steps knows Orvo. */
export async function recogniseFormerUser({ accounts }: Pick<Core, 'accounts'>): Promise<void> {
  // A stored false is a decision too. If a query below throws, nothing is stored and the next call
  // asks again.
  if (settingsStorage.get('onboarding', 'isComplete') !== null) return;
  // Fetches the data store inside the function, since the same function runs under two accounts.
  const hasNotes = async () =>
    (await captureDataStore().getOptional('SELECT 1 FROM lecture_notes LIMIT 1')) !== null;
  // Notes kept without an account are looked up when the selected one has none.
  const isFormerUser = (await accounts.runSelected(hasNotes)) || (await accounts.run(null, hasNotes));
  settingsStorage.set('onboarding', 'isComplete', isFormerUser);
}
