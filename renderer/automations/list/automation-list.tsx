/*
 * Lists unfinished drafts and then the account's automations, newest first by creation time.
 * Everything shown comes from the data passed in; the only state held here is which automation is
 * about to be deleted. Opening a row hands its element to the navigation along with the target.
 * Switching goes through the data's toggle, and a draft is deleted directly through the account's
 * API, whereas an automation goes through a dialog first.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAutomationsNav } from '#renderer/foundation/navigation/automations-nav.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useNow } from '#renderer/kit/use-now.ts';
import { AUTOMATION_TRIGGERS } from '#shared/automations/program.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { ago } from '#shared/texts/durations.ts';
import type { AutomationsData } from '../reads/use-automations-data.ts';
import { latestRuns } from '../runs/run-facts.ts';
import { automationProblem } from './automation-problem.ts';
import { DeleteAutomationDialog } from './delete-automation-dialog.tsx';
import { AutomationListRow, DraftRow } from './list-row.tsx';

/** What the user was about to make, and all automations of the account. */
export function AutomationList({ data }: { data: AutomationsData }) {
  const { t } = useTranslation('common');
  const say = useTextLookup('common');
  const now = useNow();
  const client = useAccountDataApi();
  const { open } = useAutomationsNav();
  // Set by a row's delete action and cleared when the dialog closes. While undefined, the dialog
  // has no automation to ask about.
  const [leaving, setLeaving] = useState<Automation>();
  const { automations, drafts, runs, connected, isLoaded, toggle } = data;
  const latest = latestRuns(runs);

  // Nothing is drawn before loading ends, so the text for an empty list can't flash up by mistake.
  // The hooks all stand above this return, since React needs them to run in the same order at each
  // render.
  if (!isLoaded) return null;
  if (automations.length === 0 && drafts.length === 0) {
    return <p className="text-muted-foreground text-sm">{t('automationEmptyLead')}</p>;
  }
  // Joins the trigger's label and the time since the last run with a dot; an automation without a
  // run says that it never ran.
  const describe = ({ trigger }: Automation, run: AutomationRun | undefined) =>
    [
      t(AUTOMATION_TRIGGERS[trigger].labelKey),
      run ? t('automationLastRan', { ago: ago(run.startedAt, say, now) }) : t('automationNeverRan'),
    ].join(' · ');
  return (
    <div className="flex flex-col gap-6">
      {drafts.length > 0 && (
        <Section title={t('automationListDrafts')}>
          {drafts.map((draft) => (
            <DraftRow
              key={draft.id}
              draft={draft}
              onOpen={(row) => open({ kind: 'new', draftId: draft.id }, row)}
              onDelete={() => {
                // A draft goes without a question. A failure is only logged, and the row isn't
                // taken out here: it stays for as long as the data still holds the draft.
                client.automations
                  .deleteBuilderDraft(draft.id)
                  .catch((error) => console.error('Deleting an unfinished automation failed:', error));
              }}
            />
          ))}
        </Section>
      )}
      {automations.length > 0 && (
        <Section title={t('automationListAll')}>
          {automations
            .toSorted((one, other) =>
              one.createdAt < other.createdAt ? 1 : one.createdAt > other.createdAt ? -1 : 0,
            )
            .map((automation) => {
              // Undefined for an automation that has no run among those loaded, which both the
              // subtitle and the problem check are given as it is.
              const run = latest.get(automation.id);
              return (
                <AutomationListRow
                  key={automation.id}
                  automation={automation}
                  subtitle={describe(automation, run)}
                  problem={automationProblem(automation, run, connected, say)}
                  onOpen={(row) => open({ kind: 'automation', id: automation.id }, row)}
                  onToggle={(enabled) => void toggle(automation, enabled)}
                  onDelete={() => setLeaving(automation)}
                />
              );
            })}
        </Section>
      )}
      <DeleteAutomationDialog automation={leaving} onClose={() => setLeaving(undefined)} />
    </div>
  );
}

/**
 * The title is both the visible heading and the section's accessible name. Children land in a list
 * element, so they should be list items.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className="flex flex-col gap-2">
      <h3 className="font-medium text-muted-foreground text-xs">{title}</h3>
      <ul className="flex flex-col gap-2">{children}</ul>
    </section>
  );
}
