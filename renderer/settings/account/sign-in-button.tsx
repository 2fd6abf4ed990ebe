import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { accountsRead } from '#renderer/accounts/accounts-read.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import type { SectionProps } from '../sections.ts';

/** From the settings, which it closes, to the login form. */
export function SignInButton({ onClose }: SectionProps) {
  const { t } = useTranslation('sidebar');
  const { openLoginForm } = useUser();
  const { data } = useQuery(accountsRead);
  // The device's own notes may be on screen beside accounts that are signed in.
  const hasAccounts = data?.accounts.some(({ hasSession }) => hasSession);
  const hasSignedOutStores = (data?.signedOutStores.length ?? 0) > 0;
  return (
    <Button
      size="sm"
      className="justify-self-start"
      onClick={() => {
        onClose();
        openLoginForm(undefined, hasSignedOutStores ? { kind: 'signedOutStores' } : undefined);
      }}
    >
      {t(hasAccounts ? 'accounts.addAccount' : 'loginAndSignup')}
    </Button>
  );
}
