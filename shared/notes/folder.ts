import type { LectureNote, ListedNote, SyncedRow } from './lecture-note.ts';

export interface Folder extends SyncedRow {
  name: string;
  parent_id: string | null;
  /** Derived from the names above it; nothing reads a folder's position from it. */
  path: string;
  color_hue: number | null;
  keywords: string | null;
}

export interface FolderTreeNode extends Folder {
  children: FolderTreeNode[];
}

export interface TeamspaceMember {
  id: string;
  channel_id: string;
  user_id: string;
  role: string;
  email: string;
  display_name: string | null;
  created_at: string | null;
}

export interface Teamspace {
  id: string;
  workspace_id: string | null;
  archived_at: string | null;
  name: string;
  subscription_status: string | null;
  summary_settings: string | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
  members: TeamspaceMember[];
}

/** All that the sidebar draws, read at once. */
export interface SidebarTree<Note extends ListedNote = LectureNote> {
  folders: Folder[];
  notes: Note[];
  noteIdsWithTranscript: string[];
  noteIdsWithSlides: string[];
  teamspaces: Teamspace[];
  /** Notes reserved by a move between accounts. */
  transferLockedNoteIds: string[];
  transcriptGapNoteIds: string[];
}

/** What a shared folder shows: itself, all folders below it and their notes, as they were when it was shared. */
export interface FolderShareStructure {
  structure: {
    version: 1;
    rootFolderId: string;
    rootFolderName: string;
    nodes: {
      folderId: string;
      name: string;
      /** Null for the root. */
      parentFolderId: string | null;
      /** With its own link, once it has one. */
      notes: { noteId: string; title: string | null; noteToken?: string }[];
    }[];
  };
  totalNoteCount: number;
}
