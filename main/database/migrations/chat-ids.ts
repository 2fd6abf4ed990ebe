/*
 * Replaces old chat ids with UUIDv7 text ids in `chat_sessions` and `chat_messages`, and returns
 * at once when both tables already hold only such ids. Every new id is worked out in memory first,
 * in maps keyed by rowid and by old session id. Both tables are then rebuilt with SQL functions
 * that look their values up in those maps. Chats for orphaned messages are inserted between the
 * two rebuilds, so a message finds its chat in place when it is copied.
 */
import type { DatabaseSync } from 'node:sqlite';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { columnExists, tableExists } from '../schema/tables.ts';
import { createChatMessagesTableSql, createChatSessionsTableSql } from './earlier-tables.ts';
import { rebuildTable } from './rebuild-table.ts';
import { isRecord, parseJson } from './rewrite-rows.ts';
import { withSqlFunctions } from './sql-functions.ts';
import { readStoredTime } from './stored-time.ts';

/**
 * Checks only the shape: groups of 8-4-4-4-12 characters with a 7 leading the third. It has to
 * accept the same ids as the LIKE pattern below. An id kept by `mappedUuid` but refused by
 * `needsMigration` would make the migration run again each time.
 */
const UUID_V7 = /^.{8}-.{4}-7.{3}-.{4}-.{12}$/;
const UUID_V7_PATTERN = "'________-____-7___-____-____________'";

interface IdRow {
  /**
   * The rowid, which keys the id maps because an old id may be null.
   */
  readonly position: number;
  readonly id: unknown;
  readonly session_id: unknown;
  readonly created_at: unknown;
}

interface RecoveredSession {
  readonly id: string;
  readonly title: string;
  readonly createdAt: string;
}

/**
 * Chats and their messages get ids that any device can make. Messages whose chat is gone get a chat again, one for
 * each that was lost.
 */
export function giveChatsUuids(database: DatabaseSync): void {
  if (!needsMigration(database)) return;
  database.exec(createChatSessionsTableSql());
  database.exec(createChatMessagesTableSql(true));

  // One clock reading serves every row without a readable time, so such rows differ only by their
  // sequence number.
  const now = Date.now();
  const sessions = readIds(database, 'chat_sessions');
  const messages = readIds(database, 'chat_messages');
  const newIds = (rows: readonly IdRow[]) =>
    new Map(rows.map((row, index) => [row.position, mappedUuid(row.id, timeOf(row, now), index)]));
  const sessionIds = newIds(sessions);
  const messageIds = newIds(messages);

  // Messages know their chat only by its old id, so this second map goes from that id to the new
  // one. If two sessions share a key, such as 5 and '5', the later one in read order gets the
  // messages.
  const sessionIdByKey = new Map<string, string>();
  for (const { id, position } of sessions) {
    sessionIdByKey.set(keyForLegacyId(id), sessionIds.get(position) ?? missing('session', id));
  }
  // Has to follow the loop above, since a chat counts as lost when its key is not in the map yet.
  // Sequence numbers go on from the sessions: with 3 sessions (0 to 2), the first recovered chat
  // gets 3.
  const recovered = createRecoveredSessionRows(messages, sessionIdByKey, sessions.length, now);

  const functions = {
    own_session_id: (position: unknown) => sessionIds.get(position as number) ?? missing('session', position),
    session_id: (id: unknown) => sessionIdByKey.get(keyForLegacyId(id)) ?? missing('session', id),
    message_id: (position: unknown) => messageIds.get(position as number) ?? missing('message', position),
    with_message_id: (json: unknown, position: unknown) =>
      rewriteMessageJson(json, messageIds.get(position as number) ?? missing('message', position)),
  };
  withSqlFunctions(database, functions, () => {
    rebuildTable(database, {
      table: 'chat_sessions',
      createTableSql: createChatSessionsTableSql(),
      values: { id: 'own_session_id(old.rowid)', context_config: "coalesce(old.context_config, '{}')" },
      fallbacks: { title: "'Chat'" },
    });
    // Must wait until the sessions are rebuilt: `own_session_id` knows only the rowids read at the
    // start and would throw on a recovered row.
    insertSessions(database, recovered);
    rebuildTable(database, {
      table: 'chat_messages',
      createTableSql: createChatMessagesTableSql(true),
      values: {
        id: 'message_id(old.rowid)',
        session_id: 'session_id(old.session_id)',
        is_aborted: 'coalesce(old.is_aborted, 0)',
        message_json: 'with_message_id(old.message_json, old.rowid)',
      },
      fallbacks: { session_id: 'session_id(NULL)', role: "'user'", content: "''" },
    });
  });
}

