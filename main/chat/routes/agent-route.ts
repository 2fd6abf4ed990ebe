/*
 * Streams an answer from a model, with tools where it can use them and as a plain conversation
 * where it can't. Local models take the plain way at once; a custom model falls back to it if it
 * refuses tools before anything of substance has been written. With tools, the active set is
 * worked out anew before each step, so a tool that a search has brought into sight can be called
 * in the next one. Both ways hand their stream to writeModelAnswer.
 */
import type { StepResult, ToolSet } from 'ai';
import { isAbortError } from '#main/models/failures/abort-error.ts';
import { orvoProvider } from '#main/models/provider.ts';
import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import { isCustomModelId, isLocalModelId } from '#shared/models/model-catalog.ts';
import { LOCAL_HISTORY_CHARS, LOCAL_MODEL_SPACE, MAX_ANSWER_STEPS, TOOL_MODEL_SPACE } from '../constants.ts';
import { UNAVAILABLE_IMAGE_TEXT } from '../context/images.ts';
import { buildChatAgentInstructions, LOCAL_CHAT_INSTRUCTIONS } from '../context/instructions.ts';
import { createNoteAccessTools } from '../reading/note-tools.ts';
import { createToolSearch } from '../tool-search/tool-search.ts';
import { toolNamesInSight } from '../tools/connected-tools.ts';
import { latestTurns, toModelHistory, toPlainConversation } from '../turns/history.ts';
import { awaitCloudModels, settingsOfStep, writeModelAnswer } from './model-answer.ts';
import { contextOfQuestion } from './question.ts';
import type { AnswerRoute, ChatTurn } from './route.ts';

/** Any model, in a loop of steps and calls of tools. */
export const answerWithAgent: AnswerRoute = async (turn, write) => {
  if (isLocalModelId(turn.modelId)) return answerWithoutTools(turn, write);
  let hasBegun = false;
  try {
    await answerWithTools(turn, (chunk) => {
      // A step's start carries no content, so it doesn't rule out the fallback; the first chunk of
      // another type does, for good.
      hasBegun ||= chunk.type !== 'start-step';
      write(chunk);
    });
  } catch (error) {
    // Falling back after content was written would put a second answer behind the first, and an
    // abort must not start a new request. The message has to name tools as well: "does not support
    // tools" matches, "toolbox missing" doesn't, because of the word boundary.
    if (hasBegun || isAbortError(error) || !refusesTools(turn.modelId, error)) throw error;
    await answerWithoutTools(turn, write);
  }
};

/** Servers of the user's own say so only when they are asked: "gemma:2b does not support tools". */
const refusesTools = (modelId: string, error: unknown) =>
  isCustomModelId(modelId) && error instanceof Error && /\btools?\b|function call/i.test(error.message);

const answerWithTools: AnswerRoute = async (turn, write) => {
  const { modelId, messages, scope, signal } = turn;
  // Custom models don't wait for the cloud models.
  if (!isCustomModelId(modelId)) await awaitCloudModels();
  const external = await turn.openTools();
  const noteTools = createNoteAccessTools(scope);
  // The note tools are in sight from the first step. An external tool is too if toolNamesInSight
  // names it; the others are there to be found by search.
  const search = createToolSearch({
    tools: { ...noteTools, ...external.tools },
    toolMetadata: external.toolMetadata,
    inSight: new Set([...Object.keys(noteTools), ...toolNamesInSight(turn, external)]),
  });
  const instructions = buildChatAgentInstructions(external.instructions);
  const { stepCountIs, streamText } = await import('ai');
  // streamText returns before the model has answered, so failures of the request turn up while the
  // stream is read, not here.
  const result = streamText({
    model: orvoProvider.languageModel(modelId),
    system: instructions,
    messages: await toModelHistory(messages, {
      modelId,
      context: await contextOfQuestion(turn, TOOL_MODEL_SPACE),
    }),
    tools: search.tools,
    stopWhen: stepCountIs(MAX_ANSWER_STEPS),
    // Later spreads win. A recovery's `system` replaces the instructions for this one step, and
    // the next step has them back unless it needs a recovery itself. Before the first step there
    // is no last one, so nothing is added.
    prepareStep: async (step) => ({
      ...settingsOfStep(step),
      activeTools: search.toolsInSight(),
      ...(await recoverFromUnavailableTool(instructions, step.steps.at(-1))),
    }),
    abortSignal: signal,
    // By default the SDK logs stream errors to the console; this handler replaces that, and the
    // errors still come through the stream.
    onError: () => {},
    ...requestOptions(turn),
  });
  // Has to be awaited, or a rejection would miss the catch in answerWithAgent and no fallback
  // would happen.
  await writeModelAnswer(result, write);
};

/** The device's model has only a part of a large one's memory, and reads it slowly. */
const answerWithoutTools: AnswerRoute = async (turn, write) => {
  // Custom models that refuse tools come here too and get the same small space for notes and
  // history as local ones.
  const { modelId, messages, signal } = turn;
  const context = await contextOfQuestion(turn, LOCAL_MODEL_SPACE);
  const { history, question } = toPlainConversation(messages, context);
  const { streamText } = await import('ai');
  // The history is cut to its latest turns, but the question is kept whatever its length. Images
  // become a line of text each: one image with "Hi" gives the placeholder, a blank line, then
  // "Hi".
  const result = streamText({
    model: orvoProvider.languageModel(modelId),
    system: LOCAL_CHAT_INSTRUCTIONS,
    messages: [...latestTurns(history, LOCAL_HISTORY_CHARS), question].map(({ role, text, images }) => ({
      role,
      content: [...images.map(() => UNAVAILABLE_IMAGE_TEXT), text].filter(Boolean).join('\n\n'),
    })),
    // Small models keep to what stands there only without any freedom.
    ...(isLocalModelId(modelId) && { temperature: 0 }),
    abortSignal: signal,
    onError: () => {},
    ...requestOptions(turn),
  });
  await writeModelAnswer(result, write);
};

/**
 * The session holds null where no note is open, and the options take undefined for that.
 */
const requestOptions = ({ session, maxMode }: ChatTurn) =>
  getOrvoRequestOptions({
    purpose: 'chat',
    noteId: session.note_id ?? undefined,
    maxMode,
    v2Group: 'chat',
    v2OnlyMaxMode: true,
  });

/** A model may call a tool that it knows from the instructions, or from before, without having looked for it. */
async function recoverFromUnavailableTool(instructions: string, lastStep: StepResult<ToolSet> | undefined) {
  // The SDK keeps a call of an unknown tool in the step with the error attached, instead of ending
  // the stream. Only the first such call is named to the model; without one, undefined is returned
  // and spreading it adds nothing.
  const { NoSuchToolError } = await import('ai');
  const missing = lastStep?.toolCalls.find((call) =>
    NoSuchToolError.isInstance((call as { error?: unknown }).error),
  );
  return (
    missing && {
      system: `${instructions}\n\n${buildUnavailableToolRecoveryInstructions(missing.toolName)}`,
    }
  );
}

/**
 * The two search tools named here must match the names that the tool search gives them.
 */
const buildUnavailableToolRecoveryInstructions = (toolName: string) => `TOOL CALL RECOVERY

Your previous attempt failed because you tried to call "${toolName}", but that tool is not currently available in this step.
Do not retry that unavailable tool call.
Use only the tools currently visible to you. If you need saved notes or connected-service tools, first use orvo_tool_search_bm25 or orvo_tool_search_regex, then call one returned tool after it becomes available.`;
