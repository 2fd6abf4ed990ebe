import type {
  EmptyNoteCleanupCandidate,
  EmptyNoteCleanupResult,
  LectureNote,
  LectureNoteInFolder,
  LectureNoteSearchResult,
  LectureNoteStats,
  LectureNoteStatus,
  NewLectureNote,
  NoteTrashItem,
} from '#shared/notes/lecture-note.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';

export interface CalendarEventNote {
  eventId: string;
  title: string;
  /** ISO times. */
  start: string;
  end: string;
}

export interface GenerateTitleOptions {
  /** Replaces a title that the user gave. */
  force?: boolean;
  quotaHandling?: 'dialog' | 'silent';
}

export type GenerateTitleResult = { success: true; title: string } | { success: false; error: string };

export interface LectureNotesOperations {
  create(note: NewLectureNote): LectureNote;
  findOrCreateForCalendarEvent(event: CalendarEventNote): { note: LectureNote; created: boolean };
  getById(id: string): LectureNote | null;
  getWithComponents(id: string): (LectureNote & { components: NoteComponentRow[] }) | null;
  /** Null: the notes at the top level. */
  getByFolder(folderId: string | null): LectureNote[];
  getAll(): LectureNoteInFolder[];
  getByStatus(status: LectureNoteStatus): LectureNote[];
  getRecent(limit?: number): LectureNoteInFolder[];
  getEmptyCleanupCandidates(): EmptyNoteCleanupCandidate[];
  search(query: string): LectureNoteSearchResult[];
  update(
    id: string,
    updates: Partial<Pick<LectureNote, 'title' | 'lecture_date' | 'status' | 'folder_id' | 'is_favorite'>>,
  ): LectureNote | null;
  updateStatus(id: string, status: LectureNoteStatus): LectureNote | null;
  delete(id: string): boolean;
  deleteEmpty(ids: string[]): EmptyNoteCleanupResult;
  /** Null when the move was refused or failed. */
  move(id: string, folderId: string | null): LectureNote | null;
  duplicate(id: string, newTitle?: string): LectureNote | null;
  getStats(): LectureNoteStats;
  /** While a session is open, no generated title replaces what the user types. */
  beginTitleEditing(noteId: string): string;
  endTitleEditing(noteId: string, sessionId: string): void;
  generateTitle(noteId: string, options?: GenerateTitleOptions): GenerateTitleResult;
}

export interface LectureNotesEvents {
  /** A generated title was saved. */
  titleUpdated: { accountId: string | null; noteId: string; title: string };
  /** Parts of a recording were left without a transcript, or got theirs. */
  transcriptGapsChanged: { noteId: string };
}

export interface NoteTrashOperations {
  list(): NoteTrashItem[];
  restore(entryId: string): { noteId: string; channelId: string | null; folderId: string | null };
  deletePermanently(entryId: string): boolean;
}
