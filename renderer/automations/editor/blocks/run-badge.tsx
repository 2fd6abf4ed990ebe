/*
 * Shows how a step fared in the run laid over the program, as a small badge and, for failures, a
 * text with more room. Both look the step up in the flow's run by its id and draw nothing without
 * a run. A failed step gets only the text.
 */
import { Check, X } from 'lucide-react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { stepResultText } from '#shared/automations/run-texts.ts';
import { useFlow } from '../flow.ts';

/** How a step went in the run that is shown on the program. */
export function RunBadge({ stepId }: { stepId: string }) {
  const t = useTextLookup('common');
  const { run, steps } = useFlow();
  const state = run?.state(stepId);
  if (!run || state === 'failed') return null;
  const result = run.result(stepId);
  if (state === 'running') return <Spinner className="size-3.5 shrink-0 text-muted-foreground" />;
  if (state === 'notRun') return <Words text={t('automationFlowRunNotRun')} />;
  if (state === 'skipped') return <Words text={t('automationFlowRunSkipped')} />;
  // Such a filter did its work, so without this case it would fall through to the check mark.
  if (steps.get(stepId)?.kind === 'filter' && result?.output === 'no') {
    return <Words text={t('automationFlowRunNotMet')} />;
  }
  // Reached by whatever state isn't handled above, so a newly added state would count as done
  // until it gets its own case.
  return (
    <Check role="img" aria-label={t('automationStatusDone')} className="size-3.5 shrink-0 text-success" />
  );
}

/** Below the step: there is room to say why. */
export function RunFailure({ stepId }: { stepId: string }) {
  const t = useTextLookup('common');
  const { run } = useFlow();
  if (run?.state(stepId) !== 'failed') return null;
  // The general failure text stands in when there is no result, or when the result yields null or
  // undefined as its text.
  const result = run.result(stepId);
  return (
    <p className="flex items-start gap-1 py-1 text-destructive text-xs">
      <X aria-hidden className="mt-px size-3.5 shrink-0" />
      <span className="line-clamp-3 wrap-anywhere">
        {(result && stepResultText(result, t)) ?? t('automationStatusFailed')}
      </span>
    </p>
  );
}

const Words = ({ text }: { text: string }) => (
  <span className="shrink-0 text-muted-foreground text-xs">{text}</span>
);
