/** Of the asking window's page. */
export interface MenuPosition {
  x: number;
  y: number;
}

export interface FolderMenuRequest {
  folderId: string;
  position: MenuPosition;
  /** For rows of a named account; it comes back with the choice. */
  accountId?: string | null;
}

export interface NoteMenuRequest {
  noteId: string;
  position: MenuPosition;
  accountId?: string | null;
}

export type NoteSort = 'alphabetical' | 'date';

export interface NoteOptionsMenuRequest {
  flattenFolderNotes: boolean;
  position: MenuPosition;
  /** Absent where notes have one order only. */
  sort?: { current: NoteSort };
}

export type NoteOptionsChoice =
  { kind: 'toggleFlattenFolderNotes' } | { kind: 'cleanupEmptyNotes' } | { kind: 'sort'; sort: NoteSort };

/** The core opens these menus in the asking window, and tells that window alone what was chosen. */
export interface ContextMenuOperations {
  showFolderMenu(request: FolderMenuRequest): void;
  showNoteMenu(request: NoteMenuRequest): void;
  /** Null when the menu was closed without a choice. */
  showNoteOptionsMenu(request: NoteOptionsMenuRequest): NoteOptionsChoice | null;
}

export interface FolderAction {
  action: 'rename' | 'addNote' | 'delete';
  folderId: string;
  /** As in the request, and absent when that had none. */
  accountId?: string | null;
}

export interface NoteAction {
  action: 'rename' | 'share' | 'changeDate' | 'delete';
  noteId: string;
  accountId?: string | null;
}

export interface ContextMenuEvents {
  folderAction: FolderAction;
  noteAction: NoteAction;
}
