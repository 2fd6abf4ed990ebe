/*
 * Shows an archived change beside what the row holds now, and turns it into a new personal note on
 * request. Preview and copy both go through the same check first, which reads the archived row,
 * compares its operation with its columns, and confirms that the account may have the text. Both
 * do so inside a transaction, so that what was checked is what is then shown or copied. The copy
 * is recorded under the archive id, and that record decides whether a later request gets the
 * earlier note, an error or a new note. The archived change itself is left in place.
 */
import { randomUUID } from 'node:crypto';
import type { UnappliedWritePreview } from '#bridge/contract/desktop-sync.ts';
import { workspaceAccessSnapshotSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { insertSql, rawSql, readFirst, sql, write } from '#main/database/store/sql.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { isRecoverableWrite } from '#shared/notes/unsynced-text.ts';
import { isPlainObject, parsePlainObject } from '#shared/plain-object.ts';
import { metadataForNoteComponent } from '#shared/rich-text/component-metadata.ts';
import {
  parseStoredRichText,
  serializeStoredRichText,
  tryParseStoredRichText,
} from '#shared/rich-text/stored.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { getOriginalText } from '#shared/transcript/text.ts';
import { ARCHIVE_ID } from './unapplied-writes.ts';

/** The way back for a text that isn't in the cloud: a new note holds it, and the old one stays as it is. */

const TEXT_FIELDS = ['title', 'content_text'] as const;
/**
 * Compared with the length of the JSON before it is parsed; a longer one is refused as not
 * supported.
 */
const LONGEST_OPERATION = 1_000_000;
const LONGEST_TITLE = 200;

/** Makes sure that a change is brought back once. */
export const RECOVERY_COPIES_TABLE = `CREATE TABLE IF NOT EXISTS desktop_sync_recovery_copies (
  archive_id TEXT PRIMARY KEY, note_id TEXT NOT NULL
)`;

interface ArchiveRow {
  table_name: string;
  row_id: string;
  reason_code: string;
  operation_json: string;
}

/**
 * Read with SELECT * from whichever table the archived change names, so the columns that only
 * components need are optional.
 */
interface CurrentRow {
  id: string;
  user_id: string | null;
  channel_id: string | null;
  note_id?: string;
  title: string | null;
  content_text?: string | null;
  deleted_at: string | null;
}

/** Refuses whatever isn't provably a text that this account has written here. */
export async function readRecoverableWrite(
  reader: DataStore,
  accountId: string,
  archiveId: string,
): Promise<{ archived: ArchiveRow; data: Record<string, unknown>; current: CurrentRow | null }> {
  // Needs the 64 lower-case hex digits of an archive id; anything else fails before the database
  // is asked.
  if (!accountId || !ARCHIVE_ID.test(archiveId)) throw new Error('desktop_sync_invalid_recovery_request');
  const archived = await readFirst<ArchiveRow>(
    reader,
    sql`SELECT table_name, row_id, reason_code, operation_json FROM desktop_sync_unapplied_writes
      WHERE id = ${archiveId}`,
  );
  const data = archived && readArchivedData(archived);
  if (!archived || !data) throw new Error('desktop_sync_recovery_not_supported');

  // A table name can't be a bound value and goes into the SQL as it is, so this has to stay behind
  // readArchivedData, which accepts the table first.
  const current = await readFirst<CurrentRow>(
    reader,
    sql`SELECT * FROM ${rawSql(archived.table_name)} WHERE id = ${archived.row_id}`,
  );
  // Either way is enough. The personal one needs two things: the row is this account's, and a
  // component also lies in a personal note of the account.
  const isOwn =
    (await isOfTeam(reader, archived, data, current, accountId)) ||
    (isPersonal(data, current, accountId) && (await isInOwnNote(reader, archived, data, current, accountId)));
  if (!isOwn) throw new Error('desktop_sync_recovery_owner_unconfirmed');
  // An empty string counts as a text here; null or a missing field doesn't.
  if (!TEXT_FIELDS.some((field) => typeof data[field] === 'string'))
    throw new Error('desktop_sync_recovery_no_text');
  return { archived, data, current };
}

function readArchivedData(archived: ArchiveRow): Record<string, unknown> | undefined {
  const { table_name, row_id, reason_code, operation_json } = archived;
  const isSupported =
    isRecoverableWrite({ table: table_name, reason: reason_code }) &&
    operation_json.length <= LONGEST_OPERATION;
  // When the change isn't supported or doesn't parse, the empty object leaves all four undefined,
  // so the match below fails instead of the destructuring.
  const { table, id, op, opData } = (isSupported && parsePlainObject(operation_json)) || {};
  const isMatch = table === table_name && id === row_id && (op === 'put' || op === 'patch');
  return isMatch && isPlainObject(opData) ? opData : undefined;
}

/**
 * A team's texts are written by all, whoever made their rows. The cloud was asked in this account's name to take this one;
 * meanwhile the note may have been deleted, have gone elsewhere, or have left this device with its channel.
 */
async function isOfTeam(
  reader: DataStore,
  { reason_code }: ArchiveRow,
  data: Record<string, unknown>,
  current: CurrentRow | null,
  accountId: string,
): Promise<boolean> {
  // A change that sets deleted_at, even to null, is about deleting and is refused here as well as
  // in isPersonal.
  if (reason_code === 'personal_sync_disabled' || 'deleted_at' in data) return false;
  // A patch often names no user; that counts as this account, and only another user's id is
  // refused.
  if ((data.user_id ?? accountId) !== accountId) return false;
  // A space in the change, a row that is gone, or a row with a channel settles it. Only a row that
  // is still here without a channel needs a look at its note, which may have one.
  if ((data.space_id ?? null) !== null || !current || current.channel_id !== null) return true;
  const note = await readFirst(
    reader,
    sql`SELECT 1 FROM lecture_notes WHERE id = ${current.note_id ?? ''} AND channel_id IS NOT NULL`,
  );
  return note !== null;
}

function isPersonal(data: Record<string, unknown>, current: CurrentRow | null, accountId: string): boolean {
  if ((data.space_id ?? null) !== null || 'deleted_at' in data) return false;
  if (data.user_id !== undefined && data.user_id !== null && data.user_id !== accountId) return false;
  // Of a row that is gone nobody else can say whose it was.
  if (!current) return data.space_id === null && data.user_id === accountId;
  // A row that names no user passes as this account's, as long as it has no channel.
  return current.channel_id === null && (current.user_id === null || current.user_id === accountId);
}

async function isInOwnNote(
  reader: DataStore,
  { table_name }: ArchiveRow,
  data: Record<string, unknown>,
  current: CurrentRow | null,
  accountId: string,
): Promise<boolean> {
  if (table_name !== 'note_components') return true;
  // A change that would put the component into another note than it is in now can't be confirmed
  // by either note.
  if (data.note_id !== undefined && current && data.note_id !== current.note_id) return false;
  // The change's own note comes first, since the component may be gone; a patch that doesn't name
  // it relies on the row.
  const noteId = String(data.note_id ?? current?.note_id ?? '');
  const note = await readFirst(
    reader,
    sql`SELECT 1 FROM lecture_notes WHERE id = ${noteId} AND channel_id IS NULL
      AND (user_id IS NULL OR user_id = ${accountId})`,
  );
  return note !== null;
}

export async function previewUnappliedRecovery(
  store: DataStore,
  accountId: string,
  archiveId: string,
): Promise<UnappliedWritePreview> {
  // One transaction, so that the row, its owner and the access to its channel belong to the same
  // state.
  return store.writeTransaction(async (transaction) => {
    const { data, current: stored } = await readRecoverableWrite(transaction, accountId, archiveId);
    // What others write in a channel that is closed now is nothing to show, though it is still here.
    const current = stored && (await isOpen(transaction, stored)) ? stored : null;
    return {
      currentExists: current !== null,
      currentDeleted: current !== null && current.deleted_at !== null,
      fields: TEXT_FIELDS.flatMap((field) => {
        const saved = data[field];
        if (typeof saved !== 'string') return [];
        // A missing row or column becomes null, so a saved "" doesn't match a title that is null,
        // though both look empty.
        const now = current?.[field] ?? null;
        return [{ field, saved, current: now, matches: saved === now }];
      }),
    };
  });
}

/**
 * The access condition is given a column to refer to, so the channel is handed in as a table of
 * one row, and a row comes back only if the condition holds.
 */
async function isOpen(reader: DataStore, { channel_id }: CurrentRow): Promise<boolean> {
  if (channel_id === null) return true;
  const access = workspaceAccessSnapshotSql('team', 'asked.channel');
  return (
    (await readFirst(
      reader,
      sql`SELECT 1 FROM (SELECT ${channel_id} AS channel) AS asked WHERE ${access}`,
    )) !== null
  );
}

/** The same change always answers the same note. */
export async function createUnappliedRecoveryCopy(
  store: DataStore,
  accountId: string,
  archiveId: string,
  title: string,
): Promise<{ noteId: string }> {
  // Something that isn't a string becomes an empty name and is refused before its length is read.
  // The limit is for the title as given: 200 letters and a trailing space are too long, though the
  // trimmed name would fit.
  const name = typeof title === 'string' ? title.trim() : '';
  if (!accountId || !ARCHIVE_ID.test(archiveId) || !name || title.length > LONGEST_TITLE) {
    throw new Error('desktop_sync_invalid_recovery_request');
  }
  return store.writeTransaction(async (transaction) => {
    // Comes before the look for an earlier copy, so its note id is given out only to an account
    // that passes the check.
    const { archived, data } = await readRecoverableWrite(transaction, accountId, archiveId);
    await transaction.exec(RECOVERY_COPIES_TABLE);
    // No row means no copy yet. Otherwise isThere is 1 only while the note exists, belongs to this
    // account, has no channel and isn't deleted.
    const earlier = await readFirst<{ note_id: string; isThere: number }>(
      transaction,
      sql`SELECT note_id, EXISTS (SELECT 1 FROM lecture_notes WHERE id = note_id AND user_id = ${accountId}
          AND channel_id IS NULL AND deleted_at IS NULL) AS isThere
        FROM desktop_sync_recovery_copies WHERE archive_id = ${archiveId}`,
    );
    // The record outlives its note: once the copy was deleted or moved into a channel, asking
    // again fails and makes no second one.
    if (earlier && !earlier.isThere) throw new Error('desktop_sync_recovery_copy_unavailable');
    if (earlier) return { noteId: earlier.note_id };

    const noteId = randomUUID();
    const { title: ownTitle, content_text: content } = data;
    const paragraph = (text: string) => ({ type: 'p', children: [{ text }] });
    // A change with title "A" and content "b" gives the paragraph "A", then the content, then the
    // whole operation as JSON. The last keeps the fields that aren't texts.
    const text = [
      ...(typeof ownTitle === 'string' ? [paragraph(ownTitle)] : []),
      ...(typeof content === 'string' ? readText(content) : []),
      paragraph(archived.operation_json),
    ];
    const note = {
      id: noteId,
      user_id: accountId,
      title: name,
      lecture_date: getLocalDateString(),
      type: 'note',
      status: 'draft',
    };
    const component = {
      id: randomUUID(),
      user_id: accountId,
      note_id: noteId,
      component_type: NOTE_MEMO_COMPONENT_TYPE,
      title: name,
      display_order: 0,
      content_text: serializeStoredRichText(text),
      metadata: metadataForNoteComponent(NOTE_MEMO_COMPONENT_TYPE, null),
    };
    // Written in the same transaction as note and component: if one insert fails, none remains,
    // and a later attempt starts afresh.
    const record = { archive_id: archiveId, note_id: noteId };
    await write(transaction, insertSql('lecture_notes', note));
    await write(transaction, insertSql('note_components', component));
    await write(transaction, insertSql('desktop_sync_recovery_copies', record));
    return { noteId };
  });
}

/** The lines of a transcript are stored in another way than what somebody types. */
function readText(content: string): RichTextValue {
  // Rich text is tried first; only what doesn't parse as such is read as transcript entries.
  // Entries "a", "" and "b" become "a" and "b" on two lines, and when no line is left the content
  // is taken as it stands.
  const lines = tryParseStoredRichText(content) ? [] : parseTranscriptEntries(content).map(getOriginalText);
  return parseStoredRichText(lines.filter(Boolean).join('\n') || content);
}
