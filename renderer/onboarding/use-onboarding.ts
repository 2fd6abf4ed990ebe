import { useEffect, useState } from 'react';
import { api, bootstrap } from '#bridge/client/window.ts';

const ONBOARDING_COMPLETED_KEY = 'onboarding-completed';
/** The last step is done by the dialog, and a model may be installed in the background. */
const CHECK_AGAIN_MS = 500;

/** Whether the user has gone through the first steps with Orvo: the core knows it from the start, this page since. */
export function getOnboardingCompletedFromStorage(): boolean {
  return bootstrap.isOnboardingComplete || localStorage.getItem(ONBOARDING_COMPLETED_KEY) === 'true';
}

export function setOnboardingCompletedInStorage(isCompleted: boolean): void {
  localStorage.setItem(ONBOARDING_COMPLETED_KEY, String(isCompleted));
}

/** Where speech is written down in the cloud alone there is no model to install. */
function hasRequiredModel(areSpeechModelsInstalled: boolean): boolean {
  return areSpeechModelsInstalled || (bootstrap.platform === 'darwin' && bootstrap.arch === 'x64');
}

const isComplete = async (): Promise<boolean> =>
  hasRequiredModel(await api.models.areSpeechInstalled()) && getOnboardingCompletedFromStorage();

/** Keeps the first steps open until they are done and speech can be written down. */
export function useOnboarding() {
  const [isOnboardingOpen, setIsOnboardingOpen] = useState(false);
  const [hasCompletedOnboarding, setHasCompletedOnboarding] = useState(true);
  const [hasCheckedOnboarding, setHasCheckedOnboarding] = useState(false);

  useEffect(() => {
    let isGone = false;
    isComplete()
      .catch((error) => {
        console.error('Failed to check onboarding status:', error);
        return false;
      })
      .then((completed) => {
        if (isGone) return;
        setHasCompletedOnboarding(completed);
        setIsOnboardingOpen(!completed);
        setHasCheckedOnboarding(true);
      });
    return () => {
      isGone = true;
    };
  }, []);

  useEffect(() => {
    if (hasCompletedOnboarding) return;
    let isGone = false;
    const timer = setInterval(() => {
      isComplete()
        .then((completed) => {
          if (isGone || !completed) return;
          setHasCompletedOnboarding(true);
          setIsOnboardingOpen(false);
        })
        .catch((error) => console.error('Failed to check onboarding completion:', error));
    }, CHECK_AGAIN_MS);
    return () => {
      isGone = true;
      clearInterval(timer);
    };
  }, [hasCompletedOnboarding]);

  return { isOnboardingOpen, hasCompletedOnboarding, hasCheckedOnboarding, setIsOnboardingOpen };
}
