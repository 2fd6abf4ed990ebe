import { Check, X } from 'lucide-react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { stepResultText } from '#shared/automations/run-texts.ts';
import { useFlow } from '../flow.ts';

/** How a step went in the run that is shown on the program. */
export function RunBadge({ stepId }: { stepId: string }) {
  const t = useTextLookup('common');
  const { run, steps } = useFlow();
  if (!run) return null;
  const state = run.state(stepId);
  const result = run.result(stepId);
  if (state === 'running') return <Spinner className="size-3.5 shrink-0 text-muted-foreground" />;
  if (state === 'notRun') return <Words text={t('automationFlowRunNotRun')} />;
  if (state === 'skipped') return <Words text={t('automationFlowRunSkipped')} />;
  if (state === 'failed') {
    const text = (result && stepResultText(result, t)) ?? t('automationStatusFailed');
    return (
      <span title={text} className="flex min-w-0 max-w-48 items-center gap-1 text-destructive text-xs">
        <X aria-hidden className="size-3.5 shrink-0" />
        <span className="truncate">{text}</span>
      </span>
    );
  }
  if (steps.get(stepId)?.kind === 'filter' && result?.output === 'no') {
    return <Words text={t('automationFlowRunNotMet')} />;
  }
  return (
    <Check role="img" aria-label={t('automationStatusDone')} className="size-3.5 shrink-0 text-success" />
  );
}

const Words = ({ text }: { text: string }) => (
  <span className="shrink-0 text-muted-foreground text-xs">{text}</span>
);
