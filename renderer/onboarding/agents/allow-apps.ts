import { api } from '#bridge/client/window.ts';
import type { AgentConnectionsStatus } from '#bridge/contract/agent-connections.ts';
import type { AgentChoice } from '#shared/agent-apps.ts';

export const installedChoices = ({ apps }: AgentConnectionsStatus): AgentChoice[] =>
  apps.filter(({ installed }) => installed).map(({ choice }) => choice);

/**
 * Lets these apps use the notes, and answers with those that can now: the files of some may not be writable. Where none
 * can, nothing stays allowed, since the user may leave it at that.
 */
export async function allowApps(choices: readonly AgentChoice[]): Promise<AgentChoice[]> {
  const connected = await setAllowed(choices, true);
  if (connected.length === 0) await setAllowed(choices, false);
  return connected;
}

/** One after the other, since each call writes the whole list. */
async function setAllowed(choices: readonly AgentChoice[], isAllowed: boolean): Promise<AgentChoice[]> {
  let apps: AgentConnectionsStatus['apps'] = [];
  for (const choice of choices) {
    try {
      apps = (await api.agentConnections.setAllowed(choice, isAllowed)).apps;
    } catch (error) {
      console.error(`[AgentApps] ${choice} could not be allowed or refused:`, error);
    }
  }
  return choices.filter((choice) =>
    apps.some((app) => app.choice === choice && app.allowed && app.connected),
  );
}
