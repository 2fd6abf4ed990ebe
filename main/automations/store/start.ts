import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { BuilderMessage } from '#shared/automations/builder.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { MAX_RUNS } from '../constants.ts';
import { forgetDueOf, missedRuns } from './due-runs.ts';
import { forgetUnfinished } from './handled.ts';
import { storeHistory } from './history.ts';
import { forgetTexts, storedRuns } from './runs.ts';

/** Brings what earlier versions and a crash have left up to date, before the first run. */
export function repairAutomations(): void {
  const { automations, runs } = settingsStorage.getAll('automations');
  // Their steps were fixed once, and they had no program.
  const hasProgram = ({ program }: Automation | AutomationRun) => Boolean(program);
  const known = automations.filter(hasProgram).map(withoutManualTrigger);
  const finishedAt = new Date().toISOString();
  const ended = runs
    .filter(hasProgram)
    .map(
      (run): AutomationRun =>
        run.status === 'running' ? { ...run, status: 'interrupted', finishedAt } : run,
    );
  const missed = missedRuns(known, ended);
  const isSame =
    missed.length === 0 &&
    known.length === automations.length &&
    ended.length === runs.length &&
    known.every((one, place) => one === automations[place]) &&
    ended.every((one, place) => one === runs[place]);
  if (!isSame)
    settingsStorage.setAll('automations', {
      automations: known,
      runs: [...missed, ...ended].slice(0, MAX_RUNS),
    });
  if (settingsStorage.get('automationsDue', 'due').length > 0) {
    settingsStorage.set('automationsDue', 'due', []);
  }
}

/** Automations that ran only by hand wait for the user to turn them on. */
const withoutManualTrigger = (one: Automation): Automation =>
  (one.trigger as string) === 'manual' ? { ...one, trigger: 'summary.saved', enabled: false } : one;

/** Runs hold what was in notes; the automations exist nowhere else. */
export function forgetRunsOf(accountId: string): void {
  const runs = storedRuns();
  const left = runs.filter((run) => run.accountId !== accountId);
  if (left.length < runs.length) storeHistory({ runs: left });
  forgetDueOf(accountId);
  forgetTexts(...runs.filter((run) => run.accountId === accountId).map(({ id }) => id));
  // So do conversations about automations, where something was looked up.
  const drafts = settingsStorage.get('automations', 'builderDrafts') ?? [];
  const withoutLookups = drafts.map((draft) =>
    draft.accountId === accountId ? { ...draft, messages: draft.messages.filter(isNoLookup) } : draft,
  );
  if (drafts.length > 0) settingsStorage.set('automations', 'builderDrafts', withoutLookups);
  const automations = settingsStorage.get('automations', 'automations');
  const others = new Set(automations.filter((one) => one.accountId !== accountId).map(({ id }) => id));
  // Tries of drafts belong to no automation yet, and can't be told from those of other accounts.
  forgetUnfinished((id) => !others.has(id));
}

const isNoLookup = (message: BuilderMessage) => message.role === 'user' || message.kind !== 'lookups';
