import type { DataStore } from '#main/database/store/data-store.ts';
import {
  hasTable,
  insertSql,
  rawSql,
  readAll,
  readFirst,
  sql,
  valuesSql,
  write,
} from '#main/database/store/sql.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import {
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';
import { buildEnqueuePutSql } from '#main/foundation/records/upload-queue.ts';
import { noteContentRows, planSpaceMove } from '#main/notes/spaces/space-moves.ts';
import { isNoteEmptyForCleanup } from '#shared/notes/empty-note.ts';
import { mergeNoteMemoContents, NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { metadataForNoteComponent } from '#shared/rich-text/component-metadata.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import type { RemovalRef } from './removal-verification.ts';

/**
 * Somebody writes and records offline in a channel, and is taken out of it meanwhile. The cloud refuses all of it, and the
 * rows would go from here together with the channel's. So what is nowhere else becomes the user's own first.
 */

interface Component {
  readonly id: string;
  readonly note_id: string;
  readonly channel_id: string;
  readonly component_type: string;
  readonly content_text: string | null;
  readonly metadata: string | null;
}

/** Of a colleague's note. */
interface KeptPart {
  readonly from: string;
  readonly to: string;
  /** Of the components that went along. */
  readonly types: ReadonlySet<string>;
}

/** Of these reasons the first two say that the cloud has the row, and of the last it was never asked. */
const KNOWN_REASONS = "('stale_hlc', 'tombstone_exists', 'personal_sync_disabled')";

/**
 * A whole row that was refused. Removed rows have left the engine's books, so these can't tell: there a colleague's row
 * looks the same.
 */
const isUnsentSql = (table: SyncTableName, accountId: string) => sql`(${rawSql(table)}.channel_id IS NOT NULL
  AND ${rawSql(table)}.deleted_at IS NULL AND ${isOwnSql(accountId)}
  AND EXISTS (SELECT 1 FROM desktop_sync_unapplied_writes AS refused
    WHERE refused.table_name = ${table} AND refused.row_id = ${rawSql(table)}.id
      AND refused.operation_json ->> 'op' = 'put' AND refused.reason_code NOT IN ${rawSql(KNOWN_REASONS)}))`;

/** What has never come from the cloud names no user. */
const isOwnSql = (accountId: string) => sql`(user_id IS NULL OR user_id = ${accountId})`;

/** Null when there was nothing. What it keeps isn't to be removed any more. */
export async function keepUnsentRows(
  store: DataStore,
  accountId: string,
  removed: readonly RemovalRef[],
): Promise<readonly KeptPart[] | null> {
  if (!(await hasTable(store, 'desktop_sync_unapplied_writes'))) return null;
  const idsOf = (table: SyncTableName) =>
    valuesSql(removed.filter((row) => row.table === table).map(({ id }) => id));
  return store.writeTransaction(async (transaction) => {
    const notes = await readAll<{ id: string }>(
      transaction,
      sql`SELECT id FROM lecture_notes WHERE id IN ${idsOf('lecture_notes')} AND ${isUnsentSql('lecture_notes', accountId)}`,
    );
    const components = await readAll<Component>(
      transaction,
      sql`SELECT id, note_id, channel_id, component_type, content_text, metadata FROM note_components
        WHERE id IN ${idsOf('note_components')} AND ${isUnsentSql('note_components', accountId)}
          AND note_id NOT IN ${valuesSql(notes.map(({ id }) => id))}
        ORDER BY note_id, display_order, id`,
    );
    const queued = await readFirst<{ id: number | null }>(
      transaction,
      sql`SELECT max(id) AS id FROM ps_crud`,
    );
    const kept = new Set(notes.map(({ id }) => id));
    const parts: KeptPart[] = [];
    for (const [noteId, ofNote] of Map.groupBy(components, (component) => component.note_id)) {
      const isRemoved = removed.some(({ table, id }) => table === 'lecture_notes' && id === noteId);
      const target = await takeComponentsAlong(transaction, noteId, ofNote, isRemoved);
      if (!target) continue;
      kept.add(target);
      const types = new Set(ofNote.map(({ component_type }) => component_type));
      parts.push({ from: noteId, to: target, types });
    }
    if (kept.size === 0) return null;

    const rows = await makePersonal(transaction, [...kept], accountId);
    // As changes they would be refused, since the cloud has none of these rows. They go up whole.
    await write(
      transaction,
      sql`DELETE FROM ps_crud WHERE id > ${queued?.id ?? 0} AND data ->> 'op' = 'PATCH'`,
    );
    for (const [table, ids] of rows) await sendAnew(transaction, table, ids);
    return parts;
  });
}

/** Answers the note that has them now, or null when they hold nothing. */
async function takeComponentsAlong(
  transaction: DataStore,
  noteId: string,
  components: readonly Component[],
  isRemoved: boolean,
): Promise<string | null> {
  const note = await readFirst<{
    title: string | null;
    lecture_date: string;
    channel_id: string | null;
    deleted_at: string | null;
  }>(
    transaction,
    sql`SELECT title, lecture_date, channel_id, deleted_at FROM lecture_notes WHERE id = ${noteId}`,
  );
  // Its move into the channel was refused, too.
  if (note && !isRemoved && note.deleted_at === null && note.channel_id === null) return noteId;
  if (isNoteEmptyForCleanup(components)) return null;

  const target = createUuidV7();
  await write(
    transaction,
    insertSql('lecture_notes', {
      id: target,
      title: note?.title ?? null,
      lecture_date: note?.lecture_date ?? getLocalDateString(),
      type: 'note',
      status: 'draft',
    }),
  );
  const ids = new Set(components.map(({ id }) => id));
  // Only slides show them, and those stay behind.
  const [onSlides, others] = [true, false].map((isWanted) =>
    components.filter((component) => isOnSlidesBeyond(component, ids) === isWanted),
  ) as [Component[], Component[]];
  const moved = valuesSql(others.map(({ id }) => id));
  await write(transaction, sql`UPDATE note_components SET note_id = ${target} WHERE id IN ${moved}`);
  if (await hasTable(transaction, 'transcript_gaps')) {
    await write(
      transaction,
      sql`UPDATE transcript_gaps SET note_id = ${target} WHERE note_id = ${noteId} AND component_id IN ${moved}`,
    );
  }
  await writeIntoBody(transaction, target, others, onSlides);
  await dropRefusals(
    transaction,
    'note_components',
    onSlides.map(({ id }) => id),
  );
  return target;
}

function isOnSlidesBeyond({ component_type, metadata }: Component, ids: ReadonlySet<string>): boolean {
  if (!component_type.startsWith('slide_')) return false;
  return !ids.has(String(parsePlainObject(metadata ?? '')?.slidesComponentId));
}

async function writeIntoBody(
  transaction: DataStore,
  noteId: string,
  components: readonly Component[],
  texts: readonly Component[],
): Promise<void> {
  if (texts.length === 0) return;
  const body = components.find(({ component_type }) => component_type === NOTE_MEMO_COMPONENT_TYPE);
  const content_text = texts.reduce(
    (text, { content_text: more }) => mergeNoteMemoContents(text, more),
    body?.content_text ?? null,
  );
  if (body) {
    await write(
      transaction,
      sql`UPDATE note_components SET content_text = ${content_text} WHERE id = ${body.id}`,
    );
    return;
  }
  await write(
    transaction,
    insertSql('note_components', {
      id: createUuidV7(),
      note_id: noteId,
      component_type: NOTE_MEMO_COMPONENT_TYPE,
      title: NOTE_MEMO_TITLE,
      content_text,
      metadata: metadataForNoteComponent(NOTE_MEMO_COMPONENT_TYPE, null),
    }),
  );
}

/** Of the notes and what hangs on them all that is in a channel; of files only those that the cloud hasn't got. */
async function makePersonal(
  transaction: DataStore,
  noteIds: readonly string[],
  accountId: string,
): Promise<[SyncTableName, string[]][]> {
  const move = await planSpaceMove(transaction, noteIds, null, accountId);
  const rows: [SyncTableName, string[]][] = [];
  for (const { table, condition } of noteContentRows(move)) {
    const isNew =
      table === 'file_refs'
        ? sql`(user_id IS NULL OR ${isUnsentSql(table, accountId)})`
        : isOwnSql(accountId);
    const found = await readAll<{ id: string }>(
      transaction,
      sql`SELECT id FROM ${rawSql(table)}
        WHERE ${condition} AND channel_id IS NOT NULL AND deleted_at IS NULL AND ${isNew}`,
    );
    const ids = found.map(({ id }) => id);
    const place = rawSql(
      table === 'lecture_notes' ? 'channel_id = NULL, folder_id = NULL' : 'channel_id = NULL',
    );
    await write(transaction, sql`UPDATE ${rawSql(table)} SET ${place} WHERE id IN ${valuesSql(ids)}`);
    rows.push([table, ids]);
  }
  return rows;
}

async function sendAnew(transaction: DataStore, table: SyncTableName, ids: readonly string[]): Promise<void> {
  const definition = DESKTOP_SYNC_TABLE_DEFINITIONS.find((candidate) => candidate.table === table);
  if (!definition) return;
  const rows = valuesSql(ids);
  await write(transaction, sql`${rawSql(buildEnqueuePutSql(definition))} WHERE id IN ${rows}`);
  await write(
    transaction,
    sql`DELETE FROM pending_sync_removals WHERE table_name = ${table} AND row_id IN ${rows}`,
  );
  await dropRefusals(transaction, table, ids);
}

/** All that was refused of them stands in personal notes. */
async function dropRefusals(
  transaction: DataStore,
  table: SyncTableName,
  ids: readonly string[],
): Promise<void> {
  await write(
    transaction,
    sql`DELETE FROM desktop_sync_unapplied_writes
      WHERE table_name = ${table} AND row_id IN ${valuesSql(ids)} AND operation_json ->> 'op' <> 'delete'`,
  );
}
