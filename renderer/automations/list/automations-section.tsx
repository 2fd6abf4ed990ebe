/*
 * Holds back the list of automations until the user has loaded, then passes on whether anyone is
 * signed in.
 */
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { AllAutomations } from './all-automations.tsx';

/** In the settings. */
export function AutomationsSection() {
  const { user, isLoading } = useUser();
  return isLoading ? null : <AllAutomations signedIn={user !== null} />;
}
