import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { DatabaseService } from '../database-service.ts';

/** The text that a note opens with: its first component of the kind, in the order of the screen. */
export async function readNoteBody(noteId: string): Promise<NoteComponentRow | undefined> {
  const { noteComponents } = DatabaseService.getInstance();
  const bodies = await noteComponents.getNoteComponentsByType(noteId, NOTE_MEMO_COMPONENT_TYPE);
  return findDisplayComponentByType(bodies, NOTE_MEMO_COMPONENT_TYPE);
}

/**
 * Two people who open a new note at the same time, or without a network, make such a text each. Only the first is shown, so the
 * words of the others have to be taken over into it.
 */
export async function readOtherNoteBodies(noteId: string): Promise<NoteComponentRow[]> {
  const { noteComponents } = DatabaseService.getInstance();
  const bodies = await noteComponents.getNoteComponentsByType(noteId, NOTE_MEMO_COMPONENT_TYPE);
  const shown = findDisplayComponentByType(bodies, NOTE_MEMO_COMPONENT_TYPE);
  return bodies.filter((body) => body !== shown);
}

export async function isNoteBody({ id, note_id, component_type }: NoteComponentRow): Promise<boolean> {
  return component_type === NOTE_MEMO_COMPONENT_TYPE && (await readNoteBody(note_id))?.id === id;
}
