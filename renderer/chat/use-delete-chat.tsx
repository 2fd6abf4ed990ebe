/*
 * Gives a component a function that deletes a chat, and the dialog in which that function asks
 * first. Asking, deleting and telling the outcome by a toast follow in that order; a refusal ends
 * it before anything is deleted.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { useGlobalChat } from './state/global-chat.tsx';

/** Deletes a chat once the user has agreed. The dialog is to be drawn beside what asks for it. */
export function useDeleteChat(): [remove: (sessionId: string) => Promise<void>, dialog: ReactNode] {
  const { t } = useTranslation(['chat', 'transcript']);
  const { deleteSession } = useGlobalChat();
  const { confirm, confirmDialog } = useConfirmDialog();
  const remove = async (sessionId: string) => {
    const isWanted = await confirm({
      title: t('deleteConfirm'),
      description: t('deleteConfirmDescription'),
      confirmLabel: t('delete'),
      variant: 'destructive',
    });
    if (!isWanted) return;
    try {
      await deleteSession(sessionId);
      showSuccessToast(t('transcript:sessionDeleted'));
    } catch (error) {
      // The error ends here, so the promise resolves after a failed deletion just as after a
      // success or a refusal.
      console.error('[Chat] A chat could not be deleted:', error);
      showErrorToast(t('deleteChatFailed'));
    }
  };
  return [remove, confirmDialog];
}
