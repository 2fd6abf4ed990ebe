import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { AutomationRunHistory } from '../runs/run-history.tsx';

/** As many as one takes in at a glance. */
const RUNS_PAGE = 10;

/** What one automation did. */
export function RecentRuns({ runs, automation }: { runs: readonly AutomationRun[]; automation: Automation }) {
  const { t } = useTranslation('common');
  const client = useAccountDataApi();
  const [limit, setLimit] = useState(RUNS_PAGE);
  return (
    <section className="flex flex-col gap-1">
      <h3 className="font-medium text-sm">{t('automationRecentRuns')}</h3>
      {runs.length === 0 ? (
        <p className="text-muted-foreground text-sm">{t('automationNeverRan')}</p>
      ) : (
        <AutomationRunHistory
          runs={runs}
          automations={[automation]}
          limit={limit}
          onRetry={({ id }) => {
            client.automations
              .retry(id)
              .catch((error) => console.error('Running the automation again failed:', error));
          }}
        />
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
