import type { SyncedRow } from './lecture-note.ts';

export type NoteComponentType =
  | 'slides'
  | 'recording'
  | 'video'
  | 'memo'
  | 'transcript'
  | 'summary'
  | 'slide_summary'
  | 'meeting_notes'
  | 'slide_memo'
  | 'slide_comment'
  | 'routine_output';

export interface NoteComponentFile {
  /** Text, since inode numbers may pass 2^53. */
  inode: string;
  file_path: string;
  file_name: string;
  file_size: number;
  mime_type?: string;
  hash_sha256?: string;
  created_at: string | null;
  last_verified?: string;
}

export interface NoteComponent {
  id: string;
  note_id: string;
  component_type: NoteComponentType;
  title: string;
  file_inode: string | null;
  content_text: string | null;
  /** JSON text. */
  metadata: string | null;
  display_order: number;
  file_ref_id: string | null;
  created_at: string;
  updated_at: string;
  updated_hlc: string;
  file?: NoteComponentFile;
}

/** What reads of one component, of one type, and writes answer: every column, without `file`. */
export type NoteComponentRow = Omit<NoteComponent, 'file'> & SyncedRow;

export interface NewNoteComponent {
  note_id: string;
  component_type: NoteComponentType;
  title: string;
  content_text?: string | null;
  metadata?: string | null;
  display_order?: number;
  file_inode?: string | null;
  file_ref_id?: string | null;
  user_id?: string | null;
}

export type NoteComponentUpdates = Partial<
  Pick<
    NoteComponentRow,
    'title' | 'content_text' | 'metadata' | 'display_order' | 'file_inode' | 'file_ref_id'
  >
>;

export interface NoteComponentStats {
  total: number;
  byType: Record<string, number>;
  totalFileSize: number;
}

/** A text that a later one replaced. */
export interface NoteContentVersion {
  savedAt: string;
  contentText: string;
}
