import { createDomainHandlers } from '#bridge/server/registry.ts';
import { CodedError } from '#shared/coded-error.ts';

/** No account is in a workspace yet, so there is no team space to change. */
function refuse(): never {
  throw new CodedError('workspace_update_required');
}

export function setupTeamspaceHandlers(): void {
  createDomainHandlers('teamspaces', { rename: refuse, delete: refuse, removeMember: refuse });
}
