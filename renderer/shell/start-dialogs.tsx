import { lazy, Suspense, useState } from 'react';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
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

const RecordingShortcutIntro = lazy(async () => ({
  default: (await import('#renderer/onboarding/intro-cards/recording-shortcut-intro.tsx'))
    .RecordingShortcutIntro,
}));
const AgentAppsIntroDialog = lazy(async () => ({
  default: (await import('#renderer/onboarding/intro-cards/agent-apps-intro-dialog.tsx'))
    .AgentAppsIntroDialog,
}));

/** What opens by itself when Orvo has started: the first steps, the question about a model's new form, cards. */
export function StartDialogs() {
  const { isOnboardingOpen, setIsOnboardingOpen, hasCompletedOnboarding, hasCheckedOnboarding } =
    useOnboarding();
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
      <IntroCards blocked={!hasCheckedOnboarding || isOnboardingOpen || isMigrationOpen} />
    </Suspense>
  );
}

/** Mostly the user has seen them both, and nothing of them is loaded. */
function IntroCards({ blocked }: { blocked: boolean }) {
  const [isShortcutSeen] = useSettingsStorage('settings', 'recordingShortcutIntroSeen', true);
  const [areAppsSeen] = useSettingsStorage('settings', 'agentAppsIntroSeen', true);
  // A card counts as seen when it opens, and stays. Blocked ones are there already: what was seen when Orvo started decides
  // which of them comes.
  const [isNeeded, setIsNeeded] = useState(false);
  if (!isNeeded && !(isShortcutSeen && areAppsSeen)) setIsNeeded(true);
  if (!isNeeded) return null;
  return (
    <Suspense fallback={null}>
      <RecordingShortcutIntro blocked={blocked} />
      <AgentAppsIntroDialog blocked={blocked} />
    </Suspense>
  );
}
