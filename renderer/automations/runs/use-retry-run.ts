/*
 * Gives a retry function together with the dialog it may open. The caller has to draw that dialog,
 * as the function waits for the answer given in it.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { allSteps } from '#shared/automations/program.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';

/** Carries on where a run ended; the user is asked first where that may send something twice. */
export function useRetryRun(): [retry: (run: AutomationRun) => Promise<void>, dialog: ReactNode] {
  const { t } = useTranslation('common');
  const { automations } = useAccountDataApi();
  const { confirm, confirmDialog } = useConfirmDialog();
  const retry = async ({ id, program, unsure = [] }: AutomationRun) => {
    // Labels of the unsure steps, in program order. With steps a, b, c and unsure [c, a] the
    // question names a, then c; without unsure steps nothing is asked.
    const steps = allSteps(program.steps).flatMap((step) => (unsure.includes(step.id) ? [step.label] : []));
    const isWanted =
      steps.length === 0 ||
      (await confirm({
        title: t('automationRetryAsk'),
        description: t('automationRetryUnsure', { steps: steps.join(', ') }),
        confirmLabel: t('automationRetry'),
      }));
    // A failing retry rejects the returned promise, so the caller has to handle it.
    if (isWanted) await automations.retry(id);
  };
  return [retry, confirmDialog];
}
