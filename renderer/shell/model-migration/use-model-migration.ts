import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { ModelInfo } from '#bridge/contract/speech.ts';
import { getOnboardingCompletedFromStorage } from '../onboarding.ts';

/** Looks once, at the start, for installed models that have a new form. */
export function useModelMigration() {
  const [pendingMigrations, setPendingMigrations] = useState<ModelInfo[]>([]);
  const [isMigrationOpen, setIsMigrationOpen] = useState(false);
  useEffect(() => {
    if (!getOnboardingCompletedFromStorage()) return;
    let isGone = false;
    api.models
      .getPendingMigrations()
      .then((pending) => {
        if (isGone || pending.length === 0) return;
        setPendingMigrations(pending);
        setIsMigrationOpen(true);
      })
      .catch((error) => console.error('Failed to check model migrations:', error));
    return () => {
      isGone = true;
    };
  }, []);
  return { pendingMigrations, isMigrationOpen, setIsMigrationOpen };
}
