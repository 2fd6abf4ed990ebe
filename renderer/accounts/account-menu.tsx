import { useQuery } from '@tanstack/react-query';
import { CircleUser, LogOut, Monitor, Plus, TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { SidebarMenuButton } from '#renderer/kit/sidebar.tsx';
import { showErrorToast, showToast } from '#renderer/kit/toast.tsx';
import { signOutErrorText } from '#shared/accounts/account-errors.ts';
import { accountsRead } from './accounts-read.ts';

const DEVICE = 'device';
const keyOf = (accountId: string | null) => (accountId === null ? DEVICE : `account:${accountId}`);

/** Whose notes are on screen, and the way to others. */
export function AccountMenu() {
  const { t } = useTranslation('sidebar');
  const { openLoginForm } = useUser();
  const { navigate } = useNavigation();
  const signOut = useSignOut();
  const { data } = useQuery(accountsRead);
  if (!data) return null;

  const { selectedAccountId, signedOutStores } = data;
  const signedIn = data.accounts.filter(({ hasSession }) => hasSession);
  const shown = data.accounts.find(({ id }) => id === selectedAccountId);
  const show = (key: string) => {
    const accountId = signedIn.find(({ id }) => keyOf(id) === key)?.id ?? null;
    if (accountId !== selectedAccountId) navigate({ ...ROOT_HOME, accountId });
  };
  const signIn = () =>
    openLoginForm(undefined, signedOutStores.length > 0 ? { kind: 'signedOutStores' } : undefined);

  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <SidebarMenuButton>
          {shown ? (
            <CircleUser aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
          ) : (
            <Monitor aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
          )}
          <span className="truncate">{shown?.email ?? t('accounts.thisDevice')}</span>
        </SidebarMenuButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="start" className="min-w-56 max-w-80">
        <DropdownMenuRadioGroup value={keyOf(selectedAccountId)} onValueChange={show}>
          {signedIn.map(({ id, email, isUnopened }) => (
            <DropdownMenuRadioItem key={id} value={keyOf(id)}>
              <span className="min-w-0">
                <span className="wrap-anywhere block">{email}</span>
                {isUnopened && (
                  <span className="flex items-center gap-1 text-muted-foreground text-xs">
                    <TriangleAlert aria-hidden className="size-3" />
                    {t('accounts.loadError')}
                  </span>
                )}
              </span>
            </DropdownMenuRadioItem>
          ))}
          <DropdownMenuRadioItem value={DEVICE}>{t('accounts.thisDevice')}</DropdownMenuRadioItem>
        </DropdownMenuRadioGroup>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={signIn}>
          <Plus aria-hidden />
          {t(signedIn.length > 0 ? 'accounts.addAccount' : 'loginAndSignup')}
        </DropdownMenuItem>
        {shown?.hasSession && (
          <DropdownMenuItem onSelect={() => void signOut()}>
            <LogOut aria-hidden />
            {t('logout')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function useSignOut(): () => Promise<void> {
  const { t } = useTranslation('common');
  const lookup = useTextLookup('sidebar');
  const { refreshUser } = useUser();
  return async () => {
    try {
      const result = await api.auth.signOut();
      if (!result.success) {
        if (result.errorCode === 'recording_active') showErrorToast(signOutErrorText(result.error, lookup));
        return;
      }
      await refreshUser();
      if (result.serverRevocationPending) showToast(t('signOutServerPending'));
    } catch (error) {
      console.error('Failed to sign out:', error);
      showErrorToast(signOutErrorText(String(error), lookup));
    }
  };
}
