/*
 * Holds the migration steps that create the chat tables and bring older ones up to date. Most
 * steps look at the columns that exist before they change anything, so they can meet a table of
 * any age and can run twice. Columns go in through one helper, while dropping a NOT NULL needs a
 * full rebuild. The last step builds a JSON record for each message from its plain columns.
 */
import type { DatabaseSync } from 'node:sqlite';
import { columnExists, tableColumns, tableExists } from '../schema/tables.ts';
import { createChatMessagesTableSql, createChatSessionsTableSql } from './earlier-tables.ts';
import { rebuildTable } from './rebuild-table.ts';
import { isRecord, parseJson } from './rewrite-rows.ts';

export function addChatTables(database: DatabaseSync): void {
  database.exec(createChatSessionsTableSql());
  database.exec(createChatMessagesTableSql());
}

export function addAbortedFlag(database: DatabaseSync): void {
  if (!tableExists(database, 'chat_messages')) {
    database.exec(createChatMessagesTableSql(true));
    return;
  }
  addColumn(database, 'is_aborted', 'INTEGER DEFAULT 0');
}

export function allowChatsWithoutNote(database: DatabaseSync): void {
  const noteId = tableColumns(database, 'chat_sessions').find((column) => column.name === 'note_id');
  // SQLite can't drop a NOT NULL in place, hence the rebuild. A column that is already nullable,
  // or not found, needs nothing.
  if (noteId?.notnull !== 1) return;
  rebuildTable(database, { table: 'chat_sessions', createTableSql: createChatSessionsTableSql() });
}

export function addMessageAttachments(database: DatabaseSync): void {
  if (tableExists(database, 'chat_messages')) addColumn(database, 'attachments', 'TEXT');
}

/**
 * Gives every message that lacks one its full record (`message_json`). Also runs at each start: an older version of
 * the program, or a client that doesn't know the record, may have written messages without it.
 */
export function addMessageRecords(database: DatabaseSync): void {
  if (!tableExists(database, 'chat_messages')) return;
  // A column that this table lacks is replaced by a constant, so that the SELECT below still
  // compiles.
  const isAborted = columnExists(database, 'chat_messages', 'is_aborted') ? 'is_aborted' : '0';
  const attachments = columnExists(database, 'chat_messages', 'attachments') ? 'attachments' : 'NULL';
  addColumn(database, 'message_json', 'TEXT');
  addColumn(database, 'message_status', "TEXT CHECK (message_status IN ('complete', 'aborted', 'legacy'))");

  // Loads only the rowids up front; each message's content is then read singly. The query names
  // `message_json`, so it can be prepared only after the column was added.
  const rows = database
    .prepare('SELECT rowid AS position FROM chat_messages WHERE message_json IS NULL ORDER BY id')
    .all();
  const read = database.prepare(`
    SELECT id, role, content, ${isAborted} AS is_aborted, ${attachments} AS attachments, created_at
    FROM chat_messages WHERE rowid = ?`);
  const write = database.prepare(
    'UPDATE chat_messages SET message_json = ?, message_status = ? WHERE rowid = ?',
  );
  for (const { position } of rows) {
    const message = read.get(position ?? null) as unknown as StoredMessage;
    // A null flag counts as not aborted. 'complete' is never written here, so rebuilt records stay
    // distinguishable.
    const status = message.is_aborted === 1 ? 'aborted' : 'legacy';
    write.run(JSON.stringify(toLegacyUiMessage(message)), status, position ?? null);
  }
}

interface StoredMessage {
  readonly id: string | number;
  readonly role: string;
  readonly content: string;
  readonly is_aborted: number | null;
  readonly attachments: string | null;
  readonly created_at: string;
}

/**
 * The record's `id` is text while `dbId` keeps the stored type: a row with id 7 gives '7' and 7.
 * Attachments that are not a list count as none, and the metadata then has no `attachments` key.
 */
function toLegacyUiMessage(message: StoredMessage) {
  const parsed = parseJson(message.attachments);
  const attachments: unknown[] = Array.isArray(parsed) ? parsed : [];
  return {
    id: String(message.id),
    role: message.role,
    metadata: {
      dbId: message.id,
      createdAt: message.created_at,
      ...(attachments.length > 0 && { attachments }),
      ...(message.is_aborted === 1 && { isAborted: true }),
      isLegacy: true,
    },
    parts: [{ type: 'text', text: message.content }, ...attachments.map(toAttachmentPart)],
  };
}

function toAttachmentPart(attachment: unknown) {
  // Only an attachment with a `noteId` gets a part id, such as `note-42` for note 42.
  const named = isRecord(attachment) && 'noteId' in attachment;
  return {
    type: 'data-note-attachment',
    ...(named && { id: `note-${attachment.noteId}` }),
    data: attachment,
  };
}

function addColumn(database: DatabaseSync, column: string, definition: string): void {
  // ALTER TABLE has no IF NOT EXISTS for columns, and adding one twice is an error.
  if (columnExists(database, 'chat_messages', column)) return;
  database.exec(`ALTER TABLE chat_messages ADD COLUMN ${column} ${definition}`);
}
