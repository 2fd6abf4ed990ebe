import { useQueries } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { noteRead } from '#renderer/notes/note-read.ts';
import { type Automation, type AutomationRun, latestRunOf } from '#shared/automations/runs.ts';
import { dayLabel, groupByDay, stoppedShort } from './run-facts.ts';
import { RunRow } from './run-row.tsx';

interface RunHistoryProps {
  /** All of them, the latest first; `limit` are shown. */
  runs: readonly AutomationRun[];
  /** Those that still exist. */
  automations: readonly Automation[];
  limit: number;
  onRetry: (run: AutomationRun) => void;
}

/** What automations did, day by day. */
export function AutomationRunHistory({ runs, automations, limit, onRetry }: RunHistoryProps) {
  const { i18n } = useTranslation('common');
  const t = useTextLookup('common');
  const shown = runs.slice(0, limit);
  const titleOf = useNoteTitles(shown.map(({ noteId }) => noteId));
  // What was posted while a recording went can't be said again, and what was run again has a newer run to act on.
  const canRetry = (run: AutomationRun) =>
    !run.live &&
    stoppedShort(run) &&
    automations.some(({ id }) => id === run.automationId) &&
    latestRunOf(runs, run.automationId, run.noteId)?.id === run.id;
  return groupByDay(shown).map(([day, ofDay]) => (
    <section key={day} className="flex flex-col">
      <h4 className="pt-2 font-medium text-[11px] text-muted-foreground uppercase tracking-wide">
        {dayLabel(day, i18n.language, t)}
      </h4>
      {ofDay.map((run) => (
        <RunRow
          key={run.id}
          run={run}
          noteTitle={titleOf(run.noteId) || run.noteTitle}
          onRetry={canRetry(run) ? () => onRetry(run) : undefined}
        />
      ))}
    </section>
  ));
}

/** What notes are called by now; nothing for those that are gone. */
function useNoteTitles(noteIds: readonly string[]): (noteId: string) => string | undefined {
  const accountId = useAccountId();
  const ids = [...new Set(noteIds)];
  const notes = useQueries({ queries: ids.map((noteId) => noteRead(accountId, noteId)) });
  return (noteId) => notes[ids.indexOf(noteId)]?.data?.title ?? undefined;
}
