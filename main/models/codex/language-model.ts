import { getCodexBaseModelId } from '#shared/models/model-catalog.ts';
import { AgentModel, type TextRequest } from '../agent-model.ts';
import { getCodexServer } from './app-server.ts';
import { assertCodexReady } from './status.ts';

export const CODEX_PROVIDER_ID = 'orvo-codex';

/** Summaries and titles need no long thought. */
const RAW_TURN_EFFORT = 'low';

/** A model of the user's Codex, for whatever asks a language model for a text. */
export class OrvoCodexLanguageModel extends AgentModel {
  readonly provider = CODEX_PROVIDER_ID;

  constructor(modelId: string) {
    super(modelId, 'The Codex raw adapter');
  }

  protected async runTurn({ systemPrompt, ...request }: TextRequest): Promise<string> {
    await assertCodexReady();
    return getCodexServer().runRawTurn({
      ...request,
      model: getCodexBaseModelId(this.modelId),
      baseInstructions: systemPrompt,
      effort: RAW_TURN_EFFORT,
    });
  }
}
