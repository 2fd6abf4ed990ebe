import { useEffect, useRef } from 'react';
import { api } from '#bridge/client/window.ts';
import { STEP_TITLE_ID } from './stage/step-parts.tsx';
import { type OnboardingStep, STEPS } from './steps.tsx';
import { setOnboardingCompletedInStorage } from './use-onboarding.ts';

/** Shows the current step, and finds the one after it. */
export function OnboardingFlow({
  currentStep,
  onStepChange,
  onComplete,
}: {
  currentStep: OnboardingStep;
  onStepChange(step: OnboardingStep): void;
  onComplete(): void;
}) {
  /** Which step has ended already: a second press while the next one is looked up would skip it. */
  const ended = useRef<OnboardingStep | null>(null);
  useEffect(() => {
    if (ended.current !== currentStep) ended.current = null;
  }, [currentStep]);

  const finish = async () => {
    try {
      setOnboardingCompletedInStorage(true);
      await api.onboarding.complete();
      onComplete();
    } catch (error) {
      console.error('Failed to finish onboarding:', error);
      ended.current = null;
    }
  };
  const { Screen, next } = STEPS[currentStep];
  const leave = async (isSignedIn = false) => {
    if (ended.current === currentStep) return;
    ended.current = currentStep;
    const step = await next(isSignedIn);
    if (step) onStepChange(step);
    else await finish();
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: no fields that belong together, but a step with its name
    <div
      key={currentStep}
      role="group"
      aria-labelledby={STEP_TITLE_ID}
      data-step={currentStep}
      // With room for the ring around what has the focus.
      className="-m-1 flex min-h-0 flex-1 flex-col overflow-y-auto p-1"
    >
      <Screen onComplete={(isSignedIn) => void leave(isSignedIn)} />
    </div>
  );
}
