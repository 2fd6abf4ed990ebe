/*
 * Draws a notice with a sign-in button while the accounts query lists signed-out stores and the
 * cloud service is present. The button passes a notice of the same kind to the sign-in form, which
 * then explains why it is open.
 */
import { useQuery } from '@tanstack/react-query';
import { LogIn } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { Button } from '#renderer/kit/button.tsx';
import { accountsRead } from './accounts-read.ts';

/** Says where notes are that nobody sees any more: their account was signed out without its user's doing. */
export function SignedOutStoresNotice() {
  const { t } = useTranslation('sidebar');
  const { openLoginForm } = useUser();
  const { data, isError } = useQuery(accountsRead);
  // Until the query has answered the list is empty, so nothing flashes up.
  const stores = data?.signedOutStores ?? [];
  // A failed refetch can leave older data behind; `isError` hides the notice even then.
  if (isError || stores.length === 0 || !bootstrap.services.has('cloud')) return null;
  // Stores without an address drop out, as an empty array flattens to nothing: three stores, one
  // of them without an address, give two entries.
  const emails = stores.flatMap(({ email }) => email ?? []);
  return (
    <div role="status" className="grid gap-2 rounded-lg border bg-background p-2.5 text-xs">
      <p>{t('accounts.signedOutStores')}</p>
      {emails.length > 0 && (
        <ul className="text-muted-foreground">
          {emails.map((email) => (
            <li key={email} className="truncate" title={email}>
              {email}
            </li>
          ))}
        </ul>
      )}
      <Button
        variant="outline"
        size="sm"
        className="w-full"
        onClick={appOnly(() => openLoginForm(undefined, { kind: 'signedOutStores' }))}
      >
        <LogIn aria-hidden />
        {t('login')}
      </Button>
    </div>
  );
}
