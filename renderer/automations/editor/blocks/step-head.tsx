/*
 * Lays out the first line of a step's block: the caller's grip, the icon, the step's words with
 * any failure beneath them, then the run badge and the menu. The caller passes only the step, the
 * grip and the words; run state and removal are fetched from the flow by the parts that need them.
 * The line is also the hover group that reveals the grip and the menu button.
 */
import { Ellipsis, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import type { AutomationStep } from '#shared/automations/program.ts';
import { useFlow } from '../flow.ts';
import { StepIcon } from '../palette/step-icon.tsx';
import { RunBadge, RunFailure } from './run-badge.tsx';

/** The first line of a step's block. Without a name of its own it is the step's label. */
export function StepHead({
  step,
  grip,
  children,
}: {
  step: AutomationStep;
  grip: ReactNode;
  children?: ReactNode;
}) {
  // Only the menu depends on this here. The badge and the failure text show whenever there is a
  // run, in a flow that can't be edited as well.
  const { editable } = useFlow();
  return (
    <div className="group/head flex min-w-0 items-start gap-1.5">
      {grip}
      <div className="flex min-w-0 flex-1 items-start gap-2">
        <span className="flex h-7 shrink-0 items-center">
          <StepIcon step={step} />
        </span>
        <div className="min-w-0 flex-1">
          {children ?? <p className="truncate text-sm leading-7">{step.label}</p>}
          <RunFailure stepId={step.id} />
        </div>
      </div>
      <div className="flex h-7 min-w-0 shrink-0 items-center gap-1">
        <RunBadge stepId={step.id} />
        {editable && <StepMenu step={step} />}
      </div>
    </div>
  );
}

/**
 * The button is transparent rather than absent, so it keeps its place and can be reached by
 * keyboard. It also stays visible while its menu is open, when the pointer has usually left the
 * line.
 */
function StepMenu({ step }: { step: AutomationStep }) {
  const { t } = useTranslation('common');
  const { remove } = useFlow();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('automationFlowMenu', { step: step.label })}
          className="size-6 text-muted-foreground opacity-0 focus-visible:opacity-100 group-hover/head:opacity-100 data-[state=open]:opacity-100"
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem variant="destructive" onSelect={() => remove(step.id)}>
          <Trash2 aria-hidden />
          {t('delete')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
