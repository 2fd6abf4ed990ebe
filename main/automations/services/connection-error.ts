import type { ConnectionProblem } from '#shared/automations/runs.ts';
import type { McpService } from '#shared/automations/services.ts';

/** Goes away once the user connects the service; `connectionNeeded` reads its message. */
export class ServiceConnectionError extends Error {
  override readonly name = 'ServiceConnectionError';

  constructor(service: McpService, reason: ConnectionProblem) {
    super(`${service}_${reason}`);
  }
}
