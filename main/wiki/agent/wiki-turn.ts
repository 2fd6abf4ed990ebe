import { type CodexAgentTurnParams, getCodexServer, RAW_TURN_CONFIG } from '#main/models/codex/app-server.ts';
import { ensureWikiRoot } from '../pages/wiki-files.ts';
import { findReadingLimits } from './reading-limits.ts';

const { shell_tool: _, unified_exec: __, ...WITHOUT_SHELL } = RAW_TURN_CONFIG.features;

/**
 * The agent reads texts that anybody may have written. It gets no way out: no search, no apps of the user's account, no
 * instructions or skills but Orvo's, and a shell that neither writes nor reaches the network.
 */
const CLOSED_CONFIG = {
  ...RAW_TURN_CONFIG,
  project_doc_max_bytes: 0,
  skills: { bundled: { enabled: false } },
  features: WITHOUT_SHELL,
};

type WikiTurn = Omit<CodexAgentTurnParams, 'cwd' | 'sandbox' | 'sandboxPolicy' | 'mcpServers' | 'config'>;

/** One turn of the agent in the wiki of the running account. */
export async function runWikiTurn(turn: WikiTurn): Promise<{ threadId: string }> {
  const cwd = await ensureWikiRoot();
  const limits = await findReadingLimits(cwd);
  return getCodexServer().runAgentTurn({
    ...turn,
    cwd,
    sandbox: 'read-only',
    ...(limits
      ? { permissions: limits.permissions }
      : { sandboxPolicy: { type: 'readOnly', networkAccess: false } }),
    mcpServers: {},
    config: { ...CLOSED_CONFIG, ...limits?.config },
  });
}
