import { useTranslation } from 'react-i18next';
import {
  AUTOMATION_TRIGGERS,
  type AutomationProgram,
  type AutomationStep,
  type AutomationTrigger,
  innerSteps,
} from '#shared/automations/program.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';

export interface ProgramBlocksProps {
  trigger: AutomationTrigger;
  program: AutomationProgram;
  /** Takes every changed program that holds together. Without it the steps are only read. */
  onChange?: (program: AutomationProgram) => void;
  onTriggerChange?: (trigger: AutomationTrigger) => void;
  /** Shown on the steps: how each went. */
  run?: AutomationRun | undefined;
}

/** When an automation runs and what it does, step by step. */
export function ProgramBlocks({ trigger, program }: ProgramBlocksProps) {
  const { t } = useTranslation('common');
  return (
    <div className="flex flex-col gap-2 text-sm">
      <p>{t(AUTOMATION_TRIGGERS[trigger].labelKey)}</p>
      <StepList steps={program.steps} />
    </div>
  );
}

function StepList({ steps }: { steps: readonly AutomationStep[] }) {
  return (
    <ol className="flex flex-col gap-2 pl-4">
      {steps.map((step) => (
        <li key={step.id}>
          {step.label}
          <StepList steps={innerSteps(step)} />
        </li>
      ))}
    </ol>
  );
}
