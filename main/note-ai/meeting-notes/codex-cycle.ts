/*
 * Runs one cycle of the notetaker as a single agent turn on the Codex server. Codex gets a
 * read-only sandbox, and its tool calls come back to `cycle.executeTool`, which is the way its
 * edits reach the document.
 */
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { richTextEditSchema, richTextReadSchema } from '#main/documents/editor/tool-schemas.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { getCodexServer, RAW_TURN_CONFIG } from '#main/models/codex/app-server.ts';
import { getCodexBaseModelId } from '#shared/models/model-catalog.ts';
import type { ModelPrompt } from '../summaries/summary-prompt.ts';
import type { AiCycle } from './ai-cycle.ts';

const PREAMBLE =
  'You are editing a meeting-notes document. Use only the two document tools, richTextRead and richTextEdit. Never run shell commands, never edit files, and use no other tool.';

/** Lets the user's Codex do the work of one run: with the two tools on the document, no files, programs or network. */
export async function runCodexCycle(
  modelId: string,
  { system, user }: ModelPrompt,
  cycle: AiCycle,
): Promise<void> {
  // A folder of its own as the working directory; `recursive` lets it exist already.
  const cwd = path.join(userDataPath(), 'codex-meeting-notes');
  await mkdir(cwd, { recursive: true });
  await getCodexServer().runAgentTurn({
    model: getCodexBaseModelId(modelId),
    cwd,
    sandbox: 'read-only',
    sandboxPolicy: { type: 'readOnly', networkAccess: false },
    ephemeral: true,
    config: RAW_TURN_CONFIG,
    dynamicTools: [richTextReadSchema, richTextEditSchema].map((tool) => ({
      ...tool,
      // A failed tool is reported by throwing. The output travels along as JSON, so that the model
      // can read what was wrong and try again within the same turn.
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
