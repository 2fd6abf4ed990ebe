import { activeContentRowSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { UNREADABLE_MESSAGE_SQL } from '#main/database/schema/schema.ts';
import { rawSql, type SqlFragment, sql } from '#main/database/store/sql.ts';
import type { ChatMessagePart, ChatUiMessage, NoteAttachment } from '#shared/chat/message.ts';
import { isPlainObject, parsePlainObject } from '#shared/plain-object.ts';

export type MessageStatus = 'complete' | 'aborted';

export interface ChatMessageRow {
  id: string;
  session_id: string;
  role: ChatUiMessage['role'];
  /** The text alone. */
  content: string;
  is_aborted: number | null;
  /** A list of `NoteAttachment` as JSON. */
  attachments: string | null;
  /** The whole message as JSON; null in rows of the first versions. */
  message_json: string | null;
  message_status: MessageStatus | 'legacy' | null;
  created_at: string;
}

/**
 * Oldest first. The device that has made a row writes its time otherwise than the database does, and rows come down in
 * any order; the ids of messages sort by when they were made, to the millisecond.
 */
export const OLDEST_FIRST = rawSql('julianday(created_at), id');
export const LATEST_FIRST = rawSql('julianday(created_at) DESC, id DESC');

/**
 * The messages that count. Who moves a note into a channel takes its chats along: the other members' devices know them then,
 * and could put words into them. Nobody else can write outside channels, whatever account an old message names.
 */
export const ownMessageRowSql = (): SqlFragment =>
  sql`(channel_id IS NULL OR user_id IS NULL OR user_id IS ${getAccountOperationContext()?.accountId ?? null})
    AND ${activeContentRowSql()}`;

/** Its record is there but is none that this version can read: the chat can be looked at, and no more. */
export const unreadableMessageSql = rawSql(UNREADABLE_MESSAGE_SQL);

/** Null for a message that can't be read; the others are still shown. */
export function readStoredMessage(row: ChatMessageRow): ChatUiMessage | null {
  if (row.message_json === null) return createLegacyUiMessage(row);
  const message = parsePlainObject(row.message_json);
  if (!message || !Array.isArray(message.parts)) return null;
  const { metadata, parts } = message;
  return {
    ...message,
    id: row.id,
    role: row.role,
    ...(isPlainObject(metadata) && { metadata: withReadableAttachments(metadata) }),
    parts: parts.filter(isPart),
  };
}

function withReadableAttachments(metadata: Record<string, unknown>): Record<string, unknown> {
  const { attachments, ...others } = metadata;
  if (Array.isArray(attachments)) return { ...others, attachments: attachments.filter(isPlainObject) };
  return others;
}

function isPart(part: unknown): part is ChatMessagePart {
  if (!isPlainObject(part) || typeof part.type !== 'string') return false;
  if (part.type === 'text' || part.type === 'reasoning') return typeof part.text === 'string';
  return !part.type.startsWith('data-') || isPlainObject(part.data);
}

function createLegacyUiMessage(row: ChatMessageRow): ChatUiMessage {
  const attachments = readAttachments(row.attachments);
  return {
    id: row.id,
    role: row.role,
    metadata: {
      dbId: row.id,
      createdAt: row.created_at,
      ...(attachments.length > 0 && { attachments }),
      ...(row.is_aborted === 1 && { isAborted: true }),
      isLegacy: true,
    },
    parts: [
      { type: 'text', text: row.content },
      ...attachments.map((data) => ({
        type: 'data-note-attachment' as const,
        id: `note-${data.noteId}`,
        data,
      })),
    ],
  };
}

function readAttachments(json: string | null): NoteAttachment[] {
  try {
    const attachments: unknown = JSON.parse(json ?? '');
    return Array.isArray(attachments)
      ? (attachments.filter(isPlainObject) as unknown as NoteAttachment[])
      : [];
  } catch {
    return [];
  }
}