function needsMigration(database: DatabaseSync): boolean {
  const hasMessages = tableExists(database, 'chat_messages');
  if (!tableExists(database, 'chat_sessions')) return hasMessages;
  const isText = (table: string, column: string) =>
    database.prepare('SELECT type FROM pragma_table_info(?) WHERE name = ?').get(table, column)?.type ===
    'TEXT';
  const anyRow = (sql: string) => database.prepare(`${sql} LIMIT 1`).get() !== undefined;

  if (!isText('chat_sessions', 'id')) return true;
  if (hasMessages && !(isText('chat_messages', 'id') && isText('chat_messages', 'session_id'))) return true;
  if (anyRow(`SELECT 1 FROM chat_sessions WHERE id IS NULL OR id NOT LIKE ${UUID_V7_PATTERN}`)) return true;
  if (!hasMessages) return false;
  // NOT IN is never true when the subquery yields a NULL, so orphans would go unnoticed. The check
  // for null session ids above has already returned in that case.
  return anyRow(`
    SELECT 1 FROM chat_messages
    WHERE session_id IS NULL OR session_id NOT IN (SELECT id FROM chat_sessions)
      OR id IS NULL OR id NOT LIKE ${UUID_V7_PATTERN}`);
}

/** In the order in which the rows were made. Only what new ids depend on: messages are large. */
function readIds(database: DatabaseSync, table: string): IdRow[] {
  const value = (column: string) => (columnExists(database, table, column) ? column : `NULL AS ${column}`);
  const rows = database
    .prepare(
      `SELECT rowid AS position, id, ${value('session_id')}, ${value('created_at')} FROM ${table} ORDER BY created_at, id`,
    )
    .all();
  return rows as unknown as IdRow[];
}

function timeOf(row: IdRow, now: number): number {
  return readStoredTime(row.created_at) ?? now;
}

/** An id that is new already stays, with whatever refers to it. */
function mappedUuid(oldId: unknown, msecs: number, seq: number): string {
  return typeof oldId === 'string' && UUID_V7.test(oldId) ? oldId : createUuidV7({ msecs, seq });
}

/** An id may be a number in one table and its digits in the other. Missing ones all name one lost chat. */
function keyForLegacyId(id: unknown): string {
  return id === null ? '' : String(id);
}

/** Adds the new sessions to the map. */
function createRecoveredSessionRows(
  messages: readonly IdRow[],
  sessionIdByKey: Map<string, string>,
  firstSequence: number,
  now: number,
): RecoveredSession[] {
  const recovered: RecoveredSession[] = [];
  for (const message of messages) {
    const key = keyForLegacyId(message.session_id);
    if (sessionIdByKey.has(key)) continue;
    const time = timeOf(message, now);
    // A lost chat whose id is already a UUIDv7 keeps it, so its messages go on pointing to the
    // same id.
    const id = mappedUuid(key, time, firstSequence + recovered.length);
    sessionIdByKey.set(key, id);
    recovered.push({
      id,
      title: message.session_id === null ? 'Recovered Chat' : `Recovered Chat ${message.session_id}`,
      createdAt: typeof message.created_at === 'string' ? message.created_at : new Date(time).toISOString(),
    });
  }
  return recovered;
}

function insertSessions(database: DatabaseSync, sessions: readonly RecoveredSession[]): void {
  const insert = database.prepare(`
    INSERT INTO chat_sessions (id, note_id, title, context_config, created_at, updated_at)
    VALUES (?, NULL, ?, '{"availableContexts":[]}', ?, ?)`);
  for (const { id, title, createdAt } of sessions) insert.run(id, title, createdAt, createdAt);
}

/**
 * The record carries the row's id twice, and both copies must follow the new one:
 * `{"id":"5","metadata":{"dbId":5}}` gets the new id in both places, and other fields stay. A
 * parsed value that is no record leaves the text as it was, and a null column stays null.
 */
function rewriteMessageJson(json: unknown, id: string): string | null {
  if (typeof json !== 'string') return null;
  const message = parseJson(json);
  if (!isRecord(message)) return json;
  const metadata = isRecord(message.metadata) ? message.metadata : {};
  return JSON.stringify({ ...message, id, metadata: { ...metadata, dbId: id } });
}

function missing(kind: 'session' | 'message', oldId: unknown): never {
  throw new Error(`Missing chat UUID mapping for ${kind} ${oldId}`);
}
