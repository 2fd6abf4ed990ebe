import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { ModelInfo } from '#bridge/contract/speech.ts';
import { showToastWithAction } from '#renderer/kit/toast.tsx';
import { getOnboardingCompletedFromStorage } from '#renderer/onboarding/use-onboarding.ts';

/** Looks once, at the start, for installed models that have a new form, and tells of one that turned out damaged. */
export function useModelMigration() {
  const { t } = useTranslation('common');
  const [pendingMigrations, setPendingMigrations] = useState<ModelInfo[]>([]);
  const [isMigrationOpen, setIsMigrationOpen] = useState(false);

  const offer = useCallback(async () => {
    try {
      const pending = await api.models.getPendingMigrations();
      if (pending.length === 0) return;
      setPendingMigrations(pending);
      setIsMigrationOpen(true);
    } catch (error) {
      console.error('Failed to check model migrations:', error);
    }
  }, []);

  useEffect(() => {
    if (getOnboardingCompletedFromStorage()) void offer();
  }, [offer]);

  useEffect(() => {
    // The core keeps the notice until a window has taken it.
    const tell = async () => {
      const notice = await api.models.takeDamagedNotice().catch(() => null);
      if (!notice) return;
      showToastWithAction(t('modelMigration.damaged'), t('modelMigration.downloadNow'), () => void offer());
    };
    void tell();
    return api.models.onDamaged(() => void tell());
  }, [offer, t]);

  return { pendingMigrations, isMigrationOpen, setIsMigrationOpen };
}
