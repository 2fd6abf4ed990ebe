import type { ChatSessionUpdates } from '#bridge/contract/chat.ts';
import { activeContentRowSql, softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { insertSql, joinSql, readAll, readFirst, sql, valuesSql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { findShownImages } from '#main/notes/components/inline-images.ts';
import type { ChatContextConfig, ChatSession } from '#shared/chat/session.ts';
import { chatSourceScopeKey, getChatContextMode } from '#shared/chat/source-scope.ts';
import { parseEditorMediaReference } from '#shared/notes/editor-media.ts';
import {
  assertChatNotesAccessible,
  assertChatScopeAccessible,
  type ChatScope,
  isScoped,
  scopeOfConfiguration,
} from '../access/chat-access.ts';
import {
  type ChatMessageRow,
  ownMessageRowSql,
  readStoredMessage,
  unreadableMessageSql,
} from './stored-message.ts';

/** The chats of the running account. One whose notes the account may no longer read can neither be shown nor go on. */

const INVALID_CONFIGURATION = 'Invalid workspace chat configuration';

export async function createSession(
  noteId: string | null,
  title: string,
  config: ChatContextConfig,
): Promise<ChatSession> {
  const scope = scopeOfConfiguration(config);
  const isWiki = getChatContextMode(config) === 'wiki';
  if ((isWiki && isScoped(scope)) || (noteId !== null && scope.workspaceId !== undefined)) {
    throw new Error(INVALID_CONFIGURATION);
  }
  await assertChatScopeAccessible(scope);
  if (noteId !== null) await assertChatNotesAccessible([noteId]);
  const id = createUuidV7();
  const context_config = JSON.stringify(config);
  await write(
    getDataStore(),
    insertSql('chat_sessions', { id, user_id: accountId(), note_id: noteId, title, context_config }),
  );
  return readBack(id);
}

export async function getSession(sessionId: string): Promise<ChatSession | null> {
  const session = await readFirst<ChatSession>(
    getDataStore(),
    sql`SELECT * FROM chat_sessions WHERE id = ${sessionId} AND ${activeContentRowSql()}`,
  );
  if (!session || !isOwn(session)) return null;
  await assertChatScopeAccessible(scopeOfConfiguration(session.context_config));
  if (session.note_id !== null) await assertChatNotesAccessible([session.note_id]);
  return session;
}

export async function requireSession(sessionId: string): Promise<ChatSession> {
  const session = await getSession(sessionId);
  if (!session) throw new Error('Session not found');
  return session;
}

/** The latest first. Without a note: those about no note or a personal one. */
export async function getSessions(noteId: string | null, workspaceId?: string): Promise<ChatSession[]> {
  if (workspaceId !== undefined) {
    if (noteId !== null) throw new Error(INVALID_CONFIGURATION);
    await assertChatScopeAccessible({ workspaceId });
  }
  if (noteId !== null) await assertChatNotesAccessible([noteId]);
  const isWanted =
    noteId === null
      ? sql`(note_id IS NULL OR note_id IN (
          SELECT note.id FROM lecture_notes AS note
          WHERE note.channel_id IS NULL AND ${activeContentRowSql('note')}))`
      : sql`note_id = ${noteId}`;
  const sessions = await readAll<ChatSession>(
    getDataStore(),
    sql`SELECT * FROM chat_sessions WHERE ${isWanted} AND ${activeContentRowSql()}
      ORDER BY julianday(updated_at) DESC, id DESC`,
  );
  const unreadable = await readAll<{ session_id: string }>(
    getDataStore(),
    sql`SELECT DISTINCT session_id FROM chat_messages WHERE ${unreadableMessageSql} AND ${ownMessageRowSql()}`,
  );
  const readonlyIds = new Set(unreadable.map(({ session_id }) => session_id));
  return sessions
    .filter((session) => {
      const scope = readScope(session);
      return isOwn(session) && scope && scope.workspaceId === workspaceId;
    })
    .map((session) => (readonlyIds.has(session.id) ? { ...session, is_readonly: true } : session));
}

/** It holds a message that this version can't read: who went on would go on from something else. */
export async function isReadonlySession(sessionId: string): Promise<boolean> {
  const unreadable = await readFirst(
    getDataStore(),
    sql`SELECT 1 FROM chat_messages
      WHERE session_id = ${sessionId} AND ${unreadableMessageSql} AND ${ownMessageRowSql()}`,
  );
  return unreadable !== null;
}

export async function updateSession(
  sessionId: string,
  { title, config, noteId }: ChatSessionUpdates,
): Promise<ChatSession> {
  const session = await requireSession(sessionId);
  if (noteId === null && !(await isAboutPersonalNote(session))) {
    throw new Error('Only a personal note chat can drop its note');
  }
  if (config) assertSameScope(scopeOfConfiguration(session.context_config), config);
  const assignments = [
    ...(title === undefined ? [] : [sql`title = ${title}`]),
    ...(config ? [sql`context_config = ${JSON.stringify(config)}`] : []),
    ...(noteId === null ? [sql`note_id = NULL`] : []),
  ];
  if (assignments.length === 0) throw new Error('No updates provided');
  await write(
    getDataStore(),
    sql`UPDATE chat_sessions SET ${joinSql(assignments, ', ')} WHERE id = ${sessionId} AND ${activeContentRowSql()}`,
  );
  return readBack(sessionId);
}

function assertSameScope(scope: ChatScope, config: ChatContextConfig): void {
  const next = scopeOfConfiguration(config);
  const isSame =
    scope.workspaceId === next.workspaceId &&
    chatSourceScopeKey(scope.sourceScope) === chatSourceScopeKey(next.sourceScope);
  if (!isSame) throw new Error('Chat workspace scope cannot be changed');
  if (isScoped(scope) && getChatContextMode(config) === 'wiki') throw new Error(INVALID_CONFIGURATION);
}

/** Unless the chat has got another title meanwhile. */
export async function nameSession(sessionId: string, expectedTitle: string, title: string): Promise<void> {
  await write(
    getDataStore(),
    sql`UPDATE chat_sessions SET title = ${title}
      WHERE id = ${sessionId} AND title = ${expectedTitle} AND ${activeContentRowSql()}`,
  );
}

/** With its messages, and with the images that nothing else shows. */
export async function deleteSession(sessionId: string): Promise<void> {
  await requireSession(sessionId);
  await getDataStore().writeTransaction(async (transaction) => {
    const images = await readImageIds(transaction, sessionId);
    const deletion = softDeleteAssignmentsSql();
    await write(
      transaction,
      sql`UPDATE chat_messages SET ${deletion} WHERE session_id = ${sessionId} AND ${activeContentRowSql()}`,
    );
    await write(
      transaction,
      sql`UPDATE chat_sessions SET ${deletion} WHERE id = ${sessionId} AND ${activeContentRowSql()}`,
    );
    if (images.length === 0) return;
    const shownElsewhere = await findShownImages(transaction, images);
    const unused = images.filter((id) => !shownElsewhere.has(id));
    await write(
      transaction,
      sql`UPDATE file_refs SET ${deletion}
        WHERE id IN ${valuesSql(unused)} AND kind = 'image' AND ${activeContentRowSql()}`,
    );
  });
}

async function readImageIds(transaction: DataStore, sessionId: string): Promise<string[]> {
  const rows = await readAll<ChatMessageRow>(
    transaction,
    sql`SELECT * FROM chat_messages
      WHERE session_id = ${sessionId} AND instr(message_json, 'orvo-file:') AND ${activeContentRowSql()}`,
  );
  const urls = rows.flatMap((row) =>
    (readStoredMessage(row)?.parts ?? []).flatMap((part) =>
      part.type === 'data-image' ? part.data.url : [],
    ),
  );
  return [...new Set(urls.flatMap((url) => parseEditorMediaReference(url) ?? []))];
}

async function readBack(id: string): Promise<ChatSession> {
  const session = await readFirst<ChatSession>(
    getDataStore(),
    sql`SELECT * FROM chat_sessions WHERE id = ${id}`,
  );
  if (!session) throw new Error('Session not found');
  return session;
}

const accountId = () => getAccountOperationContext()?.accountId ?? null;

const isOwn = ({ user_id }: ChatSession) => user_id === null || user_id === accountId();

/** Undefined for one that can't be understood: the other chats are listed all the same. */
function readScope({ context_config }: ChatSession): ChatScope | undefined {
  try {
    return scopeOfConfiguration(context_config);
  } catch {
    return undefined;
  }
}

async function isAboutPersonalNote({ note_id }: ChatSession): Promise<boolean> {
  const note = await readFirst(
    getDataStore(),
    sql`SELECT 1 FROM lecture_notes WHERE id = ${note_id} AND channel_id IS NULL`,
  );
  return note !== null;
}
