import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { getCodexServer } from '#main/models/codex/app-server.ts';
import { getCodexBaseModelId } from '#shared/models/model-catalog.ts';
import { richTextEditSchema, richTextReadSchema } from '../document/tool-schemas.ts';
import type { ModelPrompt } from '../summaries/summary-prompt.ts';
import type { AiCycle } from './ai-cycle.ts';

const PREAMBLE =
  'You are editing a meeting-notes document. Use only the two document tools, richTextRead and richTextEdit. Never run shell commands, never edit files, and use no other tool.';

/** It gets the two tools on the document and nothing else: no files, no programs, no network. */
const CONFIG = {
  web_search: 'disabled',
  features: {
    apps: false,
    goals: false,
    multi_agent: false,
    plugins: false,
    shell_tool: false,
    unified_exec: false,
  },
};

/** Lets the user's Codex do the work of one run. */
export async function runCodexCycle(
  modelId: string,
  { system, user }: ModelPrompt,
  cycle: AiCycle,
): Promise<void> {
  const cwd = path.join(userDataPath(), 'codex-meeting-notes');
  await mkdir(cwd, { recursive: true });
  await getCodexServer().runAgentTurn({
    model: getCodexBaseModelId(modelId),
    cwd,
    sandbox: 'read-only',
    sandboxPolicy: { type: 'readOnly', networkAccess: false },
    ephemeral: true,
    mcpServers: {},
    config: CONFIG,
    dynamicTools: [richTextReadSchema, richTextEditSchema].map((tool) => ({
      ...tool,
      async execute(input: unknown) {
        const { output, hasError } = cycle.executeTool(tool.name, input);
        if (hasError) throw new Error(JSON.stringify(output));
        return output;
      },
    })),
    baseInstructions: `${PREAMBLE}\n\n${system}`,
    inputText: user,
    effort: 'low',
    onEvent: () => {},
    abortSignal: cycle.signal,
  });
}
