/*
 * Shows one automation's runs a page at a time: a plain text when there are none, otherwise a
 * history held to a limit, with a button that raises the limit for as long as it is below the
 * number of runs.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { AutomationRunHistory } from '../runs/run-history.tsx';

/** As many as one takes in at a glance. */
const RUNS_PAGE = 10;

/** What one automation did. */
export function RecentRuns({
  runs,
  automation,
  onRetry,
}: {
  runs: readonly AutomationRun[];
  automation: Automation;
  onRetry: (run: AutomationRun) => void;
}) {
  const { t } = useTranslation('common');
  // With 25 runs the limit goes 10, 20, 30, and at 30 the button is gone. New runs arriving
  // through the props leave the limit as it is.
  const [limit, setLimit] = useState(RUNS_PAGE);
  return (
    <section className="flex flex-col gap-1">
      <h3 className="font-medium text-sm">{t('automationRecentRuns')}</h3>
      {runs.length === 0 ? (
        <p className="text-muted-foreground text-sm">{t('automationNeverRan')}</p>
      ) : (
        <AutomationRunHistory runs={runs} automations={[automation]} limit={limit} onRetry={onRetry} />
      )}
      {runs.length > limit && (
        <Button
          variant="ghost"
          size="sm"
          className="self-start text-muted-foreground"
          onClick={() => setLimit(limit + RUNS_PAGE)}
        >
          {t('automationShowMore')}
        </Button>
      )}
    </section>
  );
}
