/*
 * Asks for confirmation before a note is deleted, passing the open state and callbacks straight to
 * the shared dialog, with the confirm button focused.
 */
import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';

export function DeleteNoteDialog(props: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onConfirm: () => void;
}) {
  const { t } = useTranslation('sidebar');
  return (
    <ConfirmDialog
      {...props}
      title={t('deleteNoteConfirmTitle')}
      description={t('deleteNoteConfirmDescription')}
      confirmLabel={t('delete')}
      variant="destructive"
      autoFocusConfirm
    />
  );
}
