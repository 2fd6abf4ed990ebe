export const LECTURE_NOTE_STATUSES = ['draft', 'in_progress', 'completed'] as const;
export type LectureNoteStatus = (typeof LECTURE_NOTE_STATUSES)[number];
export const LECTURE_NOTE_TYPES = ['slide', 'note', 'legacy'] as const;
export type LectureNoteType = (typeof LECTURE_NOTE_TYPES)[number];

/** Whether a note has slides is told by its components; the other types are those of older notes. */
export const CREATED_LECTURE_NOTE_TYPE = 'note' satisfies LectureNoteType;

/** The columns that every synced row carries. */
export interface SyncedRow {
  id: string;
  user_id: string | null;
  /** The owning team space; null for personal rows. */
  channel_id: string | null;
  created_at: string;
  updated_at: string;
  /** Revision stamp; a writer names it to overwrite the row it has read. */
  updated_hlc: string;
  deleted_at: string | null;
  schema_version: number;
}

export interface LectureNote extends SyncedRow {
  /** Null at the top level. */
  folder_id: string | null;
  title: string | null;
  /** YYYY-MM-DD */
  lecture_date: string;
  status: LectureNoteStatus;
  type: LectureNoteType;
  is_favorite: number;
  calendar_event_id: string | null;
  calendar_event_start: string | null;
  calendar_event_end: string | null;
}

/** What a list of notes shows of each. */
export type ListedNote = Pick<
  LectureNote,
  | 'id'
  | 'folder_id'
  | 'channel_id'
  | 'title'
  | 'lecture_date'
  | 'status'
  | 'type'
  | 'is_favorite'
  | 'created_at'
>;

export interface LectureNoteInFolder extends LectureNote {
  folder_name: string;
  folder_path: string;
}

export type LectureNoteSearchResult = Pick<
  LectureNoteInFolder,
  | 'id'
  | 'folder_id'
  | 'title'
  | 'lecture_date'
  | 'status'
  | 'type'
  | 'created_at'
  | 'updated_at'
  | 'folder_name'
  | 'folder_path'
>;

export interface EmptyNoteCleanupCandidate {
  id: string;
  folder_id: string | null;
  folder_name: string | null;
  folder_path: string;
  title: string | null;
  lecture_date: string;
  type: LectureNoteType;
  updated_at: string;
}

export interface EmptyNoteCleanupResult {
  deletedIds: string[];
  skippedIds: string[];
  failedIds: string[];
}

export interface LectureNoteStats {
  total: number;
  byStatus: Record<string, number>;
  byFolder: { folder_name: string; count: number }[];
}

export interface NoteTrashItem {
  id: string;
  title: string | null;
  preview: string | null;
  lectureDate: string;
  deletedAt: string;
  expiresAt: string;
}
