/*
 * Turns a wish to switch cloud transcription on or off into a settings write, with a sign-in in
 * between when nobody is signed in.
 */
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { showToast } from '#renderer/kit/toast.tsx';
import { changeTranscriptionSettings } from './use-transcription-settings.ts';

/** Cloud transcription needs an account: whoever has none is asked to sign in first. */
export function useCloudTranscriptionSwitch(
  turnOn = () => changeTranscriptionSettings({ useTranscriptionApi: true }),
): (use: boolean) => void {
  const { t } = useTranslation('transcript');
  const { user, openLoginForm } = useUser();
  return (use) => {
    if (!use) return changeTranscriptionSettings({ useTranscriptionApi: false });
    if (user) return turnOn();
    showToast(t('cloudTranscriptionLoginRequired'));
    openLoginForm(async () => {
      // `user` is still the one from the click, so the session is asked anew; a login that didn't
      // succeed changes nothing.
      const { isAuthenticated } = await api.auth.getSession();
      if (isAuthenticated) turnOn();
    });
  };
}
