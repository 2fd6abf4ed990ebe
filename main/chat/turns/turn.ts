import type { ChatStreamRequest } from '#bridge/contract/chat.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { type ChatUiMessage, getMessageText } from '#shared/chat/message.ts';
import type { ChatSession } from '#shared/chat/session.ts';
import { getChatContextMode } from '#shared/chat/source-scope.ts';
import { CodedError } from '#shared/coded-error.ts';
import { isClaudeModelId, isCodexModelId } from '#shared/models/model-catalog.ts';
import {
  type ChatScope,
  getNoteChatBoundary,
  isScoped,
  scopeOfConfiguration,
} from '../access/chat-access.ts';
import { answerWithAgent } from '../routes/agent-route.ts';
import { answerWithClaude } from '../routes/claude-route.ts';
import { answerWithCodex } from '../routes/codex-route.ts';
import { answerNatively, isNativeModel } from '../routes/native-route.ts';
import type { AnswerRoute, ChatTurn } from '../routes/route.ts';
import { getWikiRoute } from '../routes/wiki-route.ts';
import {
  addUiMessage,
  type ChatHistory,
  getUiHistory,
  isLastQuestion,
  markUnanswered,
  replaceAnswer,
  replaceLastTurn,
} from '../sessions/messages.ts';
import { isReadonlySession, requireSession } from '../sessions/sessions.ts';
import { nameUnnamedSession } from '../titles/session-title.ts';
import { openTurnTools, type TurnTools } from '../tools/turn-tools.ts';
import { type AnswerJob, streamAnswer } from './answer.ts';
import { type AnsweredCalls, answerCalls, runApprovedCalls, withoutOutcome } from './approved-calls.ts';
import { openAnswer } from './open-answers.ts';
import { denyWaitingCalls, isWaitingForApproval } from './settled-calls.ts';
import type { AnswerEvents } from './window-chunks.ts';

export interface TurnRequest extends ChatStreamRequest {
  readonly signal: AbortSignal;
  readonly events: AnswerEvents;
}

/** What is being answered, and where the answer goes. */
interface Task {
  readonly history: ChatHistory;
  /** Calls that the user has said yes or no to. The answer that they belong to goes on. */
  readonly calls?: AnsweredCalls;
  readonly save: AnswerJob['save'];
  readonly keep?: AnswerJob['keep'];
}

/** Answers one question of a chat, or goes on with an answer. */
export async function runTurn(request: TurnRequest): Promise<void> {
  const session = await requireSession(request.sessionId);
  if (await isReadonlySession(session.id)) throw new CodedError('legacy_chat_readonly');
  const shown = request.messages.at(-1);
  if (!shown) throw new Error('The chat has no question');
  const modelId = request.modelId || settingsStorage.get('modelPreferences', 'chat.modelId');
  const ownScope = scopeOfConfiguration(session.context_config);
  const choose = () => chooseRoute(session, ownScope, modelId);
  // Once it is taken up, a call counts as begun. A question is stored whatever becomes of it.
  if (shown.role === 'assistant') choose();
  const task = await (shown.role === 'assistant'
    ? takeUpAnswer(session, shown)
    : takeQuestion(session, shown, request));
  const whole = openAnswer(session.id, task.calls !== undefined);
  const onUnanswered = () =>
    markUnanswered(session.id, true).catch((error) =>
      console.error('[Chat] A failure was not stored:', error),
    );
  let answer: AnswerRoute;
  let scope = ownScope;
  try {
    answer = choose();
    if (!isScoped(ownScope) && session.note_id !== null) scope = await getNoteChatBoundary(session.note_id);
  } catch (error) {
    await onUnanswered();
    throw error;
  }

  const windowGone = new AbortController();
  const signal = AbortSignal.any([request.signal, windowGone.signal]);
  const endWhole = () => whole.abort();
  signal.addEventListener('abort', endWhole);
  let isWaiting = false;
  let tools: Promise<TurnTools> | undefined;
  const openTools = () => {
    const { id: sessionId, note_id: noteId } = session;
    const toolSearch = isNativeModel(modelId) ? 'openai' : 'orvo';
    tools ??= openTurnTools({
      sessionId,
      noteId,
      ...scope,
      toolSearch,
      abortSignal: signal,
      answerSignal: whole.signal,
    });
    return tools;
  };

  let finish: (() => Promise<void>) | undefined;
  try {
    await streamAnswer({
      events: request.events,
      signal,
      continued: task.calls && { ...task.calls.message, id: shown.id },
      async write(write) {
        signal.throwIfAborted();
        const { messages, hiddenSourceIds } = task.history;
        const turn: Omit<ChatTurn, 'messages'> = {
          session,
          scope,
          modelId,
          maxMode: request.maxMode,
          preferredToolNames: request.preferredToolNames,
          hiddenSourceIds,
          openTools,
          signal,
        };
        const keep = (message: ChatUiMessage) => task.save(message, 'aborted', true);
        const settled =
          task.calls && (await runApprovedCalls(task.calls, await openTools(), { signal, write, keep }));
        signal.throwIfAborted();
        finish =
          (await answer({ ...turn, messages: settled ? [...messages, settled] : messages }, write)) ??
          undefined;
      },
      onBegun: () => nameUnnamedSession(session, task.history.messages),
      save(message, status, hasBegun) {
        isWaiting = message.parts.some(isWaitingForApproval);
        return task.save(message, status, hasBegun);
      },
      keep: task.keep,
      onUnanswered,
      // The user's own agents work to their end: what they do on this computer isn't half done then.
      onWindowGone: () => {
        if (!isOwnAgent(modelId)) windowGone.abort();
      },
    });
    await finish?.();
  } finally {
    signal.removeEventListener('abort', endWhole);
    if (!isWaiting || signal.aborted) endWhole();
    await (await tools)?.close();
  }
}

