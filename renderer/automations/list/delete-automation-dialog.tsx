/*
 * Asks for confirmation before deleting an automation, with the `automation` prop as both the
 * subject and the open state. The caller closes it by clearing that prop in `onClose`.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { ConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import type { Automation } from '#shared/automations/runs.ts';

/** Asks before an automation goes; open while there is one. */
export function DeleteAutomationDialog({
  automation,
  onClose,
}: {
  automation: Automation | undefined;
  onClose: () => void;
}) {
  const { t } = useTranslation('common');
  const client = useAccountDataApi();
  // Its name stays while the dialog fades.
  const last = useRef(automation);
  // Only a defined value is stored, so after the prop is cleared the title still reads the
  // previous name.
  if (automation) last.current = automation;
  return (
    <ConfirmDialog
      open={automation !== undefined}
      variant="destructive"
      title={t('automationDeleteTitle', { name: last.current?.name ?? '' })}
      description={t('automationDeleteDescription')}
      confirmLabel={t('delete')}
      onConfirm={() => {
        // A click during the fade finds no automation and does nothing.
        if (!automation) return;
        // Not awaited: a failure is only logged.
        client.automations
          .delete(automation.id)
          .catch((error) => console.error('Deleting an automation failed:', error));
      }}
      onOpenChange={(isOpen) => !isOpen && onClose()}
    />
  );
}
