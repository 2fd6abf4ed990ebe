import type { DatabaseSync } from 'node:sqlite';
import { columnExists } from '../schema/tables.ts';
import { type EntityIdMap, loadEntityIdMap, toLegacyInteger } from './entity-id-map.ts';
import { isRecord, parseJson, rewriteTexts } from './rewrite-rows.ts';

/** Chat messages name the notes they had as context; here those names follow the notes to their new ids. */

/**
 * Changes attachments all or none: a message that names one note we can't map keeps every old id, and the later
 * migrations decide about it.
 */
class AttachmentRewrite {
  changed = false;
  #unmapped = false;
  readonly #noteIds: EntityIdMap;

  constructor(noteIds: EntityIdMap) {
    this.#noteIds = noteIds;
  }

  /** One attachment, or a list of them at any depth. */
  apply(value: unknown): unknown {
    if (Array.isArray(value)) return value.map((element) => this.apply(element));
    if (!isRecord(value)) return value;
    const integer = toLegacyInteger(value.noteId);
    if (integer === undefined) return value;

    const noteId = this.#noteIds.get(integer);
    if (noteId === undefined) this.#unmapped = true;
    this.changed = true;
    return { ...value, noteId };
  }

  textOf(result: unknown, before: string | null): string | null {
    return this.changed && !this.#unmapped ? JSON.stringify(result) : before;
  }
}

/** The `attachments` column. */
export function rewriteChatMessageAttachments(text: string | null, noteIds: EntityIdMap): string | null {
  const attachments = parseJson(text);
  if (!Array.isArray(attachments)) return text;
  const rewrite = new AttachmentRewrite(noteIds);
  return rewrite.textOf(rewrite.apply(attachments), text);
}

/** The attachments inside the message's full record. */
export function rewriteChatMessageJsonPayloads(text: string | null, noteIds: EntityIdMap): string | null {
  const message = parseJson(text);
  if (!isRecord(message)) return text;
  const rewrite = new AttachmentRewrite(noteIds);
  const { parts, metadata } = message;

  if (Array.isArray(parts)) {
    message.parts = parts.map((part: unknown) => {
      if (!isRecord(part) || part.type !== 'data-note-attachment') return part;
      const data = rewrite.apply(part.data);
      const renamed = isRecord(data) && data !== part.data;
      return { ...part, ...(renamed && { id: `note-${data.noteId}` }), data };
    });
  }
  if (isRecord(metadata) && 'attachments' in metadata) {
    message.metadata = { ...metadata, attachments: rewrite.apply(metadata.attachments) };
  }
  return rewrite.textOf(message, text);
}

/** Follows old note ids wherever they stand in a message, such as deep inside a tool's result. */
export function rewriteRemainingNoteIds(database: DatabaseSync): void {
  const noteIds = loadEntityIdMap(database, 'lecture_note');
  if (noteIds.size > 0) rewriteMessages(database, noteIds, 'keep');
}

/** What still names a note by its old id names a note that is gone. */
export function clearUnmappedNoteIds(database: DatabaseSync): void {
  rewriteMessages(database, loadEntityIdMap(database, 'lecture_note'), 'clear');
}

type UnmappedIds = 'keep' | 'clear';

function rewriteMessages(database: DatabaseSync, noteIds: EntityIdMap, unmapped: UnmappedIds): void {
  if (!columnExists(database, 'chat_messages', 'message_json')) return;
  const target = { table: 'chat_messages', column: 'message_json', where: 'message_json IS NOT NULL' };
  rewriteTexts(database, target, (text) => {
    const message = parseJson(text);
    return rewriteJsonValue(message, noteIds, unmapped) ? JSON.stringify(message) : text;
  });
}

/** Works in place; true when something changed. */
function rewriteJsonValue(value: unknown, noteIds: EntityIdMap, unmapped: UnmappedIds): boolean {
  if (typeof value !== 'object' || value === null) return false;
  const members = value as Record<string, unknown>;
  let changed = false;
  for (const [key, member] of Object.entries(members)) {
    const next = Array.isArray(value) ? undefined : newNoteName(key, member, noteIds, unmapped);
    if (next !== undefined) members[key] = next;
    if (next !== undefined || rewriteJsonValue(member, noteIds, unmapped)) changed = true;
  }
  return changed;
}

/** Undefined for what is no old note id, or stays one. */
function newNoteName(
  key: string,
  value: unknown,
  noteIds: EntityIdMap,
  unmapped: UnmappedIds,
): string | null | undefined {
  if (key === 'noteId') {
    const integer = toLegacyInteger(value);
    if (integer === undefined) return undefined;
    return noteIds.get(integer) ?? (unmapped === 'clear' ? null : undefined);
  }
  const digits = key === 'id' && typeof value === 'string' ? /^note-([0-9]+)$/.exec(value)?.[1] : undefined;
  if (digits === undefined) return undefined;
  const noteId = noteIds.get(Number(digits));
  if (noteId !== undefined) return `note-${noteId}`;
  return unmapped === 'clear' ? `note-deleted-${digits}` : undefined;
}
