/*
 * Gives a function that signs out one account by its id and reports the outcome in toasts. A
 * refusal or an error doesn't reject its promise, so a caller can't tell from it whether the
 * account is gone.
 */
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { showErrorToast, showToast } from '#renderer/kit/toast.tsx';
import { signOutErrorText } from '#shared/accounts/account-errors.ts';

/** Of any signed-in account, without showing it first. */
export function useSignOut(): (accountId: string) => Promise<void> {
  const { t } = useTranslation('common');
  const lookup = useTextLookup('sidebar');
  const { refreshUser } = useUser();
  return async (accountId) => {
    try {
      const result = await api.auth.signOut(accountId);
      if (!result.success) {
        // Of the refusals only `recording_active` is shown.
        if (result.errorCode === 'recording_active') showErrorToast(signOutErrorText(result.error, lookup));
        return;
      }
      // Awaited first, so the message about the server comes once the user data has been
      // refreshed.
      await refreshUser();
      if (result.serverRevocationPending) showToast(t('signOutServerPending'));
    } catch (error) {
      console.error('Failed to sign out:', error);
      showErrorToast(signOutErrorText(String(error), lookup));
    }
  };
}
