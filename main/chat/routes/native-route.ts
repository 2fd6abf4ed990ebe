/*
 * Answers a chat turn by streaming a model over OpenAI's Responses protocol through the gateway.
 * `answerNatively` first waits for the cloud catalog and the tools of the services, then builds
 * model, instructions, history and tool set, and leaves the stream to `writeModelAnswer`, which
 * hands on the chunks and throws when the reply fails or breaks off. The note's id and the max
 * mode go into the request options as well as the model's headers, so both are built from the same
 * values.
 */
import type { StreamTextTransform, ToolSet } from 'ai';
import { supportsOrvoCloudV2Catalog } from '#main/models/catalog/stored-catalog.ts';
import { getOrvoCloudBaseUrl } from '#main/models/cloud/gateway.ts';
import { createOrvoCloudTurnFetch } from '#main/models/cloud/turn-routing.ts';
import { NormalizedOrvoLanguageModel } from '#main/models/normalized-model.ts';
import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import { getModelProviderFromId, normalizeModelId, VESK_MODEL_ID } from '#shared/models/model-catalog.ts';
import { MAX_ANSWER_STEPS, TOOL_MODEL_SPACE } from '../constants.ts';
import { buildChatAgentInstructions } from '../context/instructions.ts';
import { createNoteAccessTools } from '../reading/note-tools.ts';
import { toolNamesInSight } from '../tools/connected-tools.ts';
import { createNativeOpenAiToolSet } from '../tools/native-tools.ts';
import { toModelHistory } from '../turns/history.ts';
import { awaitCloudModels, settingsOfStep, writeModelAnswer } from './model-answer.ts';
import { contextOfQuestion } from './question.ts';
import type { AnswerRoute } from './route.ts';

/** The models whose provider searches among the tools by itself. */
export const isNativeModel = (modelId: string) =>
  getModelProviderFromId(modelId) === 'openai' || normalizeModelId(modelId) === VESK_MODEL_ID;

/** OpenAI's own protocol, through the gateway: tools are there when the model's search finds them. */
export const answerNatively: AnswerRoute = async (turn, write) => {
  const { session, modelId, messages, scope, signal } = turn;
  await awaitCloudModels();
  const external = await turn.openTools();
  const { stepCountIs, streamText } = await import('ai');
  // Undefined leaves the header for it out altogether, while false is sent as the text `false`.
  const maxMode = supportsOrvoCloudV2Catalog() ? turn.maxMode : undefined;
  const noteId = session.note_id ?? undefined;
  const options = getOrvoRequestOptions({ purpose: 'chat', noteId, maxMode });
  const result = streamText({
    model: await createNativeModel(modelId, { purpose: 'chat', noteId, maxMode }),
    system: buildChatAgentInstructions(external.instructions),
    messages: await toModelHistory(messages, {
      modelId,
      context: await contextOfQuestion(turn, TOOL_MODEL_SPACE),
    }),
    tools: await createNativeOpenAiToolSet({
      noteTools: createNoteAccessTools(scope),
      externalTools: external.tools,
      alwaysActiveToolNames: toolNamesInSight(turn, external),
      toolMetadata: external.toolMetadata,
    }),
    stopWhen: stepCountIs(MAX_ANSWER_STEPS),
    prepareStep: settingsOfStep,
    providerOptions: { ...options.providerOptions, openai: { parallelToolCalls: false, store: false } },
    experimental_transform: suppressOpenAiCommentaryText,
    abortSignal: signal,
    // No error is lost here: `writeModelAnswer` catches it from the same result and throws it.
    // Without a handler, `streamText` would also print it to the console.
    onError: () => {},
  });
  await writeModelAnswer(result, write);
};

interface NativeContext {
  purpose: string;
  noteId: string | undefined;
  maxMode: boolean | undefined;
}

async function createNativeModel(modelId: string, { purpose, noteId, maxMode }: NativeContext) {
  const { createOpenAI } = await import('@ai-sdk/openai');
  const provider = createOpenAI({
    // The gateway's own request function signs each request.
    apiKey: 'orvo-proxy',
    baseURL: getOrvoCloudBaseUrl(),
    fetch: createOrvoCloudTurnFetch() as typeof globalThis.fetch,
    headers: {
      'X-Orvo-Purpose': purpose,
      ...(noteId && { 'X-Orvo-Note-Id': noteId }),
      ...(maxMode !== undefined && { 'X-Orvo-Max-Mode': String(maxMode) }),
    },
  });
  const id = normalizeModelId(modelId);
  return new NormalizedOrvoLanguageModel(provider.responses(id), id);
}

/** What the model says to itself between its calls of tools. */
const suppressOpenAiCommentaryText: StreamTextTransform<ToolSet> = () => {
  // Ids of the commentary texts that are still open. Only the start is checked for its phase, so
  // the later parts of a text are recognised by their id.
  const suppressed = new Set<string>();
  return new TransformStream({
    transform(part, controller) {
      if (part.type === 'text-start' && part.providerMetadata?.openai?.phase === 'commentary') {
        suppressed.add(part.id);
      }
      const isText = part.type === 'text-start' || part.type === 'text-delta' || part.type === 'text-end';
      const isSuppressed = isText && suppressed.has(part.id);
      // Comes after `isSuppressed` is worked out, so that the end is dropped with the rest. For a
      // commentary text `a`, its start, deltas and end all vanish; a later text that is `a` again
      // but no commentary passes.
      if (isSuppressed && part.type === 'text-end') suppressed.delete(part.id);
      if (!isSuppressed) controller.enqueue(part);
    },
  });
};
