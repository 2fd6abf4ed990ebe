import type { SyncedRow } from './lecture-note.ts';

export const NOTE_COMPONENT_TYPES = [
  'slides',
  'recording',
  'video',
  'memo',
  'transcript',
  'summary',
  'slide_summary',
  'meeting_notes',
  'slide_memo',
  'slide_comment',
  'routine_output',
] as const;
export type NoteComponentType = (typeof NOTE_COMPONENT_TYPES)[number];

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

/** Tells whether a component has changed, without its text. */
export type NoteComponentRevision = Pick<
  NoteComponentRow,
  'id' | 'component_type' | 'updated_at' | 'updated_hlc'
>;

export interface SavedComponentText extends NoteComponentRevision {
  /** The text as it is now, where others had written into it meanwhile. */
  readonly joined?: string;
}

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
