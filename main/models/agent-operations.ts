/*
 * Registers the handlers of the `codex` and `claude` domains, which pass each request on to the
 * status functions of that agent.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getClaudeStatus, refreshClaudeModels, setClaudeEnabled, signInToClaude } from './claude/status.ts';
import { checkCodex, getCodexStatus, setCodexEnabled, updateCodex } from './codex/status.ts';

/** What the settings ask of the agents that the user can connect. */
export function setupAgentHandlers(): void {
  createDomainHandlers('codex', {
    getStatus: () => getCodexStatus(),
    // The handler gets its caller first; only the second argument is used.
    setEnabled: (_caller, enabled) => setCodexEnabled(enabled),
    refresh: () => checkCodex(),
    update: () => updateCodex(),
  });
  createDomainHandlers('claude', {
    getStatus: () => getClaudeStatus(),
    signIn: () => signInToClaude(),
    setEnabled: (_caller, enabled) => setClaudeEnabled(enabled),
    async refresh() {
      // Waited for, so that the status in the answer is read after the models have been refreshed.
      await refreshClaudeModels();
      return getClaudeStatus();
    },
  });
}
