/*
 * Ties one AgentConnections object to the windows and the settings store. Windows read the status
 * and change choices through the bridge handlers. A refresh also follows when a window gains focus
 * and the last one is old enough, or when the stored user becomes another.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { Core } from '#main/foundation/room.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { AgentConnections } from './agent-connections.ts';

/** Answers what windows ask about the agents of other programs, and keeps those up to date. */
export function setupAgentConnections({ program, desktop }: Core): void {
  const connections = new AgentConnections(program);
  createDomainHandlers('agentConnections', {
    getStatus: () => connections.getStatus(),
    setAllowed: (_caller, choice, isAllowed) => connections.setAllowed(choice, isAllowed),
  });
  const { windows } = desktop;
  const follow = (window: ReturnType<typeof windows.all>[number]) =>
    window.on('focused', () => void connections.refreshIfOld());
  for (const window of windows.all()) follow(window);
  windows.onCreated(follow);
  refreshWithUser(connections);
}

function refreshWithUser(connections: AgentConnections): void {
  const userIn = (value: unknown) => (value as { id?: string } | null | undefined)?.id;
  settingsStorage.on('change', ({ namespace, key, value, oldValue }) => {
    const isUser = namespace === 'auth' && (key === 'user' || key.startsWith('user::'));
    // Only the ids are compared: new details of the same user start nothing, while signing out,
    // from an id to undefined, does.
    if (isUser && userIn(value) !== userIn(oldValue)) void connections.refresh();
  });
}
