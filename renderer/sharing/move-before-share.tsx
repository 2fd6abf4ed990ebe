/*
 * Lets the user move a note or folder that lives on this device into an account, as a step before
 * sharing it. `offerMove` asks first and stops on a refusal; otherwise it opens the transfer
 * dialog, directly or by way of the login form. The caller has to draw `moveConfirmation`, or the
 * question has no place to appear.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { openTransferDialog } from '#renderer/accounts/transfer/open-transfer.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';

interface OnDevice {
  originalId: string;
  type: 'note' | 'folder';
  name: string;
}

/** What is only on this device can't be shared from there: it moves into an account first, if the user likes. */
export function useMoveBeforeShare(): {
  offerMove: (source: OnDevice) => Promise<void>;
  moveConfirmation: ReactNode;
} {
  const { t } = useTranslation('share');
  const { t: tSidebar } = useTranslation('sidebar');
  const { openLoginForm } = useUser();
  const { confirm, confirmDialog } = useConfirmDialog();
  return {
    async offerMove({ originalId: id, type: kind, name }) {
      const isWanted = await confirm({
        title: t('deviceShareTitle'),
        description: t('deviceShareDescription'),
        confirmLabel: tSidebar('transfer.title'),
      });
      if (!isWanted) return;
      const move = () => openTransferDialog({ accountId: null, kind, id, name });
      // Looked up after the answer, so a refusal costs no request. One account with a session is
      // enough; without one the login form receives `move` as its argument.
      const { accounts } = await api.accounts.list();
      if (accounts.some(({ hasSession }) => hasSession)) move();
      else openLoginForm(move);
    },
    moveConfirmation: confirmDialog,
  };
}
