/*
 * Copies the rows of a move from one account's database into another and keeps proof of what was
 * written. writeCopies takes a CopyWriter through a fixed order: files, then the planned rows,
 * then rows that stay on the device. Each step fills maps of new ids, files and folder paths that
 * later steps look up. Synced rows are collected with a digest; writeReceipt stores these per job,
 * and assertCopiesUnchanged compares them with the target's rows.
 */
import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { TransferKind } from '#main/accounts/stores/transfer-guards.ts';
import type { DataStore, SqlRow, SqlValue } from '#main/database/store/data-store.ts';
import { hasTable, insertSql, readAll, readFirst, sql, valuesSql, write } from '#main/database/store/sql.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { assertMimeTypeMatchesFileRefKind } from '#main/notes/components/component-files.ts';
import { HASHABLE_BYTES, inodeOf } from '#main/notes/files/file-metadata-repository.ts';
import { CONTEXTS_TABLE } from '#main/notes/keywords/context-store.ts';
import { GAPS_TABLE } from '#main/notes/transcripts/transcript-gaps.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { TransferFile, TransferItem } from '../journal/journal.ts';
import { rewriteText } from './media-links.ts';
import type { MovedFile, MovedFiles } from './moved-files.ts';
import { digestRow, readRow, TABLE_OF_KIND } from './row-digests.ts';

/** Writes into the target what the source has, under new ids and in the name of the new owner. */

export interface CopyPlan {
  readonly source: DataStore;
  readonly sourceAccountId: string | null;
  readonly targetAccountId: string | null;
  readonly targetSpaceId: string | null;
  readonly rootId: string;
  /**
   * A folder has to come before the folders inside it, because its path is built from the one
   * noted for its parent.
   */
  readonly items: readonly TransferItem[];
  readonly found: MovedFiles;
  readonly copies: readonly TransferFile[];
  /** The target's folder of stored files. */
  readonly folder: string;
}

/**
 * A row as written to the target: its new id, and a digest computed for the target account.
 */
export interface CopiedRow {
  readonly kind: TransferKind;
  readonly id: string;
  readonly digest: string;
}

interface Copy {
  readonly inode: string;
  readonly path: string;
  readonly file: MovedFile;
  readonly hash: string;
  readonly size: number;
}

/**
 * Columns whose text may name ids or files of the source. A kind of row that lacks one of them, or
 * has null there, passes through unchanged.
 */
const REWRITTEN = ['content_text', 'metadata', 'context_config', 'content', 'attachments', 'message_json'];

/** In one transaction of the target, and of the source row by row: the rows there are held. Answers all that it wrote. */
export async function writeCopies(
  target: DataStore,
  plan: CopyPlan,
  nextTurn: () => Promise<void>,
): Promise<CopiedRow[]> {
  // One writer serves one move: its maps and its list of written rows build up from step to step.
  const writer = new CopyWriter(target, plan);
  await writer.writeFiles();
  for (const item of plan.items) {
    await nextTurn();
    await writer.writeRow(item);
  }
  await writer.writeLocalRows();
  return writer.written;
}

class CopyWriter {
  readonly written: CopiedRow[] = [];
  readonly #target: DataStore;
  readonly #plan: CopyPlan;
  /**
   * By the path of the source file. A file without an entry here has no copy, and what refers to
   * it gets null or no link.
   */
  readonly #copies = new Map<string, Copy>();
  /**
   * From each source id to the id planned for its copy.
   */
  readonly #ids: ReadonlyMap<string, string>;
  /**
   * What a link in a text is turned into: the path of the copy or, for pictures, the id of a file
   * reference.
   */
  readonly #places = new Map<string, { path: string } | { pictureId: string }>();
  /**
   * By the source id of the folder, with the path it has in the target.
   */
  readonly #folderPaths = new Map<string, string>();
  /** Two components may share a file, and then share its reference, too. */
  readonly #made = new Map<string, string>();
  readonly #owner: { user_id: string | null; channel_id: string | null };

  constructor(target: DataStore, plan: CopyPlan) {
    this.#target = target;
    this.#plan = plan;
    this.#ids = new Map(plan.items.map(({ sourceId, targetId }) => [sourceId, targetId]));
    this.#owner = { user_id: plan.targetAccountId, channel_id: plan.targetSpaceId };
  }

