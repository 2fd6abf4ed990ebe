/*
 * Shows a saved automation with its name and switch, its present problem, its steps and its runs.
 * The runs are picked out of `data`; the first of them tells both `Fix` and the builder whether
 * something went wrong. A new name or a turn of the switch is passed on at once, while changed
 * steps go through the builder, which gets `onDone` as its `onSaved`.
 */
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { DialogDescription, DialogTitle } from '#renderer/kit/dialog.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { AutomationBuilder } from '../builder/automation-builder.tsx';
import { EditableText } from '../editor/editable-text.tsx';
import type { AutomationsData } from '../reads/use-automations-data.ts';
import { stoppedShort } from '../runs/run-facts.ts';
import { useRetryRun } from '../runs/use-retry-run.ts';
import { Fix } from './fix.tsx';
import { RecentRuns } from './recent-runs.tsx';

/** One saved automation: what is wrong with it, its steps, and what it did. It is changed in the way it was made. */
export function AutomationDetail({
  automation,
  data,
  onDone,
}: {
  automation: Automation;
  data: AutomationsData;
  onDone: () => void;
}) {
  const { t } = useTranslation('common');
  const client = useAccountDataApi();
  // A missing `offForFailing` counts as false. The builder gets `enabled || offForFailing`: one
  // turned off for failing goes in as on, one turned off by hand stays off.
  const { id, name, enabled, offForFailing = false, trigger, scope, program } = automation;
  const runs = data.runs.filter(({ automationId }) => automationId === id);
  // The first one is taken for the latest, so `data.runs` has to come newest first. Undefined when
  // it never ran.
  const [last] = runs;
  const toggle = (isOn: boolean) => void data.toggle(automation, isOn);
  // Saves the whole automation with only the name exchanged. A failure is logged and not shown.
  const rename = (changed: string) => {
    client.automations
      .save({ ...automation, name: changed })
      .catch((error) => console.error('Renaming the automation failed:', error));
  };
  // The hook's dialog has to be drawn too, which happens at the end below.
  const [retryRun, retryDialog] = useRetryRun();
  // Serves both `Fix` and `RecentRuns`. It catches the rejection itself, so neither has to wait
  // for it or handle it.
  const retry = (run: AutomationRun) => {
    retryRun(run).catch((error) => {
      console.error('Running the automation again failed:', error);
      showErrorToast(t('automationTestSendFailed'));
    });
  };
  // The builder's key is made of text, so a fresh `automation` object with equal trigger and
  // program keeps the builder and its state. A changed one mounts it anew, and what it held is
  // gone.
  return (
    <>
      <DialogTitle className="sr-only">{name}</DialogTitle>
      <DialogDescription className="sr-only">{t('automationBuilderEditHint')}</DialogDescription>
      <header className="flex items-center gap-3 border-b py-3 pr-12 pl-5">
        <div className="min-w-0 flex-1">
          <EditableText value={name} className="font-semibold text-base" onChange={rename} />
        </div>
        <Switch aria-label={name} checked={enabled} onCheckedChange={toggle} />
      </header>
      <Fix
        automation={automation}
        last={last}
        connected={data.connected}
        onTurnOn={() => toggle(true)}
        onRetry={retry}
      />
      <AutomationBuilder
        // Steps that were changed elsewhere take the place of those here; a name or the switch leaves them alone.
        key={JSON.stringify([trigger, program])}
        draft={data.chatOf(id)}
        context={{ scope }}
        editing={{
          id,
          // Whoever mends what was turned off for failing wants it on again.
          enabled: enabled || offForFailing,
          automation: { name, trigger, program, summary: '' },
        }}
        failedRun={last && stoppedShort(last) ? last : undefined}
        flowBelow={<RecentRuns runs={runs} automation={automation} onRetry={retry} />}
        onSaved={onDone}
      />
      {retryDialog}
    </>
  );
}
