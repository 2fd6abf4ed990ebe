const ONBOARDING_COMPLETED_KEY = 'onboarding-completed';

/** Whether the user has gone through the first steps with Orvo, in this profile of the browser. */
export function getOnboardingCompletedFromStorage(): boolean {
  return localStorage.getItem(ONBOARDING_COMPLETED_KEY) === 'true';
}
