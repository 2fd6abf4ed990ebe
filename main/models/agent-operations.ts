import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getCodexStatus, refreshCodexModels, setCodexEnabled, updateCodex } from './codex/status.ts';

/** What the settings ask of the agents that the user can connect. */
export function setupAgentHandlers(): void {
  createDomainHandlers('codex', {
    getStatus: () => getCodexStatus(),
    setEnabled: (_caller, enabled) => setCodexEnabled(enabled),
    async refresh() {
      await refreshCodexModels();
      return getCodexStatus();
    },
    update: () => updateCodex(),
  });
}
