import { softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import {
  insertSql,
  readAll,
  readFirst,
  type SqlFragment,
  sql,
  valuesSql,
  write,
} from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import {
  type ChatMessagePart,
  type ChatUiMessage,
  getMessageAttachments,
  getMessageText,
  isToolPart,
  type NoteAttachment,
} from '#shared/chat/message.ts';
import {
  assertChatScopeAccessible,
  readableChatNoteIds,
  scopeOfConfiguration,
} from '../access/chat-access.ts';
import { hideUnreadableSources, referencedNoteIds } from './hidden-sources.ts';
import { getSession, requireSession } from './sessions.ts';
import {
  type ChatMessageRow,
  LATEST_FIRST,
  type MessageStatus,
  OLDEST_FIRST,
  ownMessageRowSql,
  readStoredMessage,
} from './stored-message.ts';

/** The messages of chats. They are never removed, only marked as deleted. */

export interface ChatHistory {
  /** Oldest first, without what came from notes that the account may no longer read. */
  messages: ChatUiMessage[];
  /** Those notes, sorted. */
  hiddenSourceIds: string[];
}

/** Empty for a chat that isn't there. */
export async function getUiHistory(sessionId: string): Promise<ChatHistory> {
  const session = await getSession(sessionId);
  if (!session) return { messages: [], hiddenSourceIds: [] };
  const rows = await readAll<ChatMessageRow>(
    getDataStore(),
    sql`SELECT * FROM chat_messages WHERE session_id = ${sessionId} AND ${ownMessageRowSql()}
      ORDER BY ${OLDEST_FIRST}`,
  );
  const messages = rows.flatMap((row) => readStoredMessage(row) ?? []);
  const scope = scopeOfConfiguration(session.context_config);
  const noteIds = referencedNoteIds(messages);
  const readable = await readableChatNoteIds(noteIds, scope);
  await assertChatScopeAccessible(scope);
  return {
    messages: hideUnreadableSources(messages, readable),
    hiddenSourceIds: noteIds.filter((id) => !readable.has(id)).sort(),
  };
}

/** Answers the message as it is stored, under an id of its own. Without `attachments` those of its parts count. */
export async function addUiMessage(
  sessionId: string,
  message: ChatUiMessage,
  status: MessageStatus = 'complete',
  attachments: readonly NoteAttachment[] = getMessageAttachments(message),
): Promise<ChatUiMessage> {
  const session = await requireSession(sessionId);
  const id = createUuidV7();
  const stored: ChatUiMessage = {
    ...message,
    id,
    metadata: {
      ...message.metadata,
      dbId: id,
      createdAt: message.metadata?.createdAt ?? new Date().toISOString(),
      ...(attachments.length > 0 && { attachments: [...attachments] }),
      ...(status === 'aborted' && { isAborted: true }),
    },
  };
  await getDataStore().writeTransaction(async (transaction) => {
    await write(
      transaction,
      insertSql('chat_messages', {
        id,
        session_id: sessionId,
        role: stored.role,
        content: getMessageText(stored),
        is_aborted: Number(status === 'aborted'),
        attachments: attachments.length > 0 ? JSON.stringify(attachments) : null,
        message_json: JSON.stringify(stored),
        message_status: status,
        channel_id: session.channel_id,
        user_id: getAccountOperationContext()?.accountId ?? null,
      }),
    );
    await write(
      transaction,
      sql`UPDATE chat_sessions SET updated_at = CURRENT_TIMESTAMP WHERE id = ${sessionId}`,
    );
  });
  return stored;
}

/**
 * Puts an answer that went on into the place of what there was of it; another device may have written into the chat since.
 * It was written from a history without unreadable notes; what the stored message has of them stays.
 */
export async function replaceAnswer(
  sessionId: string,
  answerId: string,
  message: ChatUiMessage,
  status: MessageStatus = 'complete',
): Promise<ChatUiMessage> {
  await requireSession(sessionId);
  const row = await readMessage(sql`session_id = ${sessionId} AND role = 'assistant' AND id = ${answerId}`);
  if (!row) throw new Error('Tool approval message was not found');
  const before = readStoredMessage(row);
  const outputs = new Map<string, unknown>(
    (before?.parts ?? [])
      .filter(isToolPart)
      .flatMap((part) => ('output' in part ? [[part.toolCallId, part.output]] : [])),
  );
  const { isAborted: _, ...metadata } = message.metadata ?? {};
  const stored: ChatUiMessage = {
    ...message,
    id: answerId,
    metadata: {
      ...metadata,
      dbId: answerId,
      createdAt: metadata.createdAt ?? before?.metadata?.createdAt ?? new Date().toISOString(),
      ...(status === 'aborted' && { isAborted: true }),
    },
    parts: message.parts.map((part) =>
      isToolPart(part) && outputs.has(part.toolCallId)
        ? ({ ...part, output: outputs.get(part.toolCallId) } as ChatMessagePart)
        : part,
    ),
  };
  await write(
    getDataStore(),
    sql`UPDATE chat_messages SET content = ${getMessageText(stored)}, message_json = ${JSON.stringify(stored)},
        message_status = ${status}, is_aborted = ${Number(status === 'aborted')}, updated_at = CURRENT_TIMESTAMP
      WHERE id = ${answerId}`,
  );
  return stored;
}

/** The wiki has taken the answer in. */
export async function markWikiAnswerArchived(sessionId: string, answerId: string): Promise<void> {
  await requireSession(sessionId);
  const answer = await readMessage(
    sql`session_id = ${sessionId} AND role = 'assistant' AND id = ${answerId}`,
  );
  if (!answer) throw new Error('Wiki answer message was not found for archiving');
  if (answer.message_json === null) throw new Error('Wiki answer message is missing serialized UI data');
  const message = readStoredMessage(answer);
  if (!message) throw new Error('Wiki answer message contains invalid serialized UI data');
  const archived = { ...message, metadata: { ...message.metadata, wikiArchived: true } };
  await write(
    getDataStore(),
    sql`UPDATE chat_messages SET message_json = ${JSON.stringify(archived)}, updated_at = CURRENT_TIMESTAMP
      WHERE id = ${answerId}`,
  );
}

/**
 * The last question has failed before the first word of an answer, or is asked again after that. Where there is an answer
 * nothing changes.
 */
export async function markUnanswered(sessionId: string, hasFailed: boolean): Promise<void> {
  const row = await readFirst<ChatMessageRow>(
    getDataStore(),
    sql`SELECT * FROM chat_messages WHERE session_id = ${sessionId} AND ${ownMessageRowSql()}
      ORDER BY ${LATEST_FIRST} LIMIT 1`,
  );
  const question = row?.role === 'user' && row.message_json !== null && readStoredMessage(row);
  if (!question || (question.metadata?.hasFailed ?? false) === hasFailed) return;
  const marked = { ...question, metadata: { ...question.metadata, hasFailed } };
  await write(
    getDataStore(),
    sql`UPDATE chat_messages SET message_json = ${JSON.stringify(marked)}, updated_at = CURRENT_TIMESTAMP
      WHERE id = ${question.id}`,
  );
}

type MessageOutline = Pick<ChatMessageRow, 'id' | 'role' | 'content' | 'is_aborted'>;

/** The latest first. */
const readOutline = (sessionId: string): Promise<MessageOutline[]> =>
  readAll(
    getDataStore(),
    sql`SELECT id, role, content, is_aborted FROM chat_messages
      WHERE session_id = ${sessionId} AND ${ownMessageRowSql()} ORDER BY ${LATEST_FIRST}`,
  );

const isQuestion = ({ role }: MessageOutline) => role === 'user';

/**
 * The stored form of a question that is being asked again, with everything after it. None when it isn't the last one, or
 * was never stored: `askedQuestions` is how many the user sees.
 */
async function findLastTurn(
  sessionId: string,
  question: ChatUiMessage,
  askedQuestions: number,
): Promise<readonly MessageOutline[]> {
  const messages = await readOutline(sessionId);
  if (messages.filter(isQuestion).length !== askedQuestions) return [];
  const turn = messages.slice(0, messages.findIndex(isQuestion) + 1);
  return turn.at(-1)?.content === getMessageText(question) ? turn : [];
}

export async function isLastQuestion(
  sessionId: string,
  question: ChatUiMessage,
  askedQuestions: number,
): Promise<boolean> {
  return (await findLastTurn(sessionId, question, askedQuestions)).length > 0;
}

/** False, and nothing is deleted, when the question isn't the last one that is stored. */
export async function takeBackLastTurn(
  sessionId: string,
  question: ChatUiMessage,
  askedQuestions: number,
): Promise<boolean> {
  const turn = await findLastTurn(sessionId, question, askedQuestions);
  await deleteMessages(turn);
  return turn.length > 0;
}

/** Puts a question that was asked again, and its new answer, into the place of the last turn. */
export function replaceLastTurn(
  sessionId: string,
  question: ChatUiMessage,
  askedQuestions: number,
  answer: ChatUiMessage,
  status: MessageStatus,
): Promise<ChatUiMessage> {
  return getDataStore().writeTransaction(async () => {
    await takeBackLastTurn(sessionId, question, askedQuestions);
    await addUiMessage(sessionId, question);
    return addUiMessage(sessionId, answer, status);
  });
}

/**
 * Takes back a question whose answer was stopped, together with that answer: the one with the id, else that of the last
 * turn, which may also have ended before the answer had a word.
 */
export async function deleteLastAbortedMessages(sessionId: string, abortedId?: string): Promise<boolean> {
  await requireSession(sessionId);
  const messages = await readOutline(sessionId);
  const place = abortedId === undefined ? 0 : messages.findIndex(({ id }) => id === abortedId);
  const last = messages[place];
  const isStopped = last?.role === 'assistant' && last.is_aborted === 1;
  const isUnanswered = last?.role === 'user' && abortedId === undefined;
  if (!isStopped && !isUnanswered) return false;
  const question = messages.slice(place).find(isQuestion);
  await deleteMessages([last, ...(question ? [question] : [])]);
  return true;
}

async function deleteMessages(messages: readonly MessageOutline[]): Promise<void> {
  const ids = valuesSql(messages.map(({ id }) => id));
  await write(getDataStore(), sql`UPDATE chat_messages SET ${softDeleteAssignmentsSql()} WHERE id IN ${ids}`);
}

const readMessage = (condition: SqlFragment): Promise<ChatMessageRow | null> =>
  readFirst(
    getDataStore(),
    sql`SELECT * FROM chat_messages WHERE ${ownMessageRowSql()} AND ${condition} LIMIT 1`,
  );
