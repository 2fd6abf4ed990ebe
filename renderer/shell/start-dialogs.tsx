import { lazy, Suspense, useState } from 'react';
import type { OnboardingStep } from '#renderer/onboarding/steps.tsx';
import { getOnboardingCompletedFromStorage, useOnboarding } from '#renderer/onboarding/use-onboarding.ts';
import { useModelMigration } from './model-migration/use-model-migration.ts';

const loadOnboarding = () => import('#renderer/onboarding/onboarding-dialog.tsx');
const OnboardingDialog = lazy(async () => ({ default: (await loadOnboarding()).OnboardingDialog }));
// On its way before the core has answered: a new user sees nothing else first.
const isFirstUse = !getOnboardingCompletedFromStorage();
if (isFirstUse) void loadOnboarding();

const ModelMigrationDialog = lazy(async () => ({
  default: (await import('./model-migration/model-migration-dialog.tsx')).ModelMigrationDialog,
}));

/** What opens by itself when Orvo has started: the first steps, or the question about a model's new form. */
export function StartDialogs() {
  const { isOnboardingOpen, setIsOnboardingOpen, hasCompletedOnboarding } = useOnboarding();
  const { pendingMigrations, isMigrationOpen, setIsMigrationOpen } = useModelMigration();
  const [step, setStep] = useState<OnboardingStep>('tour');
  return (
    <Suspense fallback={null}>
      {(isFirstUse || isOnboardingOpen) && (
        <OnboardingDialog
          open={isOnboardingOpen}
          onOpenChange={setIsOnboardingOpen}
          hasCompletedOnboarding={hasCompletedOnboarding}
          currentStep={step}
          onStepChange={setStep}
        />
      )}
      {pendingMigrations.length > 0 && (
        <ModelMigrationDialog
          open={isMigrationOpen}
          onOpenChange={setIsMigrationOpen}
          pendingMigrations={pendingMigrations}
        />
      )}
    </Suspense>
  );
}
