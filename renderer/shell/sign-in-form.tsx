import { useEffect, useState } from 'react';
import { LoginFormHost } from '#renderer/accounts/sign-in/login-form-host.tsx';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { useOpening } from '#renderer/onboarding/intro-cards/use-opening.ts';

const SHOW_DELAY_MS = 500;

/**
 * The form opens at once for whoever asks for it. When a session has ended nobody has: it would take the keyboard from who
 * is typing, and cover the button that ends a recording.
 */
export function SignInForm() {
  const { requestLoginForm, loginNotice } = useUser();
  const isUnasked = requestLoginForm && loginNotice?.kind === 'sessionExpired';
  const [isDue, setDue] = useState(false);
  useOpening(isUnasked && !isDue, SHOW_DELAY_MS, () => setDue(true));
  useEffect(() => {
    if (!isUnasked) setDue(false);
  }, [isUnasked]);
  return <LoginFormHost isHeldBack={isUnasked && !isDue} />;
}
