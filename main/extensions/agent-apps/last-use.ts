import { settingsStorage } from '#main/foundation/settings/store.ts';
import { type AgentChoice, CHOICE_OF_APP, isAgentApp } from '#shared/agent-apps.ts';

/** An agent calls many times in a minute, and each write goes to the disk. */
const USE_INTERVAL_MS = 60_000;

/** Remembers that the program has used Orvo now. */
export function writeLastUse(client: string): void {
  const times = settingsStorage.get('settings', 'agentConnectionsLastUsed');
  const now = Date.now();
  if (now - Number(times[client] ?? 0) < USE_INTERVAL_MS) return;
  settingsStorage.set('settings', 'agentConnectionsLastUsed', { ...times, [client]: now });
}

/** When one of the choice's programs did so last; undefined when none has. */
export function readLastUse(choice: AgentChoice): number | undefined {
  const times = Object.entries(settingsStorage.get('settings', 'agentConnectionsLastUsed'))
    .filter(([client]) => isAgentApp(client) && CHOICE_OF_APP[client] === choice)
    .map(([, time]) => Number(time));
  return times.length > 0 ? Math.max(...times) : undefined;
}
