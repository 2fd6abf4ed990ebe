/*
 * Draws nothing itself: it listens to three kinds of automation events for as long as it is
 * mounted and turns them into toasts. Finished runs, offers to run again and notices of repeated
 * failure each have their own handler and duration. The buttons in the toasts lead to the
 * automation window, to the result of a run, or straight to a call that resends or turns off.
 */
import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import type { AutomationFailingNotice, AutomationResendOffer } from '#bridge/contract/automations.ts';
import { useAutomationsNav } from '#renderer/foundation/navigation/automations-nav.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { dismissToast, showToast, showToastWithAction } from '#renderer/kit/toast.tsx';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { runResult } from '../runs/run-result.ts';
import { useOpenRunResult } from './use-open-run-result.ts';

const DONE_MS = 4000;
/** There is something to open. */
const RESULT_MS = 8000;
const FAILED_MS = 10_000;
/** They ask something, and come only once. */
const RESEND_OFFER_MS = 20_000;
const FAILING_NOTICE_MS = 20_000;

/**
 * Built in one place because the toast is shown under this id and dismissed by it elsewhere.
 */
const failingToast = (automationId: string) => `automation-failing-${automationId}`;

/** Tells what automations do by themselves. Whoever runs one sees for themselves how it goes. */
export function AutomationRunNotices() {
  const { t } = useTranslation('common');
  const client = useAccountDataApi();
  const { open } = useAutomationsNav();
  const openResult = useOpenRunResult();
  const fix = (automationId: string) => {
    // The window says the same, and more.
    dismissToast(failingToast(automationId));
    open({ kind: 'automation', id: automationId });
  };

  // As an effect event it reads the current texts and callbacks, though the subscription is made
  // only once per client.
  const tellOfRun = useEffectEvent((run: AutomationRun) => {
    const { id, automationId, automationName: name, source, status, sentNothing } = run;
    // Comes before the look at the status, so a test run or one that sent nothing stays silent
    // even if it failed.
    if (source === 'test' || sentNothing) return;
    // Made from the run's id, so two runs of one automation don't share a toast.
    const toastId = `automation-run-${id}`;
    if (status === 'failed') {
      showToastWithAction(
        t('automationRunFailedToast', { name }),
        t('automationFix'),
        () => fix(automationId),
        { id: toastId, duration: FAILED_MS },
      );
    }
    // Ends the failed case too, which has shown its toast by now. Runs that are still going or
    // were interrupted get none.
    if (status !== 'success') return;
    const result = runResult(run);
    const message = t('automationRunDoneToast', { name });
    // Without a page or note to open there is no button, and the toast goes sooner.
    if (!result) return showToast(message, { id: toastId, duration: DONE_MS });
    showToastWithAction(message, t('automationOpenResult'), () => openResult(result), {
      id: toastId,
      duration: RESULT_MS,
    });
  });
  // The id joins automation and note, so offers for two notes of the same automation stay apart.
  const offerResend = useEffectEvent(({ automationId, automationName, noteId }: AutomationResendOffer) =>
    showToastWithAction(
      t('automationResendOffer', { name: automationName }),
      t('automationResend'),
      () =>
        void client.automations
          .resend(automationId, noteId)
          .catch((error) => console.error('Running an automation again failed:', error)),
      { id: `automation-resend-${automationId}-${noteId}`, duration: RESEND_OFFER_MS },
    ),
  );
  const tellOfFailing = useEffectEvent(
    ({ automationId, automationName: name, turnedOff }: AutomationFailingNotice) =>
      showToastWithAction(
        t(turnedOff ? 'automationTurnedOffFailing' : 'automationFailingAsk', { name }),
        t(turnedOff ? 'automationFix' : 'automationTurnOff'),
        () => {
          // An automation that is already off can only be opened for mending; one that still runs
          // can be turned off from here. The button's label follows the same flag.
          if (turnedOff) return fix(automationId);
          client.automations
            .turnOff(automationId)
            .catch((error) => console.error('Turning an automation off failed:', error));
        },
        { id: failingToast(automationId), duration: FAILING_NOTICE_MS },
      ),
  );

  useEffect(() => {
    const { automations } = client;
    const stops = [
      automations.onRunChanged((run) => tellOfRun(run)),
      automations.onResendOffer((offer) => offerResend(offer)),
      automations.onFailing((notice) => tellOfFailing(notice)),
    ];
    // Each subscription returns its own stop function. Without these calls a new client would add
    // listeners to the old ones, and events would be told twice.
    return () => {
      for (const stop of stops) stop();
    };
  }, [client]);
  return null;
}
