import { allSteps } from '#shared/automations/program.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { isMcpService, type McpService, PROGRAM_MCP_SERVICES } from '#shared/automations/services.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { runErrorText } from '../runs/run-facts.ts';

/** The first service that an automation needs and can't reach. None as long as nobody knows. */
export function offlineService(
  { program }: Automation,
  connected: readonly McpService[] | undefined,
): McpService | undefined {
  if (!connected) return undefined;
  return allSteps(program.steps)
    .flatMap((step) => (step.kind === 'tool' && isMcpService(step.service) ? [step.service] : []))
    .find((service) => !connected.includes(service));
}

/** What keeps an automation from working. Undefined as well for one that the user has turned off. */
export function automationProblem(
  automation: Automation,
  lastRun: AutomationRun | undefined,
  connected: readonly McpService[] | undefined,
  t: TextLookup,
): string | undefined {
  if (automation.offForFailing) return t('automationProblemOff');
  if (!automation.enabled) return undefined;
  const error = lastRun && runErrorText(lastRun, t);
  if (error) return error;
  const service = offlineService(automation, connected);
  return service && t('automationProblemOffline', { service: PROGRAM_MCP_SERVICES[service].name });
}