/** The question is stored before anybody is asked. One that is asked again is there already, with its old answer. */
async function takeQuestion(
  { id: sessionId }: ChatSession,
  shown: ChatUiMessage,
  { messages: conversation, trigger }: ChatStreamRequest,
): Promise<Task> {
  const question = toQuestion(shown);
  if (getMessageText(question).trim() === '' && question.parts.length === 0)
    throw new Error('The question is empty');
  const history = await getUiHistory(sessionId);
  const asked = conversation.filter(({ role }) => role === 'user').length;
  if (trigger === 'regenerate-message' && (await isLastQuestion(sessionId, question, asked))) {
    const before = history.messages.slice(
      0,
      history.messages.findLastIndex(({ role }) => role === 'user') + 1,
    );
    await markUnanswered(sessionId, false);
    return {
      history: { ...history, messages: before },
      // The old answer stays until there is something better than it.
      save: async (answer, status, hasBegun) =>
        hasBegun ? replaceLastTurn(sessionId, question, asked, answer, status) : null,
    };
  }
  const last = history.messages.at(-1);
  if (last?.role === 'assistant' && last.parts.some(isWaitingForApproval)) {
    const denied = denyWaitingCalls(last);
    await replaceAnswer(sessionId, last.id, denied, last.metadata?.isAborted ? 'aborted' : 'complete');
    // Not as it is stored: there it still has what came from notes that have become unreadable.
    history.messages.splice(-1, 1, denied);
  }
  history.messages.push(await addUiMessage(sessionId, question));
  let storedId: string | undefined;
  const save: AnswerJob['save'] = async (given, status) => {
    const answer = endedNow(given);
    const stored = await (storedId
      ? replaceAnswer(sessionId, storedId, answer, status)
      : addUiMessage(sessionId, answer, status));
    storedId = stored.id;
    return stored;
  };
  return { history, save, keep: (answer) => save(answer, 'aborted', true) };
}

/** An answer is begun to be stored long before its end. */
const endedNow = (answer: ChatUiMessage): ChatUiMessage => ({
  ...answer,
  metadata: { ...answer.metadata, createdAt: new Date().toISOString() },
});

/** Of what the window sends only what a user can put into a question. */
function toQuestion({ id, metadata, parts }: ChatUiMessage): ChatUiMessage {
  const { dbId: _, isAborted: __, isLegacy: ___, hasFailed: ____, ...own } = metadata ?? {};
  return {
    id,
    role: 'user',
    metadata: own,
    parts: parts.filter(({ type }) => ['text', 'data-image', 'data-note-attachment'].includes(type)),
  };
}

/** The user has answered the cards of the last message, which may have waited since before a restart. */
async function takeUpAnswer({ id: sessionId }: ChatSession, shown: ChatUiMessage): Promise<Task> {
  const history = await getUiHistory(sessionId);
  const calls = answerCalls(history.messages.at(-1), shown);
  if (!calls) throw new CodedError('chat_approval_outdated');
  const { id } = calls.message;
  const message = withWaiting(calls.message);
  await replaceAnswer(sessionId, id, withoutOutcome({ ...calls, message }), 'aborted');
  return {
    history: { ...history, messages: history.messages.slice(0, -1) },
    calls: { ...calls, message },
    save: (answer, status) => replaceAnswer(sessionId, id, endedNow(answer), status),
  };
}

/** The user may have thought about the call for days, which was no work on the answer. */
function withWaiting(answer: ChatUiMessage): ChatUiMessage {
  const { createdAt = '', waitedMs = 0 } = answer.metadata ?? {};
  const waited = Math.max(0, Date.now() - Date.parse(createdAt)) || 0;
  return endedNow({ ...answer, metadata: { ...answer.metadata, waitedMs: waitedMs + waited } });
}

const isOwnAgent = (modelId: string) => isCodexModelId(modelId) || isClaudeModelId(modelId);

function chooseRoute(session: ChatSession, scope: ChatScope, modelId: string): AnswerRoute {
  if (getChatContextMode(session.context_config) === 'wiki') return getWikiRoute();
  // Outside of Orvo nobody keeps them to the notes of the chat.
  if (isOwnAgent(modelId) && isScoped(scope)) throw new CodedError('workspace_chat_model_unsupported');
  if (isCodexModelId(modelId)) return answerWithCodex;
  if (isClaudeModelId(modelId)) return answerWithClaude;
  return isNativeModel(modelId) ? answerNatively : answerWithAgent;
}
