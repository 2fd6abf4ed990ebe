/*
 * Answers a chat message from the wiki and writes the reply to the chat as a stream of parts. The
 * question's `wikiAction` decides the path: 'archive' finds an earlier answer among the messages
 * and has it written as a page, anything else asks the agent in the conversation kept under the
 * chat's session id. Both paths share one `asker`, which passes the agent's text on while the turn
 * runs. A query also returns a `finish` callback, and only when that runs is the thread stored for
 * the next question.
 */
import { randomUUID } from 'node:crypto';
import { buildFreshAgentInput } from '#main/chat/routes/codex-route.ts';
import { questionOf } from '#main/chat/routes/question.ts';
import type { AnswerRoute, ChatTurn } from '#main/chat/routes/route.ts';
import { getUiHistory, markWikiAnswerArchived } from '#main/chat/sessions/messages.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { type ChatUiMessage, getMessageText } from '#shared/chat/message.ts';
import { getCodexBaseModelId, isCodexModelId } from '#shared/models/model-catalog.ts';
import type { WikiTurnResult } from '#shared/wiki/records.ts';
import { buildQueryTurnText } from '../agent/turn-texts.ts';
import { openConversation } from './conversations.ts';
import { archiveWikiAnswer, runTurn, type WikiAsker } from './questions.ts';

/** Chats with the wiki. Each has a conversation of its own with the agent. */
export const answerFromWiki: AnswerRoute = async (turn, write) => {
  const { messages, modelId, signal } = turn;
  const question = questionOf(messages);
  const { wikiAction } = question.metadata ?? {};
  const id = randomUUID();
  // What the chat has been sent so far, so that the end of the turn adds only what is missing.
  let written = '';
  const say = (delta: string) => {
    written += delta;
    write({ type: 'text-delta', id, delta });
  };
  write({ type: 'start-step' });
  if (wikiAction) write({ type: 'message-metadata', messageMetadata: { wikiAction } });
  write({ type: 'text-start', id });
  const asker: WikiAsker = {
    tell: (event) => event.type === 'delta' && say(event.text),
    modelId: isCodexModelId(modelId) ? getCodexBaseModelId(modelId) : undefined,
    signal,
  };
  const { result, finish } = await (wikiAction === 'archive'
    ? archive(turn, question, asker)
    : answer(turn, question, asker));
  // The result can hold more than was streamed: with 'He' written and 'Heat' as the answer,
  // `slice(2)` sends 'at'. An answer that doesn't begin with the written text can't be reached by
  // appending, so nothing is added then.
  if (result.answer.startsWith(written) && result.answer !== written)
    say(result.answer.slice(written.length));
  // By somebody else than the chat: the wiki was deleted, for example, or it took too long.
  if (result.cancelled && !signal.aborted) throw new Error('The wiki has stopped answering');
  // A turn that the chat itself has stopped gets here too and closes its parts; `finish` is
  // undefined for it.
  write({ type: 'text-end', id });
  write({ type: 'finish-step' });
  return finish;
};

interface Outcome {
  readonly result: WikiTurnResult;
  readonly finish?: () => Promise<void>;
}

async function answer(
  { session, messages }: ChatTurn,
  question: ChatUiMessage,
  asker: WikiAsker,
): Promise<Outcome> {
  // The joined ids of these must equal the history stored with the conversation. After 'q1,a1' was
  // kept, a chat that now holds 'q1,a2' before its question gets no thread and begins a fresh one.
  const previous = messages.slice(0, messages.indexOf(question));
  const accountId = getAccountOperationContext()?.accountId ?? null;
  const conversation = openConversation(session.id, accountId, idsOf(previous));
  const text = getMessageText(question);
  const result = await runTurn(
    {
      text: buildQueryTurnText(text),
      freshText: buildFreshAgentInput(
        previous,
        buildQueryTurnText(text, true),
        'Use this persisted Orvo wiki chat history for follow-up continuity:',
      ),
      threadId: conversation.threadId,
    },
    asker,
  );
  const { threadId } = result;
  // A cancelled turn names no thread, and the conversation stays as it was.
  if (!threadId) return { result };
  // The history is read when this runs, not taken from `messages`: the next question compares all
  // ids before it, this answer's among them.
  const finish = async () => conversation.keep(threadId, idsOf((await getUiHistory(session.id)).messages));
  return { result, finish };
}

/** Whoever takes back or asks again what was said goes on in another conversation. */
const idsOf = (messages: readonly ChatUiMessage[]) => messages.map(({ id }) => id).join();

/** The user has asked to keep an earlier answer as a page. */
async function archive(
  { session, messages }: ChatTurn,
  request: ChatUiMessage,
  asker: WikiAsker,
): Promise<Outcome> {
  // For an unknown id this is -1, and `messages[-1]` is undefined, so the check below covers that
  // case.
  const place = messages.findIndex(({ id }) => id === request.metadata?.wikiAnswerId);
  const kept = messages[place];
  if (!kept) throw new Error('Wiki answer message was not found for archiving');
  // The nearest user message before the answer counts as its question.
  const question = messages.slice(0, place).findLast(({ role }) => role === 'user');
  const result = await archiveWikiAnswer(
    question ? getMessageText(question) : '',
    getMessageText(kept),
    asker,
  );
  // An agent that wrote no page, or was stopped midway, leaves the answer unmarked.
  if (result.hasChanged && !result.cancelled) await markWikiAnswerArchived(session.id, kept.id);
  return { result };
}