  /** First of all, since everything else names them. */
  async writeFiles(): Promise<void> {
    const { found, copies, folder } = this.#plan;
    for (const { source, target, hash, size } of copies) {
      const file = found.files.get(source);
      // Originals of pictures stand in no table.
      if (!file) continue;
      const copy = path.join(folder, target);
      // The copy must be on the disk by now, or stat throws. As bigint, since inode numbers may be
      // beyond what a plain number holds exactly.
      const inode = inodeOf(await stat(copy, { bigint: true }));
      this.#copies.set(source, { inode, path: copy, file, hash, size });
      await this.#insert('file_metadata', {
        inode,
        file_path: copy,
        file_name: file.name,
        file_size: size,
        mime_type: file.mimeType,
        // As of every other file: large ones are known by their size.
        hash_sha256: size < HASHABLE_BYTES ? hash : null,
      });
    }
    // Only after the loop above, when every copy is known. A link to a file that wasn't copied
    // gets no place.
    for (const [linked, kind] of found.links) {
      const copy = this.#copies.get(linked);
      if (!copy) continue;
      const place =
        kind === 'picture' ? { pictureId: await this.#makeReference(copy, 'image') } : { path: copy.path };
      this.#places.set(linked, place);
    }
  }

  async writeRow({ kind, sourceId, targetId, digest }: TransferItem): Promise<void> {
    const { source, sourceAccountId, found } = this.#plan;
    // Leaves out references that the search for files didn't list. #joinToFile makes the same
    // check, so no component names a reference that was never written.
    if (kind === 'file_ref' && !found.references.has(sourceId)) return;
    const row = await readRow(source, kind, sourceId);
    // The digest in the plan is that of the source row when the move was planned. If the row has
    // since been edited or is gone, the move fails instead of copying something other than what
    // was planned.
    if (!row || digestRow(kind, row, sourceAccountId) !== digest)
      throw new CodedError('transfer_source_changed');
    // The source's updated_hlc is left out of the insert, so it doesn't reach the target.
    const { updated_hlc: _, ...values } = row;
    for (const column of REWRITTEN) {
      const text = values[column];
      if (typeof text !== 'string') continue;
      values[column] = rewriteText(text, { ids: this.#ids, files: this.#places });
    }
    // Later entries win: the new owner replaces the old one, and what #joinToOthers returns
    // replaces both. That is how chats get a null channel_id even when the target is a space.
    const copy = { ...values, ...this.#owner, id: targetId, deleted_at: null };
    await this.#writeSynced(kind, { ...copy, ...(await this.#joinToOthers(kind, row)) });
    // The reference is written before the link that names it. A reference whose file has no copy
    // gets its row but no link.
    if (kind === 'file_ref') await this.#link(targetId, this.#copyOf(found.references.get(sourceId)));
  }

  /** What stays on the device that it is made on. */
  async writeLocalRows(): Promise<void> {
    const notes = this.#plan.items.filter(({ kind }) => kind === 'note').map(({ sourceId }) => sourceId);
    // The source may lack these two tables, which then counts as having no rows. In the target
    // they are created only when there is something to put in.
    const readLocal = async (table: 'note_transcription_context' | 'transcript_gaps') =>
      (await hasTable(this.#plan.source, table))
        ? readAll(
            this.#plan.source,
            table === 'transcript_gaps'
              ? sql`SELECT * FROM transcript_gaps WHERE note_id IN ${valuesSql(notes)}`
              : sql`SELECT * FROM note_transcription_context WHERE note_id IN ${valuesSql(notes)}`,
          )
        : [];
    const contexts = await readLocal('note_transcription_context');
    if (contexts.length > 0) await this.#target.exec(CONTEXTS_TABLE);
    for (const row of contexts) {
      // Goes through #insert and not #writeSynced: rows that stay on the device don't appear in
      // the list of written rows, nor in a receipt made from it.
      await this.#insert('note_transcription_context', { ...row, note_id: this.#newId(row.note_id) });
    }
    // A voice that is known keeps its number when the recording goes on. Whose it is, is a matter of the account.
    const voices = await readAll(
      this.#plan.source,
      sql`SELECT * FROM speaker_voiceprints WHERE note_id IN ${valuesSql(notes)}`,
    );
    for (const row of voices) {
      const unknown = { profile_id: null, suggested_profile_id: null, source: null };
      await this.#insert('speaker_voiceprints', {
        ...row,
        ...unknown,
        id: createUuidV7(),
        note_id: this.#newId(row.note_id),
      });
    }
    const gaps = await readLocal('transcript_gaps');
    if (gaps.length > 0) await this.#target.exec(GAPS_TABLE);
    for (const row of gaps) {
      const component_id = this.#newId(row.component_id);
      // A gap whose component isn't part of the move has nothing to belong to in the target, so it
      // is dropped.
      if (!component_id) continue;
      await this.#insert('transcript_gaps', {
        ...row,
        id: createUuidV7(),
        note_id: this.#newId(row.note_id),
        component_id,
        // For the other account's allowance or sign-in.
        wait: null,
      });
    }
  }

  /**
   * Gives the columns that tie a row to others, under their new ids. It takes the row as read from
   * the source, since the maps are keyed by old ids.
   */
  async #joinToOthers(kind: TransferKind, row: SqlRow): Promise<Record<string, SqlValue>> {
    const { rootId } = this.#plan;
    switch (kind) {
      case 'folder': {
        const isRoot = row.id === rootId;
        // The moved folder becomes a top folder. If "Work" was at /Clients/Work, it gets the path
        // /Work, and its subfolder "Plans" gets /Work/Plans.
        const above = isRoot ? '' : (this.#folderPaths.get(String(row.parent_id)) ?? '');
        const folderPath = `${above}/${row.name}`;
        this.#folderPaths.set(String(row.id), folderPath);
        return { parent_id: isRoot ? null : this.#newId(row.parent_id), path: folderPath };
      }
      case 'note':
        return {
          folder_id: row.id === rootId ? null : this.#newId(row.folder_id),
          // The meeting is in the calendar of whoever had the note.
          calendar_event_id: null,
          calendar_event_start: null,
          calendar_event_end: null,
        };
      case 'component':
        return { note_id: this.#newId(row.note_id), ...(await this.#joinToFile(row)) };
      // Chats are each member's own, also about a shared note.
      case 'chat_session':
        return { note_id: this.#newId(row.note_id), channel_id: null };
      case 'chat_message':
        return { session_id: this.#newId(row.session_id), channel_id: null };
      case 'file_ref': {
        const copy = this.#copyOf(this.#plan.found.references.get(String(row.id)));
        const r2_key = buildLocalSyncBlobR2Key(String(this.#newId(row.id)));
        // With a copy, hash and size are those of the copied file. Without one, the row keeps the
        // values it had in the source and only its key changes.
        return copy ? { r2_key, content_hash: copy.hash, size_bytes: copy.size } : { r2_key };
      }
    }
  }

  /**
   * The file of the component's reference comes first, the file found for the component itself
   * second. With neither, file_inode is null, though the reference may stay: its bytes can be
   * missing on this device.
   */
  async #joinToFile({ id, component_type, file_ref_id }: SqlRow): Promise<Record<string, SqlValue>> {
    const { references, components } = this.#plan.found;
    const reference = references.has(String(file_ref_id)) ? this.#newId(file_ref_id) : null;
    const copy = this.#copyOf(references.get(String(file_ref_id)) ?? components.get(String(id)));
    if (!copy) return { file_inode: null, file_ref_id: reference };
    const { inode } = copy;
    if (reference) return { file_inode: inode, file_ref_id: reference };
    // Films stay on their device. Recordings and slides of early versions have no reference yet.
    if (component_type !== 'slides' && component_type !== 'recording') return { file_inode: inode };
    return { file_inode: inode, file_ref_id: await this.#makeReference(copy, component_type) };
  }

  /**
   * Returns the id of a file reference for the copy, writing one on first use. The key holds kind
   * and path: two recordings with one file share a reference, while the same file as slides and as
   * image gets two.
   */
  async #makeReference(copy: Copy, kind: 'slides' | 'recording' | 'image'): Promise<string> {
    const key = `${kind} ${copy.path}`;
    const made = this.#made.get(key);
    if (made) return made;
    const { file, hash, size } = copy;
    // Checked before anything is noted or written, so a file of the wrong type leaves no reference
    // behind.
    if (kind !== 'image') assertMimeTypeMatchesFileRefKind(kind, file.mimeType);
    const id = createUuidV7();
    this.#made.set(key, id);
    const now = new Date().toISOString();
    await this.#writeSynced('file_ref', {
      id,
      ...this.#owner,
      kind,
      content_hash: hash,
      r2_key: buildLocalSyncBlobR2Key(id),
      size_bytes: size,
      mime_type: file.mimeType,
      original_name: file.name,
      created_at: now,
      updated_at: now,
    });
    await this.#link(id, copy);
    return id;
  }

  async #link(file_ref_id: string, copy: Copy | null): Promise<void> {
    if (copy) await this.#insert('file_ref_local_files', { file_ref_id, file_inode: copy.inode });
  }

  /**
   * Every row that goes into the list passes here. The digest is taken from the very values
   * inserted, and assertCopiesUnchanged expects the same digest when it reads the row back.
   */
  async #writeSynced(kind: TransferKind, row: Record<string, SqlValue>): Promise<void> {
    await this.#insert(TABLE_OF_KIND[kind], row);
    this.written.push({ kind, id: String(row.id), digest: digestRow(kind, row, this.#plan.targetAccountId) });
  }

  #insert(table: string, row: Record<string, SqlValue>) {
    return write(this.#target, insertSql(table, row));
  }

  #copyOf(source: string | null | undefined): Copy | null {
    return (source && this.#copies.get(source)) || null;
  }

  #newId(id: SqlValue | undefined): string | null {
    // An id outside the move becomes null, so a copy never points to a row of the source.
    return (typeof id === 'string' && this.#ids.get(id)) || null;
  }
}

/** What was written, in the target itself: with the rows, or not at all. */
const RECEIPTS = `CREATE TABLE IF NOT EXISTS account_transfer_receipts (
  job_id TEXT NOT NULL, kind TEXT NOT NULL, row_id TEXT NOT NULL, digest TEXT NOT NULL,
  PRIMARY KEY (job_id, kind, row_id)) WITHOUT ROWID`;

/**
 * Belongs in the transaction that writes the copies. All rows travel as one JSON parameter, which
 * json_each takes apart; an empty list adds nothing. Writing the same row for the same job twice
 * violates the primary key and throws.
 */
export async function writeReceipt(
  target: DataStore,
  jobId: string,
  rows: readonly CopiedRow[],
): Promise<void> {
  await target.exec(RECEIPTS);
  await write(
    target,
    sql`INSERT INTO account_transfer_receipts (job_id, kind, row_id, digest)
      SELECT ${jobId}, value ->> 'kind', value ->> 'id', value ->> 'digest' FROM json_each(${JSON.stringify(rows)})`,
  );
}

/** Empty when nothing was written yet, or all of it was taken back. */
export async function readReceipt(target: DataStore, jobId: string): Promise<CopiedRow[]> {
  // The table is first created by writeReceipt, so a target that never received a move has none.
  if (!(await hasTable(target, 'account_transfer_receipts'))) return [];
  return readAll<CopiedRow>(
    target,
    sql`SELECT kind, row_id AS id, digest FROM account_transfer_receipts WHERE job_id = ${jobId}`,
  );
}

/**
 * Removes the entries of this job only; the copied rows themselves and other jobs' receipts stay.
 */
export async function forgetReceipt(target: DataStore, jobId: string): Promise<void> {
  if (!(await hasTable(target, 'account_transfer_receipts'))) return;
  await write(target, sql`DELETE FROM account_transfer_receipts WHERE job_id = ${jobId}`);
}

/**
 * Throws at the first row that is gone or differs from its digest. accountId must be the account
 * the rows were written for, since the digest is computed with it.
 */
export async function assertCopiesUnchanged(
  target: DataStore,
  rows: readonly CopiedRow[],
  accountId: string | null,
  nextTurn: () => Promise<void>,
): Promise<void> {
  for (const { kind, id, digest } of rows) {
    await nextTurn();
    const row = await readRow(target, kind, id);
    if (!row || digestRow(kind, row, accountId) !== digest) throw new CodedError('transfer_target_changed');
  }
}

/**
 * Answers what copyFile asks through isTaken: whether a record already uses this number, in which
 * case it makes another attempt.
 */
export async function isInodeTaken(target: DataStore, inode: string): Promise<boolean> {
  return (await readFirst(target, sql`SELECT 1 FROM file_metadata WHERE inode = ${inode}`)) !== null;
}
