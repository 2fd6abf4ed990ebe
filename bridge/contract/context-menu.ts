import * as v from 'valibot';
import { operation, screenDomain, unchecked } from './operation.ts';

/** Of the asking window's page. */
export const menuPosition = v.object({ x: v.number(), y: v.number() });

/** For rows of a named account; it comes back with the choice. */
const accountId = v.optional(unchecked<string | null>());

const noteSort = v.picklist(['alphabetical', 'date']);
export type NoteSort = v.InferInput<typeof noteSort>;

const noteOptions = v.object({
  flattenFolderNotes: v.boolean(),
  position: menuPosition,
  /** Absent where notes have one order only. */
  sort: v.optional(v.object({ current: noteSort })),
});

export type NoteOptionsChoice =
  { kind: 'toggleFlattenFolderNotes' } | { kind: 'cleanupEmptyNotes' } | { kind: 'sort'; sort: NoteSort };

/** The core opens these menus in the asking window, and tells that window alone what was chosen. */
export const contextMenu = screenDomain<ContextMenuEvents>().operations({
  showFolderMenu: operation([
    v.object({ folderId: v.string(), position: menuPosition, accountId }),
  ]).answers<void>({ windowOnly: true }),
  showNoteMenu: operation([
    v.object({ noteId: v.string(), position: menuPosition, accountId }),
  ]).answers<void>({ windowOnly: true }),
  /** Null when the menu was closed without a choice. */
  showNoteOptionsMenu: operation([noteOptions]).answers<NoteOptionsChoice | null>({ windowOnly: true }),
});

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
