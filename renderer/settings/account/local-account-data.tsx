/*
 * Lists the accounts that have data on this device and removes that of one at a time, for accounts
 * without a session. The list comes from the shared accounts query, which is read again after
 * every attempt. What was removed here is also remembered in `removedIds`, so that its row stays
 * and reads as completed instead of vanishing under the pointer.
 */
import { useIsMutating, useMutation, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { accountsRead } from '#renderer/accounts/accounts-read.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { dismissToast, showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { hasCode } from '#shared/coded-error.ts';

/** One at a time, also when the section was left meanwhile. */
const REMOVAL = ['remove-local-account-data'];
/**
 * Gives the failure message a fixed id, by which the next attempt can dismiss it.
 */
const FAILURE = { id: 'local-account-data' };

/** What accounts keep on this device; that of those who have signed out can go. */
export function LocalAccountDataSection() {
  const { t } = useTranslation('common');
  // Reads the list each time the section is shown, even if the cached one still counts as fresh.
  const { data } = useQuery({ ...accountsRead, refetchOnMount: 'always' });
  // After leaving and coming back, `removal` is a new, idle object, but this count still includes
  // the running one and keeps all the buttons disabled.
  const isRemoving = useIsMutating({ mutationKey: REMOVAL }) > 0;
  const [removedIds, setRemovedIds] = useState<ReadonlySet<string>>(new Set());
  const removal = useMutation({
    mutationKey: REMOVAL,
    onMutate: () => dismissToast(FAILURE.id),
    mutationFn: (accountId: string) => api.accounts.removeLocalData(accountId),
    onSuccess: (isRemoved, accountId) => {
      // False is not an error: there is no message and no completed row, but the list is still
      // read again.
      if (!isRemoved) return;
      setRemovedIds((others) => new Set([...others, accountId]));
      showSuccessToast(t('localAccountData.removed'));
    },
    onError: (error) => {
      console.error("[Settings] An account's data stays on this device:", error);
      const isUnsent = hasCode(error, 'local_data_unapplied');
      showErrorToast(t(isUnsent ? 'localAccountDataUnsent' : 'localAccountData.failed'), FAILURE);
    },
    // The promise is returned, so the removal counts as running, and the buttons stay disabled,
    // until the list is up to date.
    onSettled: () => reads.invalidateQueries(accountsRead),
  });
  // Of three accounts, one present, one removed just now and one marked as removed before the
  // section was opened, the first two are shown.
  const accounts = (data?.accounts ?? []).filter(({ id, isRemoved }) => !isRemoved || removedIds.has(id));
  if (accounts.length === 0) return null;
  return (
    <section aria-labelledby="local-account-data" className="py-4">
      <h4 id="local-account-data" className="font-medium text-sm">
        {t('localAccountData.title')}
      </h4>
      <p className="mt-0.5 text-muted-foreground text-xs">{t('localAccountData.description')}</p>
      <ul className="mt-3 grid gap-2">
        {accounts.map(({ id, email, hasSession, isRemoved = false }) => (
          <li key={id} className="flex items-center justify-between gap-8">
            <span className="wrap-anywhere min-w-0 text-sm">{email}</span>
            <Button
              variant="outline"
              size="sm"
              disabled={hasSession || isRemoving || isRemoved}
              aria-label={`${t(isRemoved ? 'completed' : 'localAccountData.action')}: ${email}`}
              onClick={() => removal.mutate(id)}
            >
              {removal.isPending && removal.variables === id && <Spinner />}
              {t(isRemoved ? 'completed' : 'localAccountData.action')}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
