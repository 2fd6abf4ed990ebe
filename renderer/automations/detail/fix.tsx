import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { type Automation, type AutomationRun, connectionNeeded } from '#shared/automations/runs.ts';
import { type McpService, PROGRAM_MCP_SERVICES } from '#shared/automations/services.ts';
import { automationProblem, offlineService } from '../list/automation-problem.ts';
import { failedStep, rawError, stoppedShort } from '../runs/run-facts.ts';

/** What keeps an automation from working, and what helps. Nothing while it works. */
export function Fix({
  automation,
  last,
  connected,
  onTurnOn,
}: {
  automation: Automation;
  last: AutomationRun | undefined;
  connected: readonly McpService[] | undefined;
  onTurnOn: () => void;
}) {
  const { t } = useTranslation('common');
  const client = useAccountDataApi();
  const problem = automationProblem(automation, last, connected, useTextLookup('common'));
  if (!problem) return null;

  const failed = last && stoppedShort(last) ? last : undefined;
  const step = failed && !automation.offForFailing ? failedStep(failed) : undefined;
  const needed = connectionNeeded((failed && (failed.error || rawError(failed))) ?? '')?.service;
  // What was connected since then needs only another try.
  const service = needed && !connected?.includes(needed) ? needed : offlineService(automation, connected);
  const retry = (run: AutomationRun) => {
    client.automations
      .retry(run.id)
      .catch((error) => console.error('Running the automation again failed:', error));
  };
  const connect = (wanted: McpService) => {
    client.automations
      .connectService(wanted)
      .catch((error) => console.error(`Connecting ${wanted} failed:`, error));
  };
  return (
    <div
      role="status"
      className="flex flex-wrap items-center gap-2 border-b bg-destructive/10 px-5 py-2.5 text-sm"
    >
      <X aria-hidden className="size-4 shrink-0 text-destructive" />
      <p className="min-w-0 flex-1">{[step?.label, problem].filter(Boolean).join(' · ')}</p>
      {automation.offForFailing ? (
        <Button size="sm" onClick={onTurnOn}>
          {t('automationTurnBackOn')}
        </Button>
      ) : (
        <>
          {service && (
            <Button size="sm" variant="outline" onClick={() => connect(service)}>
              {t('automationBuilderConnect', { service: PROGRAM_MCP_SERVICES[service].name })}
            </Button>
          )}
          {failed && !failed.live && (
            <Button size="sm" onClick={() => retry(failed)}>
              {t('automationRetry')}
            </Button>
          )}
        </>
      )}
    </div>
  );
}
