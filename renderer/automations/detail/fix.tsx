/*
 * Names what keeps an automation from working and offers the button that fits: turn it on again,
 * connect a service, or retry the run. The sentence comes from `automationProblem`, and without
 * one nothing is drawn. The service is sought first in the error of the last run, then among those
 * that are offline. `useIsMended` decides when to pass from the first to the second.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { type Automation, type AutomationRun, connectionNeeded } from '#shared/automations/runs.ts';
import { type McpService, PROGRAM_MCP_SERVICES } from '#shared/automations/services.ts';
import { automationProblem, offlineService } from '../list/automation-problem.ts';
import { failedStep, rawError, stoppedShort } from '../runs/run-facts.ts';
import { useConnectService } from '../services/use-connect-service.tsx';

/** What keeps an automation from working, and what helps. Nothing while it works. */
export function Fix({
  automation,
  last,
  connected,
  onTurnOn,
  onRetry,
}: {
  automation: Automation;
  last: AutomationRun | undefined;
  connected: readonly McpService[] | undefined;
  onTurnOn: () => void;
  onRetry: (run: AutomationRun) => void;
}) {
  const { t } = useTranslation('common');
  const { connect, keyDialog } = useConnectService();
  // Only a run that stopped short counts; otherwise there is no step to name and no run to retry.
  const failed = last && stoppedShort(last) ? last : undefined;
  // `||` also passes over an empty `error`, so that `rawError` gets its turn.
  const needed = connectionNeeded((failed && (failed.error || rawError(failed))) ?? '')?.service;
  const isMended = useIsMended(needed, connected);
  const problem = automationProblem(automation, last, connected, useTextLookup('common'));
  // Has to stay below the hooks, the one within the call above included: React needs the same
  // hooks in the same order on every render.
  if (!problem) return null;

  // One that was turned off for failing is named by its problem alone, without a step.
  const step = failed && !automation.offForFailing ? failedStep(failed) : undefined;
  // What the run lacked goes first. Once that is connected, another service that is offline may
  // still be offered, or none, which leaves just the retry.
  const service = needed && !isMended ? needed : offlineService(automation, connected);
  const startConnecting = (wanted: McpService) => {
    const { name } = PROGRAM_MCP_SERVICES[wanted];
    connect(wanted).catch((error) => {
      console.error(`Connecting ${wanted} failed:`, error);
      showErrorToast(t('automationBuilderConnectFailed', { service: name }));
    });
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
            <Button size="sm" variant="outline" onClick={() => startConnecting(service)}>
              {t('automationBuilderConnect', { service: PROGRAM_MCP_SERVICES[service].name })}
            </Button>
          )}
          {failed && !failed.live && (
            <Button size="sm" onClick={() => onRetry(failed)}>
              {t('automationRetry')}
            </Button>
          )}
        </>
      )}
      {keyDialog}
    </div>
  );
}

/**
 * Whether a service that a run lacked was connected since then: all it takes now is another try. One that was there all
 * the time may have refused the run, and has to be connected anew.
 */
function useIsMended(service: McpService | undefined, connected: readonly McpService[] | undefined): boolean {
  // The service last seen missing since this was mounted; it outlives the moment when the service
  // is connected.
  const [missed, setMissed] = useState<McpService>();
  // While `connected` is unknown, nothing counts as missing.
  const isMissing = service !== undefined && connected !== undefined && !connected.includes(service);
  // Setting state while rendering makes React render again at once; the comparison keeps that from
  // going on forever.
  if (isMissing && missed !== service) setMissed(service);
  // If a service is absent from the list at first, it is kept in `missed` and the answer is false;
  // once the list holds it, the answer is true. Had it been there from the start, `missed` would
  // be undefined and the answer false.
  return service !== undefined && missed === service && !isMissing;
}
