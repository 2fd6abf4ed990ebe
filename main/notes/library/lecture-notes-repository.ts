/*
 * Reads and writes rows of `lecture_notes` through one `DataStore`, and calls on the modules
 * beside it for components, files, trash copies and search. Reads take in only rows that the
 * account may see, and notes come through `readNotes`, which mends dates stored as numbers.
 * Several methods read the note again after a write, so that they return the row as it was stored.
 * A change of folder has to pass `assertContentScopeUpdate` first, because a new note takes its
 * channel from its folder. Deletion marks rows within a transaction, and files are disposed of
 * only after it.
 */
import type { NewLectureNote } from '#bridge/contract/lecture-notes.ts';
import { activeContentRowSql, softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import type { DataStore, SqlValue } from '#main/database/store/data-store.ts';
import { BEHIND_TEXTS, readPages } from '#main/database/store/read-pages.ts';
import { insertSql, rawSql, readAll, type SqlFragment, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { assertUpdatableColumns, assignmentsSql } from '#main/database/store/updatable-columns.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import {
  CREATED_LECTURE_NOTE_TYPE,
  type EmptyNoteCleanupCandidate,
  type LectureNote,
  type LectureNoteInFolder,
  type LectureNoteSearchResult,
  type LectureNoteStats,
  type LectureNoteStatus,
} from '#shared/notes/lecture-note.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { repointSlidesReference } from '#shared/notes/slide-annotations.ts';
import { deleteComponentsOfNote } from '../components/component-deletion.ts';
import { COMPONENT_ROW_COLUMNS } from '../components/component-rows.ts';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import type { FileDisposalOptions } from '../files/file-disposal.ts';
import { assertContentScopeUpdate, resolveContentChannel } from '../spaces/space-access.ts';
import { captureNoteToTrash } from '../trash/note-trash.ts';
import { getNoteTrashRoot } from '../trash/note-trash-entries.ts';
import { findEmptyNotes } from './empty-notes.ts';
import { FOLDER_COLUMNS, LATEST_CHANGE_FIRST, notesInFoldersSql, ROOT_NAME, readNotes } from './note-rows.ts';
import { searchNotes } from './note-search.ts';

/**
 * One list serves twice: the type below is made from it, and `updateLectureNote` checks the keys
 * against it at run time. A column added here can be written by whoever sends updates.
 */
const UPDATABLE_COLUMNS = ['title', 'lecture_date', 'status', 'folder_id', 'is_favorite'] as const;
export type LectureNoteUpdates = Partial<Pick<LectureNote, (typeof UPDATABLE_COLUMNS)[number]>>;

/**
 * Has no `channel_id`: such a note starts outside any channel, though a `folder_id` given here
 * would still bring in the channel of that folder.
 */
export type NoteOfCalendarEvent = Omit<NewLectureNote, 'channel_id'> & {
  calendar_event_id: string;
  calendar_event_start: string;
  calendar_event_end: string;
};

/** Notes of the running account. "Visible" rows live, and the account may see them. */
export class LectureNotesRepository {
  readonly store: DataStore;
  readonly components: NoteComponentsRepository;

  constructor(store: DataStore = getDataStore()) {
    this.store = store;
    this.components = new NoteComponentsRepository(store);
  }

  /**
   * The resolved channel counts only for a note without a folder; with one, `#insert` replaces it
   * by what the folder row says at that moment. Without an `id` a new UUIDv7 is made.
   */
  async createLectureNote(note: NewLectureNote, id?: string): Promise<LectureNote> {
    const channelId = await resolveContentChannel(this.store, note.folder_id, note.channel_id);
    return this.#insert(note, { channel_id: channelId }, id);
  }

  /** Two devices may each create one for the same event; the cloud then keeps one. */
  async createLectureNoteForCalendarEvent(note: NoteOfCalendarEvent): Promise<LectureNote> {
    const { calendar_event_id, calendar_event_start, calendar_event_end } = note;
    return this.#insert(note, {
      channel_id: null,
      calendar_event_id,
      calendar_event_start,
      calendar_event_end,
    });
  }

  /** The note waits for its meeting at these times, also where the calendar can't be asked. */
  async followCalendarEvent(note: LectureNote, start: string, end: string): Promise<LectureNote> {
    const { id, channel_id, calendar_event_start: knownStart, calendar_event_end: knownEnd } = note;
    // Compares moments, not texts: 10:00Z and 12:00+02:00 on the same day are equal, so nothing is
    // written. A time that can't be parsed gives NaN, which equals nothing, and so counts as
    // changed.
    const isAt = (known: string | null, time: string) =>
      known !== null && Date.parse(known) === Date.parse(time);
    // Others in a team may have it in another calendar.
    if (channel_id || (isAt(knownStart, start) && isAt(knownEnd, end))) return note;
    await write(
      this.store,
      sql`UPDATE lecture_notes SET calendar_event_start = ${start}, calendar_event_end = ${end} WHERE id = ${id}`,
    );
    // Not read again: apart from the two times, this is the note as the caller passed it in.
    return { ...note, calendar_event_start: start, calendar_event_end: end };
  }

  /**
   * The order decides which value wins: `more` is spread over the defaults, and the channel of the
   * folder is set after `more`. Moving the spread to the end would bring back the channel that was
   * resolved earlier.
   */
  async #insert(
    note: NewLectureNote,
    more: Record<string, SqlValue>,
    id = createUuidV7(),
  ): Promise<LectureNote> {
    const columns: Record<string, SqlValue | SqlFragment> = {
      id,
      folder_id: note.folder_id || null,
      title: note.title ?? null,
      lecture_date: note.lecture_date,
      status: note.status ?? 'draft',
      type: note.type ?? CREATED_LECTURE_NOTE_TYPE,
      ...more,
    };
    // Read by the insert itself: the folder may just have been moved to another space.
    if (note.folder_id) {
      // Yields NULL when there is no such folder row.
      columns.channel_id = sql`(SELECT channel_id FROM folders WHERE id = ${note.folder_id})`;
    }
    await write(this.store, insertSql('lecture_notes', columns));
    // Reading it back brings in the columns that the insert left to the database, and shows that
    // the account can see the row.
    const created = await this.getLectureNoteById(id);
    if (!created) throw new Error('The new note is not visible to the account that made it');
    return created;
  }

  /**
   * A note that is missing, deleted or hidden from the account gives null in each case; callers
   * can't tell these apart.
   */
  async getLectureNoteById(id: string): Promise<LectureNote | null> {
    const [note = null] = await readNotes<LectureNote>(
      this.store,
      sql`SELECT * FROM lecture_notes WHERE id = ${id} AND ${activeContentRowSql()}`,
    );
    return note;
  }

  /** The one that the cloud will keep, while there are two. */
  async getLectureNoteByCalendarEventId(eventId: string): Promise<LectureNote | null> {
    const [note = null] = await readNotes<LectureNote>(
      this.store,
      sql`SELECT * FROM lecture_notes WHERE calendar_event_id = ${eventId} AND ${activeContentRowSql()}
        ORDER BY updated_hlc DESC, id DESC LIMIT 1`,
    );
    return note;
  }

  /**
   * Components have to pass the visibility filter themselves, not just their note. The `id` at the
   * end of the order keeps those with equal type and title in a fixed sequence.
   */
  async getLectureNoteWithComponents(
    id: string,
  ): Promise<(LectureNote & { components: NoteComponentRow[] }) | null> {
    const note = await this.getLectureNoteById(id);
    if (!note) return null;
    const components = await readAll<NoteComponentRow>(
      this.store,
      sql`SELECT ${COMPONENT_ROW_COLUMNS} FROM note_components AS component
        WHERE note_id = ${id} AND ${activeContentRowSql('component')} ORDER BY component_type, title, id`,
    );
    return { ...note, components };
  }

  /** Null: the notes at the top level. */
  getLectureNotesByFolder(folderId: string | null): Promise<LectureNote[]> {
    // `IS` also matches null with null; with `=` the top level would come back empty.
    return readNotes(
      this.store,
      sql`SELECT * FROM lecture_notes WHERE folder_id IS ${folderId} AND ${activeContentRowSql()}
        ORDER BY lecture_date DESC`,
    );
  }

  getAllLectureNotes(): Promise<LectureNoteInFolder[]> {
    return readNotes(
      this.store,
      sql`SELECT note.*, ${FOLDER_COLUMNS} ${notesInFoldersSql()} ORDER BY folder_path, note.lecture_date DESC`,
    );
  }

  /**
   * Without the folder columns, so no join is needed. SQLite puts notes without a title first, and
   * NOCASE ignores case for ASCII letters only.
   */
  getAllLectureNotesSimple(): Promise<LectureNote[]> {
    return readNotes(
      this.store,
      sql`SELECT * FROM lecture_notes WHERE ${activeContentRowSql()} ORDER BY title COLLATE NOCASE`,
    );
  }

  /**
   * The alias `note` is needed, since `LATEST_CHANGE_FIRST` names its columns by it.
   */
  getLectureNotesByStatus(status: LectureNoteStatus): Promise<LectureNote[]> {
    return readNotes(
      this.store,
      sql`SELECT note.* FROM lecture_notes AS note WHERE note.status = ${status} AND ${activeContentRowSql('note')}
        ORDER BY ${LATEST_CHANGE_FIRST}`,
    );
  }

  getRecentLectureNotes(limit = 10): Promise<LectureNoteInFolder[]> {
    return readNotes(
      this.store,
      sql`SELECT note.*, ${FOLDER_COLUMNS} ${notesInFoldersSql()} ORDER BY ${LATEST_CHANGE_FIRST} LIMIT ${limit}`,
    );
  }

  /** Changes whenever a note or a component was written; in one form whatever form the rows have. */
  async getLatestContentChangeAt(): Promise<string | null> {
    let latest: string | null = null;
    for (const table of ['lecture_notes', 'note_components']) {
      // Brings the times into one form, in which the order of texts is the order of time:
      // "10:00:00" with a space before it and "T10:00:00Z" both end in "T10:00:00.000Z". What
      // SQLite can't read as a time becomes null and is passed over below.
      const times = sql`SELECT id, strftime('%Y-%m-%dT%H:%M:%fZ', updated_at) AS at FROM ${rawSql(table)}
        WHERE ${activeContentRowSql()}`;
      for await (const page of readPages<{ id: string; at: string | null }>(
        this.store,
        times,
        BEHIND_TEXTS,
      )) {
        for (const { at } of page) if (at !== null && (latest === null || at > latest)) latest = at;
      }
    }
    return latest;
  }

  async getEmptyLectureNoteCleanupCandidates(
    noteIds?: readonly string[],
  ): Promise<EmptyNoteCleanupCandidate[]> {
    // An empty list asks about no note and ends here; a missing one is passed on as undefined,
    // which is a different question.
    return noteIds?.length === 0 ? [] : findEmptyNotes(this.store, noteIds);
  }

  /** Looks through titles and everything written, said or read in the notes. */
  searchLectureNotes(query: string): Promise<LectureNoteSearchResult[]> {
    return searchNotes(this.store, query);
  }

  /**
   * Null when the account can't see the note, while a refused column or folder throws.
   * `moveLectureNote` differs in that it turns errors into null.
   */
  async updateLectureNote(id: string, updates: LectureNoteUpdates): Promise<LectureNote | null> {
    assertUpdatableColumns(updates, UPDATABLE_COLUMNS);
    // Null is a real value here, the top level, and is checked too; only undefined means that the
    // folder is not part of the update.
    if (updates.folder_id !== undefined) {
      await assertContentScopeUpdate(this.store, 'lecture_notes', id, updates.folder_id);
    }
    const assignments = assignmentsSql(updates);
    // With nothing to assign, the statement would have an empty SET, which is not valid SQL; the
    // note is then just read.
    if (assignments.sql) {
      await write(
        this.store,
        sql`UPDATE lecture_notes SET ${assignments} WHERE id = ${id} AND ${activeContentRowSql()}`,
      );
    }
    return this.getLectureNoteById(id);
  }

  updateLectureNoteStatus(id: string, status: LectureNoteStatus): Promise<LectureNote | null> {
    return this.updateLectureNote(id, { status });
  }

  /**
   * Sets a title that nobody typed, unless the note was renamed meanwhile. `canUpdate` is asked before and after, so
   * that a rename that begins while this waits for its turn wins as well.
   */
  async compareAndSetLectureNoteTitle(
    id: string,
    expectedTitle: string | null,
    nextTitle: string,
    canUpdate: () => boolean,
  ): Promise<boolean> {
    // Made for this call and recognised by identity below, so that only the withdrawal becomes
    // false and other errors go on to the caller.
    const takenBack = new Error('The title is being edited');
    try {
      return await this.store.writeTransaction(async (transaction) => {
        if (!canUpdate()) return false;
        // `IS` lets an expected title of null match a note that has none. If null was expected and
        // the note is called "Physics" by now, no row matches and the result is false.
        const { rowsAffected } = await write(
          transaction,
          sql`UPDATE lecture_notes SET title = ${nextTitle}
            WHERE id = ${id} AND title IS ${expectedTitle} AND ${activeContentRowSql()}`,
        );
        // Has to throw: returning false here would commit the title that was just written, while
        // an error rolls the transaction back.
        if (!canUpdate()) throw takenBack;
        return rowsAffected > 0;
      });
    } catch (error) {
      if (error === takenBack) return false;
      throw error;
    }
  }

  /** False when the note is missing or something of it could not be deleted; the note itself is then still there. */
  async deleteLectureNote(id: string, options: FileDisposalOptions = {}): Promise<boolean> {
    try {
      const note = await this.getLectureNoteById(id);
      if (!note) return false;

      // The user's own chats are worth more than their note; those about a shared note end with it.
      const keepsChats = note.channel_id === null;
      // The copy is taken before anything is marked as deleted, while the note and its components
      // can still be read. It is an extra: when it fails, the deletion goes on without it.
      const trashRoot = getNoteTrashRoot();
      if (trashRoot) {
        await captureNoteToTrash(this.store, trashRoot, id, { withChats: !keepsChats }).catch((error) =>
          console.error('[NoteTrash] capture failed; deleting without a copy:', error),
        );
      }
      // All at once: a note that a crash leaves alive must not have lost its text.
      const deletion = await this.store.writeTransaction(async (transaction) => {
        // Chats are cut loose from the note before it goes. For a note in a channel this is
        // skipped, and the trash copy is asked to take the chats in instead.
        if (keepsChats) {
          await write(
            transaction,
            sql`UPDATE chat_sessions SET note_id = NULL WHERE note_id = ${id} AND ${activeContentRowSql()}`,
          );
        }
        const unusedFiles = await deleteComponentsOfNote(transaction, id);
        return { unusedFiles, isDeleted: await this.deleteLectureNoteRecord(id) };
      });
      // Comes after the transaction, because a rollback could bring back rows but not files.
      await this.components.disposeOfFiles(deletion.unusedFiles, options);
      return deletion.isDeleted;
    } catch (error) {
      console.error('강의 노트 삭제 오류:', error);
      return false;
    }
  }

  /**
   * Marks the row of the note alone; components and chats are left to `deleteLectureNote`. A
   * second call finds no active row and returns false.
   */
  async deleteLectureNoteRecord(id: string): Promise<boolean> {
    const { rowsAffected } = await write(
      this.store,
      sql`UPDATE lecture_notes SET ${softDeleteAssignmentsSql()} WHERE id = ${id} AND ${activeContentRowSql()}`,
    );
    return rowsAffected > 0;
  }

  /**
   * Null can mean a refused folder, a failed write or a note that isn't visible; the first two are
   * logged. A `newFolderId` of null moves the note to the top level.
   */
  async moveLectureNote(id: string, newFolderId: string | null): Promise<LectureNote | null> {
    try {
      await assertContentScopeUpdate(this.store, 'lecture_notes', id, newFolderId);
      await write(
        this.store,
        sql`UPDATE lecture_notes SET folder_id = ${newFolderId} WHERE id = ${id} AND ${activeContentRowSql()}`,
      );
      return await this.getLectureNoteById(id);
    } catch (error) {
      console.error('강의 노트 이동 오류:', error);
      return null;
    }
  }

  /**
   * The copy starts as a draft in the same folder and channel. The calendar columns are not taken
   * over, otherwise `getLectureNoteByCalendarEventId` could return the copy as the note of that
   * event.
   */
  async duplicateLectureNote(id: string, newTitle?: string): Promise<LectureNote | null> {
    try {
      const original = await this.getLectureNoteWithComponents(id);
      if (!original) throw new Error('원본 강의 노트를 찾을 수 없습니다.');

      const copyId = createUuidV7();
      const { folder_id, lecture_date, channel_id, title } = original;
      // An empty `newTitle` counts as none: "Physics" becomes "Physics (복사본)", and a note without
      // a title gives a copy without one.
      await write(
        this.store,
        insertSql('lecture_notes', {
          id: copyId,
          folder_id,
          lecture_date,
          channel_id,
          status: 'draft',
          type: CREATED_LECTURE_NOTE_TYPE,
          title: newTitle || (title && `${title} (복사본)`),
        }),
      );
      await this.#copyComponents(original.components, copyId);
      return await this.getLectureNoteById(copyId);
    } catch (error) {
      console.error('강의 노트 복제 오류:', error);
      return null;
    }
  }

  /**
   * Works in two rounds, because memos and comments on slides refer to another component by its
   * id. The first round copies everything else and notes old id to new id; the second uses that
   * map. If slides "a" were copied as "b", a memo that pointed to "a" is stored pointing to "b".
   */
  async #copyComponents(components: readonly NoteComponentRow[], copyId: string): Promise<void> {
    const copies = new Map<string, string>();
    const isOnSlides = ({ component_type: type }: NoteComponentRow) =>
      type === 'slide_memo' || type === 'slide_comment';
    for (const component of components) {
      if (isOnSlides(component)) continue;
      const copy = await this.components.duplicateNoteComponent(component.id, copyId);
      // A component without a copy gets no entry, so the map never leads to an id that doesn't
      // exist.
      if (copy) copies.set(component.id, copy.id);
    }
    for (const component of components.filter(isOnSlides)) {
      const metadata = repointSlidesReference(component.metadata, copies);
      await this.components.duplicateNoteComponent(component.id, copyId, { metadata });
    }
  }

  async getLectureNoteStats(): Promise<LectureNoteStats> {
    const statuses = await readAll<{ status: string | null; count: number }>(
      this.store,
      sql`SELECT status, count(*) AS count FROM lecture_notes WHERE ${activeContentRowSql()} GROUP BY status`,
    );
    // Grouped by the folder's id as well as its name, so two folders of the same name stay two
    // entries. Notes whose folder is hidden from the account count under `ROOT_NAME`, together
    // with those that have no folder.
    const byFolder = await readAll<{ folder_name: string; count: number }>(
      this.store,
      sql`SELECT coalesce(folder.name, ${ROOT_NAME}) AS folder_name, count(*) AS count ${notesInFoldersSql()}
        GROUP BY folder.id, folder_name ORDER BY count DESC, folder_name`,
    );
    // The three statuses are there even when no note has them. With 3 drafts and 2 completed notes
    // the result is draft 3, in_progress 0, completed 2 and a total of 5. A status outside these
    // adds its own key, and a null one is counted under "null".
    const byStatus: Record<string, number> = { draft: 0, in_progress: 0, completed: 0 };
    for (const { status, count } of statuses) byStatus[String(status)] = count;
    return { total: statuses.reduce((total, { count }) => total + count, 0), byStatus, byFolder };
  }
}
