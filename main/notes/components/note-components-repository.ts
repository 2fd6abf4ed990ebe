/*
 * Reads, writes and deletes the component rows of notes and keeps the files that they name in step
 * with them. Plain reads go straight to the row readers, while changes to an existing row meet in
 * `#change`, which guards against concurrent edits and records overwritten text. Work that touches
 * a file follows a fixed order: the facts of the file are read first, the rows change in one
 * transaction, and files are disposed of only after that transaction has ended. To join a running
 * transaction, methods build a second repository on the transaction's store, so both the component
 * and the file records go through it.
 */
import { extname } from 'node:path';
import type { NewNoteComponent, NoteComponentUpdates } from '#bridge/contract/note-components.ts';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { joinSql, readAll, readFirst, type SqlFragment, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { assertUpdatableColumns, assignmentsSql } from '#main/database/store/updatable-columns.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { CodedError } from '#shared/coded-error.ts';
import type {
  NoteComponent,
  NoteComponentRevision,
  NoteComponentRow,
  NoteComponentStats,
  NoteComponentType,
} from '#shared/notes/note-component.ts';
import { metadataForNoteComponent } from '#shared/rich-text/component-metadata.ts';
import { type AlsoWrite, disposeFiles, type FileDisposalOptions } from '../files/file-disposal.ts';
import { type FileFacts, FileMetadataRepository, readFileFacts } from '../files/file-metadata-repository.ts';
import { assertFileMayBeUsed } from '../files/own-files.ts';
import { whileUnrecorded } from '../files/stored-files.ts';
import {
  deleteComponent,
  deleteComponentsOfNote,
  deleteSlideMemos,
  findSlidesDependents,
  type SlideMemoAsRead,
  SlideMemosRemainError,
  type SlidesDependents,
} from './component-deletion.ts';
import {
  assertFileFitsNewComponent,
  assertFileFitsUpdate,
  carriesFile,
  createsSyncedFileRef,
  ensureFileRef,
  type FileDisposalPlan,
  findUnusedFiles,
  forgetFiles,
  getMimeTypeFromExtension,
  pathsOf,
  planFileDisposal,
  tombstoneFileRef,
} from './component-files.ts';
import {
  type NoteComponentInFolder,
  readComponent,
  readComponentStats,
  readComponentsByType,
  readComponentsInFolders,
  readComponentsOfNote,
  readNoteIdsWithSlides,
  readNoteIdsWithTranscript,
  readRevision,
  readRevisionsOfNote,
  readStudySources,
  type StudySourceRow,
} from './component-rows.ts';
import { searchComponents } from './component-search.ts';
import { recordDeletedNoteContent, recordOverwrittenNoteContent } from './content-history.ts';

/** What the writer read; a row changed since then fails the write with "SUMMARY_CONTENT_CONFLICT". */
export interface ExpectedComponent {
  /**
   * Null is a real expectation, that the stored text is NULL; undefined means the text is not
   * compared.
   */
  readonly contentText?: string | null;
  /**
   * Compared only together with `contentText`. When left out, the metadata that `#change` itself
   * has just read stands in for it.
   */
  readonly metadata?: string | null;
  /**
   * Can be given alone or with the text; all guards that are given must hold.
   */
  readonly updatedHlc?: string;
}

/**
 * `satisfies` turns a misspelled column into a compile error, but a new updatable column still has
 * to be added by hand, because `#change` checks updates against this list at run time.
 */
const UPDATABLE_COLUMNS = [
  'title',
  'content_text',
  'metadata',
  'display_order',
  'file_inode',
  'file_ref_id',
] satisfies (keyof NoteComponentUpdates)[];

/** The components of notes. Each read and write sees only what the running account may see. */
export class NoteComponentsRepository {
  readonly store: DataStore;
  /**
   * Built on the same store as `store`, so a repository made for a transaction also handles its
   * file records inside that transaction.
   */
  readonly fileMetadata: FileMetadataRepository;

  /**
   * The default is evaluated at each construction, not at import, and the store then stays the
   * same for the life of the object.
   */
  constructor(store: DataStore = getDataStore()) {
    this.store = store;
    this.fileMetadata = new FileMetadataRepository(store);
  }

  // ── Reading ─────────────────────────────────────────────────────────────────────────────────────────────────

  getNoteComponentById(id: string): Promise<NoteComponentRow | null> {
    return readComponent(this.store, id);
  }

  getNoteComponentsByNoteId(noteId: string): Promise<NoteComponent[]> {
    return readComponentsOfNote(this.store, noteId);
  }

  getNoteComponentsByType(noteId: string, type: NoteComponentType): Promise<NoteComponentRow[]> {
    return readComponentsByType(this.store, noteId, type);
  }

  getRevisionsOfNote(noteId: string): Promise<NoteComponentRevision[]> {
    return readRevisionsOfNote(this.store, noteId);
  }

  /** Of all notes, or of these. */
  getNoteIdsWithTranscript(among?: readonly string[]): Promise<string[]> {
    return readNoteIdsWithTranscript(this.store, among);
  }

  getNoteIdsWithSlides(among?: readonly string[]): Promise<string[]> {
    return readNoteIdsWithSlides(this.store, among);
  }

  /** In pages. */
  getStudySourceRows(): AsyncGenerator<StudySourceRow[]> {
    return readStudySources(this.store);
  }

  getAllNoteComponents(): Promise<NoteComponentInFolder[]> {
    return readComponentsInFolders(this.store);
  }

  searchNoteComponents(query: string): Promise<NoteComponentInFolder[]> {
    return searchComponents(this.store, query);
  }

  /**
   * Counts component rows that are active for the running account, so a file used only by rows
   * outside that filter counts as 0.
   */
  async getFileReferenceCount(inode: string): Promise<number> {
    const row = await readFirst<{ count: number }>(
      this.store,
      sql`SELECT count(*) AS count FROM note_components WHERE file_inode = ${inode} AND ${activeContentRowSql()}`,
    );
    return row?.count ?? 0;
  }

  /** Sharing asks for files of notes that it has already checked. */
  getFileRefForShare(fileRefId: string): Promise<{
    original_name: string | null;
    size_bytes: number | null;
    r2_key: string;
    mime_type: string | null;
  } | null> {
    return readFirst(
      this.store,
      sql`SELECT original_name, size_bytes, r2_key, mime_type FROM file_refs
        WHERE id = ${fileRefId} AND deleted_at IS NULL`,
    );
  }

  getNoteComponentStats(): Promise<NoteComponentStats> {
    return readComponentStats(this.store);
  }

  // ── Creating and changing ───────────────────────────────────────────────────────────────────────────────────

  async createNoteComponent(component: NewNoteComponent): Promise<NoteComponentRow | null> {
    // Missing file and user become null here; the later steps test for null and not for undefined.
    const { note_id, component_type: type, title, file_inode = null, user_id = null } = component;
    // Checked before anything is written, so a file that does not fit the type leaves no trace.
    assertFileFitsNewComponent(type, file_inode);
    // Made here and not by the database, so the new row can be read back by it after the insert.
    const id = createUuidV7();
    const metadata = metadataForNoteComponent(type, component.metadata);

    // The file reference and the row that names it are written together; a failed insert leaves no
    // reference behind.
    await this.store.writeTransaction(async (transaction) => {
      let fileRefId = component.file_ref_id ?? null;
      // A reference handed in by the caller wins. One is obtained only when there is a file and
      // the type is among those that sync theirs.
      if (!fileRefId && file_inode && createsSyncedFileRef(type)) {
        fileRefId = await this.ensureFileRefForFile(type, file_inode, note_id, user_id, transaction);
      }
      // The channel is taken from the note's own row in the same statement; it is NULL when there
      // is no such note. Empty text is stored as NULL, and a missing display order as 0.
      await write(
        transaction,
        sql`INSERT INTO note_components (id, note_id, component_type, title, file_inode, content_text, metadata,
            display_order, file_ref_id, channel_id)
          VALUES (${id}, ${note_id}, ${type}, ${title}, ${file_inode}, ${component.content_text || null},
            ${metadata}, ${component.display_order || 0}, ${fileRefId},
            (SELECT channel_id FROM lecture_notes WHERE id = ${note_id}))`,
      );
    });
    // Reads through the store of this repository. When that store is a transaction, as in
    // `createNoteComponentWithFile`, the row is found before the commit.
    return this.getNoteComponentById(id);
  }

  /** The file stays where it is: in a storage folder, or where the user picked it. */
  async createNoteComponentWithFile(
    component: NewNoteComponent,
    filePath?: string,
  ): Promise<NoteComponentRow | null> {
    try {
      // A path given for a type that carries no file is ignored. The `await` matters: without it a
      // rejection would bypass the catch below and reach the caller.
      if (!filePath || !carriesFile(component.component_type))
        return await this.createNoteComponent(component);
      // Done before the transaction opens, so that it is not held while the disk is read.
      const facts = await this.#readFacts(filePath);
      // In one transaction: a record that no component names yet would be cleaned up by a deletion elsewhere.
      return await this.store.writeTransaction(async (transaction) => {
        const { inode } = await new FileMetadataRepository(transaction).saveFile(facts);
        return new NoteComponentsRepository(transaction).createNoteComponent({
          ...component,
          file_inode: inode,
        });
      });
    } catch (error) {
      console.error('파일과 함께 노트 컴포넌트 생성 오류:', error);
      return null;
    }
  }

  /**
   * Unlike the methods that handle files, this one lets errors through, so a caller that passes
   * `expected` can tell a conflict from null, which means that the component is not there.
   */
  async updateNoteComponent(
    id: string,
    updates: NoteComponentUpdates,
    expected?: ExpectedComponent,
  ): Promise<NoteComponentRow | null> {
    const isThere = await this.#change(id, updates, expected);
    return isThere ? this.getNoteComponentById(id) : null;
  }

  /**
   * Passes no expectation, so the text replaces whatever is stored. Missing or empty `metadata` is
   * left out of the update.
   */
  async saveText(id: string, text: string, metadata?: string): Promise<NoteComponentRevision | null> {
    const isThere = await this.#change(id, { content_text: text, ...(metadata && { metadata }) });
    return isThere ? readRevision(this.store, id) : null;
  }

  /** False when there is no such component. */
  async #change(id: string, updates: NoteComponentUpdates, expected?: ExpectedComponent): Promise<boolean> {
    assertUpdatableColumns(updates, UPDATABLE_COLUMNS);
    // Read before the write because three later steps need the old row: the type check, the
    // metadata comparison and the history of overwritten text.
    const component = await this.getNoteComponentById(id);
    if (!component) {
      // The writer counts on a row that is gone; without an expectation there is just nothing to change.
      if (expected) throw new CodedError('SUMMARY_CONTENT_CONFLICT');
      return false;
    }
    const type = component.component_type;
    if (updates.file_inode !== undefined) assertFileFitsUpdate(type, updates.file_inode);

    // A copy, since the metadata may be replaced below and the caller's object must stay as it is.
    const values: NoteComponentUpdates = { ...updates };
    const metadata = metadataForNoteComponent(
      type,
      updates.metadata === undefined ? component.metadata : updates.metadata,
    );
    // Metadata is written when the caller sent some, or when the stored value comes out
    // differently for this type. A change of title alone therefore leaves metadata "a" out if it
    // comes out as "a", but writes "b" along with the title if it comes out as "b". A null result
    // leaves `values` as the caller filled it.
    if (metadata !== null && (updates.metadata !== undefined || metadata !== component.metadata)) {
      values.metadata = metadata;
    }
    const assignments = assignmentsSql(values);
    // An UPDATE with nothing after SET is not valid SQL. The answer is still true, because the
    // component was found.
    if (!assignments.sql) return true;

    const guards: SqlFragment[] = [];
    if (expected?.contentText !== undefined) {
      // With no metadata expected, the value read at the start is used, so metadata changed
      // between that read and this write also counts as a conflict.
      const asRead = expected.metadata === undefined ? component.metadata : expected.metadata;
      // `IS` and not `=`, because in SQL a comparison of NULL with `=` is never true and a
      // component without text could then never match.
      guards.push(sql`AND content_text IS ${expected.contentText} AND metadata IS ${asRead}`);
    }
    if (expected?.updatedHlc !== undefined) guards.push(sql`AND updated_hlc = ${expected.updatedHlc}`);
    // The guards sit in the WHERE clause, so comparing and writing are one statement and no other
    // write can slip in between.
    const { rowsAffected } = await write(
      this.store,
      sql`UPDATE note_components SET ${assignments}
        WHERE id = ${id} AND ${activeContentRowSql()} ${joinSql(guards, ' ')}`,
    );
    // No row matched: it was changed, removed or put out of reach since it was read. Without an
    // expectation this passes silently.
    if (expected && rowsAffected === 0) throw new CodedError('SUMMARY_CONTENT_CONFLICT');
    // `component` still holds the text from before the write. History is recorded only when a row
    // really changed.
    if (updates.content_text !== undefined && rowsAffected > 0) {
      await recordOverwrittenNoteContent(component, updates.content_text);
    }
    return true;
  }

  /**
   * Gives slides or a recording another file; the old one is deleted when nothing else uses it. What `alsoWrite` does
   * happens together with the change, or neither does.
   */
  async updateNoteComponentFile(
    id: string,
    newFilePath: string,
    alsoWrite?: AlsoWrite,
  ): Promise<NoteComponentRow | null> {
    try {
      // Kept from before the change, since the cleanup afterwards needs the old inode and the old
      // reference.
      const previous = await this.getNoteComponentById(id);
      if (!previous) throw new Error('컴포넌트를 찾을 수 없습니다.');
      const { component_type: type, note_id, user_id } = previous;
      if (!createsSyncedFileRef(type)) throw new Error('텍스트 컴포넌트는 파일을 가질 수 없습니다.');

      const facts = await this.#readFacts(newFilePath);
      const updated = await this.store.writeTransaction(async (transaction) => {
        const { inode } = await new FileMetadataRepository(transaction).saveFile(facts);
        const file_ref_id = await this.ensureFileRefForFile(type, inode, note_id, user_id, transaction);
        // Runs inside the transaction, so an error thrown here also undoes the file record and the
        // reference.
        await alsoWrite?.(transaction);
        return new NoteComponentsRepository(transaction).updateNoteComponent(id, {
          file_inode: inode,
          file_ref_id,
        });
      });
      // Only after the commit: a rollback would otherwise leave the component naming a file that
      // is already deleted.
      await this.#removeReplacedFile(previous, updated);
      return updated;
    } catch (error) {
      console.error('노트 컴포넌트 파일 업데이트 오류:', error);
      return null;
    }
  }

  /**
   * Catches its own errors, because the new file is already in place and a failed cleanup must not
   * make the update look failed.
   */
  async #removeReplacedFile(previous: NoteComponentRow, updated: NoteComponentRow | null): Promise<void> {
    if (!updated) return;
    try {
      const { file_inode: inode, file_ref_id: ref } = previous;
      // Null when there was no file before or the inode stayed the same. Going from "12" to "15"
      // gives "12"; from "12" to "12" gives null, and then no file is deleted.
      const replaced = inode === null || inode === updated.file_inode ? null : inode;
      const remove = async () => {
        // Finding out that the file is unused and forgetting it share one transaction, so no
        // component can take it up in between.
        const unused = await this.store.writeTransaction(async (transaction) => {
          const files = replaced ? await findUnusedFiles(transaction, new Map([[replaced, 0]])) : [];
          await forgetFiles(transaction, files, [ref === updated.file_ref_id ? null : ref]);
          return files;
        });
        // Deleted outright, whereas `disposeOfFiles` uses the trash unless told otherwise.
        await disposeFiles(pathsOf(unused), 'delete');
      };
      const file = replaced && (await this.fileMetadata.getFileByInode(replaced));
      await (file ? whileUnrecorded(file.file_path, remove) : remove());
    } catch (error) {
      console.error('노트 컴포넌트 이전 파일 정리 실패:', error);
    }
  }

  async #readFacts(filePath: string): Promise<FileFacts> {
    // Stands outside the try, so a refusal keeps its own error, while failures below are wrapped
    // with their cause.
    await assertFileMayBeUsed(filePath);
    try {
      const facts = await readFileFacts(filePath, getMimeTypeFromExtension(extname(filePath)));
      await this.fileMetadata.releasePath(facts);
      return facts;
    } catch (error) {
      throw new Error('Failed to register file metadata', { cause: error });
    }
  }

  async duplicateNoteComponent(
    id: string,
    targetNoteId?: string,
    overrides: { metadata?: string | null } = {},
  ): Promise<NoteComponentRow | null> {
    try {
      const original = await this.getNoteComponentById(id);
      if (!original) throw new Error('원본 컴포넌트를 찾을 수 없습니다.');
      const noteId = targetNoteId ?? original.note_id;
      const inode = original.file_inode;
      // A component without a file skips the check. If the file is not found, the copy is made
      // without one.
      const hasFile = inode !== null && (await this.fileMetadata.verifyAndUpdateFile(inode));
      // The reference is not passed on, so `createNoteComponent` settles it for the target note. A
      // copy titled "Intro" becomes "Intro (복사본)" in the same note and stays "Intro" in another.
      return await this.createNoteComponent({
        note_id: noteId,
        component_type: original.component_type,
        title: noteId === original.note_id ? `${original.title} (복사본)` : original.title,
        content_text: original.content_text,
        metadata: overrides.metadata === undefined ? original.metadata : overrides.metadata,
        display_order: original.display_order,
        // Read again: the file may have been found under another inode.
        file_inode: hasFile ? ((await this.getNoteComponentById(id))?.file_inode ?? null) : null,
      });
    } catch (error) {
      console.error('노트 컴포넌트 복제 오류:', error);
      return null;
    }
  }

  // ── Deleting ────────────────────────────────────────────────────────────────────────────────────────────────

  /** Slides with a memo that holds text fail with `SlideMemosRemainError`. */
  async deleteNoteComponent(id: string, options: FileDisposalOptions = {}): Promise<boolean> {
    try {
      const component = await this.getNoteComponentById(id);
      if (!component) return false;
      const dependents =
        component.component_type === 'slides' ? await this.slidesDependentsOrRefuse(component) : null;
      const unused = await this.store.writeTransaction(async (transaction) => {
        const files = await deleteComponent(transaction, id, dependents);
        // Runs only if the row was deleted, and in the same transaction, so both stand or fall
        // together.
        if (files) await options.alsoWrite?.(transaction);
        return files;
      });
      // Tests for a missing plan, not an empty one: an empty array is truthy, so a component
      // without files still counts as deleted.
      if (!unused) return false;
      await recordDeletedNoteContent(component);
      await this.disposeOfFiles(unused, options);
      return true;
    } catch (error) {
      // The one error passed on, so the caller can tell memos in the way from other failures,
      // which are logged and answered with false.
      if (error instanceof SlideMemosRemainError) throw error;
      console.error('노트 컴포넌트 삭제 오류:', error);
      return false;
    }
  }

  async slidesDependentsOrRefuse(
    slides: Pick<NoteComponentRow, 'id' | 'note_id'>,
  ): Promise<SlidesDependents> {
    return findSlidesDependents(slides.id, await this.getNoteComponentsByNoteId(slides.note_id));
  }

  async deleteAllNoteComponents(noteId: string, options: FileDisposalOptions = {}): Promise<boolean> {
    try {
      const unused = await deleteComponentsOfNote(this.store, noteId);
      await this.disposeOfFiles(unused, options);
      return true;
    } catch (error) {
      console.error('노트의 모든 컴포넌트 삭제 오류:', error);
      return false;
    }
  }

  deleteSlideMemos(memos: readonly SlideMemoAsRead[]): Promise<void> {
    return deleteSlideMemos(this.store, memos);
  }

  /**
   * Runs after the rows are gone for good: had their deletion failed, the files would be lost. The records of the files
   * go last: after a crash they tell which files are still to go.
   */
  async disposeOfFiles(
    unused: FileDisposalPlan,
    { fileDisposition = 'trash', leavesFileRecords = false }: FileDisposalOptions,
  ): Promise<void> {
    try {
      // If this throws, the cleanup of records below is skipped and the records stay.
      await disposeFiles(pathsOf(unused), fileDisposition);
      if (leavesFileRecords) return;
      // Others may be on their way out too.
      await this.fileMetadata.cleanupOrphanedFiles(unused.map(({ inode }) => inode));
    } catch (error) {
      console.error('[NoteComponents] Files of deleted components remain:', error);
    }
  }

  // ── Files ───────────────────────────────────────────────────────────────────────────────────────────────────

  buildFileDisposalPlan(
    components: readonly Pick<NoteComponentRow, 'file_inode'>[],
  ): Promise<FileDisposalPlan> {
    return planFileDisposal(this.store, components);
  }

  /**
   * Inside a transaction, pass its store: the lookup must see a file record that was saved there
   * moments ago.
   */
  async ensureFileRefForFile(
    componentType: string,
    fileInode: string,
    noteId: string,
    userId: string | null,
    store: DataStore = this.store,
  ): Promise<string> {
    const file = await new FileMetadataRepository(store).getFileByInode(fileInode);
    return ensureFileRef(store, file, { kind: componentType, fileInode, noteId, userId });
  }

  async tombstoneFileRefIfUnreferenced(fileRefId: string | null): Promise<void> {
    if (fileRefId) await tombstoneFileRef(this.store, fileRefId);
  }

  /**
   * False both for a missing component and for one without a file.
   */
  async checkFileExists(id: string): Promise<boolean> {
    const component = await this.getNoteComponentById(id);
    return component?.file_inode ? this.fileMetadata.verifyAndUpdateFile(component.file_inode) : false;
  }

  /** Lets components go of files that are found nowhere; answers how many links and records went. */
  async cleanupBrokenFileLinks(): Promise<number> {
    // Inodes are handled as strings throughout, and a JavaScript number is exact only up to
    // 9007199254740991.
    const linked = await readAll<{ id: string; inode: string }>(
      this.store,
      sql`SELECT id, CAST(file_inode AS TEXT) AS inode FROM note_components
        WHERE file_inode IS NOT NULL AND ${activeContentRowSql()}`,
    );
    let cleared = 0;
    for (const { id, inode } of linked) {
      if (await this.fileMetadata.verifyAndUpdateFile(inode)) continue;
      // The inode is compared again, so a link that has changed since the list was read is kept.
      await write(
        this.store,
        sql`UPDATE note_components SET file_inode = NULL WHERE id = ${id} AND file_inode = ${inode}`,
      );
      cleared += 1;
    }
    // Runs after the loop, when the cleared links no longer hold on to their records. With 2 links
    // cleared and 3 records removed the answer is 5.
    return cleared + (await this.fileMetadata.cleanupOrphanedFiles());
  }
}
