/*
 * Marks components as deleted in the database and works out which of their files are free to go.
 * For slides the caller first collects the dependents from components it has already read, which
 * throws if a memo is worth keeping, and then passes them to deleteComponent. Time passes between
 * that reading and the deletion, so memos travel with the text that was read and are deleted only
 * if it is still the same. Each deletion runs in one write transaction, and the rows themselves
 * remain.
 */
import { activeContentRowSql, softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import type { DataStore, WriteResult } from '#main/database/store/data-store.ts';
import { readAll, type SqlFragment, sql, write } from '#main/database/store/sql.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import {
  collectSlideComments,
  listSlideMemos,
  slideMemoIsWorthKeeping,
} from '#shared/notes/slide-annotations.ts';
import { type FileDisposalPlan, planFileDisposal, tombstoneFileRefs } from './component-files.ts';

/**
 * Deletes components with what hangs on them, and answers the files that nothing uses any more. The files and their
 * records are still there: they go only after the transaction is through.
 */

export interface SlideMemoAsRead {
  readonly id: string;
  readonly contentText: string | null;
}

/** What leaves together with its slides. */
export interface SlidesDependents {
  readonly slideCommentIds: string[];
  readonly emptySlideMemos: SlideMemoAsRead[];
}

/** Slides stay while one of their memos holds text. */
export class SlideMemosRemainError extends Error {
  override readonly name = 'SlideMemosRemainError';
  readonly slidesComponentId: string;

  constructor(slidesComponentId: string) {
    super(`Slide memos remain on slides ${slidesComponentId}`);
    this.slidesComponentId = slidesComponentId;
  }
}

export function findSlidesDependents(
  slidesComponentId: string,
  componentsOfNote: readonly NoteComponent[],
): SlidesDependents {
  const memos = listSlideMemos(componentsOfNote, slidesComponentId).map(({ component }) => component);
  // Checked before anything is collected or written, so a refusal leaves the note as it was.
  if (memos.some((memo) => slideMemoIsWorthKeeping(memo.content_text))) {
    throw new SlideMemosRemainError(slidesComponentId);
  }
  return {
    slideCommentIds: collectSlideComments(componentsOfNote, slidesComponentId).map(({ id }) => id),
    emptySlideMemos: memos.map(({ id, content_text }) => ({ id, contentText: content_text })),
  };
}

interface NamedFiles {
  /**
   * Text, because a 64-bit inode can exceed 2^53, beyond which a JavaScript number loses digits.
   */
  file_inode: string | null;
  file_ref_id: string | null;
}

/** Null when the component was gone already. */
export function deleteComponent(
  store: DataStore,
  componentId: string,
  dependents: SlidesDependents | null,
): Promise<FileDisposalPlan | null> {
  return store.writeTransaction(async (transaction) => {
    const { unused, deletedCount } = await deleteWithFiles(transaction, sql`id = ${componentId}`);
    // When the component was already deleted, its dependents are left alone too.
    if (deletedCount === 0) return null;
    for (const id of dependents?.slideCommentIds ?? []) {
      // The type is part of the condition, so a wrong id in the list cannot delete another kind of
      // component.
      await softDelete(transaction, sql`id = ${id} AND component_type = 'slide_comment'`);
    }
    // A memo that has changed since it was read matches no row and stays, without stopping the
    // others.
    for (const memo of dependents?.emptySlideMemos ?? []) await deleteSlideMemoIfUnchanged(transaction, memo);
    return unused;
  });
}

export function deleteComponentsOfNote(store: DataStore, noteId: string): Promise<FileDisposalPlan> {
  return store.writeTransaction(async (transaction) => {
    return (await deleteWithFiles(transaction, sql`note_id = ${noteId}`)).unused;
  });
}

async function deleteWithFiles(
  transaction: DataStore,
  condition: SqlFragment,
): Promise<{ unused: FileDisposalPlan; deletedCount: number }> {
  // Read before the deletion, because afterwards the rows no longer pass the filter for active
  // rows and their inode is cleared.
  const leaving = await readAll<NamedFiles>(
    transaction,
    sql`SELECT CAST(file_inode AS TEXT) AS file_inode, file_ref_id FROM note_components
      WHERE ${condition} AND ${activeContentRowSql()}`,
  );
  // Planned while the leaving rows are still active and still name their files, so this has to
  // stay ahead of softDelete.
  const unused = await planFileDisposal(transaction, leaving);
  const { rowsAffected } = await softDelete(transaction, condition);
  await tombstoneFileRefs(
    transaction,
    leaving.map(({ file_ref_id }) => file_ref_id),
  );
  return { unused, deletedCount: rowsAffected };
}

/** Text typed into a memo since it was read survives. */
export async function deleteSlideMemos(store: DataStore, memos: readonly SlideMemoAsRead[]): Promise<void> {
  // Nothing to delete, so no write transaction is opened.
  if (memos.length === 0) return;
  await store.writeTransaction(async (transaction) => {
    for (const memo of memos) await deleteSlideMemoIfUnchanged(transaction, memo);
  });
}

function deleteSlideMemoIfUnchanged(
  store: DataStore,
  { id, contentText }: SlideMemoAsRead,
): Promise<WriteResult> {
  // IS also matches null with null, where = would match nothing, so a memo read without any text
  // can be deleted. If it was read as null and now holds 'x', the comparison is false and the memo
  // stays.
  return softDelete(store, sql`id = ${id} AND content_text IS ${contentText}`);
}

function softDelete(store: DataStore, condition: SqlFragment): Promise<WriteResult> {
  // Rows already deleted are filtered out and not counted, so deleting the same component twice
  // affects 0 rows the second time; deleteComponent relies on that for its null.
  return write(
    store,
    sql`UPDATE note_components SET ${softDeleteAssignmentsSql({ clearFileInode: true })}
      WHERE ${condition} AND ${activeContentRowSql()}`,
  );
}
