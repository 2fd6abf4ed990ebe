import * as v from 'valibot';
import { operation, screenDomain } from './operation.ts';

/** Of the asking window's page. */
export const menuPosition = v.object({ x: v.number(), y: v.number() });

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

/** The core opens it in the asking window. */
export const contextMenu = screenDomain().operations({
  /** Null when the menu was closed without a choice. */
  showNoteOptionsMenu: operation([noteOptions]).answers<NoteOptionsChoice | null>({ windowOnly: true }),
});
