import { ToolGroup } from '#renderer/chat/steps/tool-group.tsx';
import { WorkedFor } from '#renderer/chat/steps/worked-for.tsx';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';
import type { BuilderLookup } from '#shared/automations/builder.ts';
import { isMcpService, PROGRAM_MCP_SERVICES } from '#shared/automations/services.ts';

const serviceName = (service: string): string =>
  isMcpService(service) ? PROGRAM_MCP_SERVICES[service].name : 'Orvo';

/** What was looked up for an answer, and how long that took. */
export function BuilderLookups({
  lookups,
  seconds,
  isWorking = false,
}: {
  lookups: readonly BuilderLookup[];
  seconds: number;
  isWorking?: boolean;
}) {
  const isThinking = isWorking && !lookups.some(({ status }) => status === 'running');
  return (
    <WorkedFor seconds={seconds} working={isWorking} thinking={isThinking}>
      <ToolGroup
        icon={<ServiceMark service={lookups[0]?.service ?? ''} />}
        names={lookups.map(({ service }) => serviceName(service))}
        calls={lookups.map(({ service, label, reply, status }) => ({
          icon: <ServiceMark service={service} />,
          label,
          reply,
          // The builder has seen it too, and goes on another way: for the user nothing went wrong.
          status: status === 'failed' ? 'done' : status,
        }))}
        working={isWorking}
      />
    </WorkedFor>
  );
}
