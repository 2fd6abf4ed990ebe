import { isNoteBody } from '#main/notes/components/note-body.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { asksOutside, markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import { openDocuments } from './open-documents.ts';
import { getMeetingNotesService } from './registry.ts';

/** What stands among the user's own notes is drawn at once, except in a summary. */
const DRAWN_AT_ONCE = ['meeting_notes', 'slide_memo'] as const;

/**
 * Whatever others put into a note of a channel waits for a click there. Before the note becomes one of the user's own, this
 * marks it, so that it goes on waiting.
 */
export async function markPicturesOfOthers(noteIds: readonly string[]): Promise<void> {
  const { noteComponents } = DatabaseService.getInstance();
  for (const noteId of noteIds) {
    await openDocuments.flushNote(noteId);
    for (const type of DRAWN_AT_ONCE) {
      for (const component of await noteComponents.getNoteComponentsByType(noteId, type)) {
        await markPictures(component);
      }
    }
  }
}

async function markPictures(component: NoteComponentRow): Promise<void> {
  const { id, note_id, content_text, updated_hlc } = component;
  if (!asksOutside(parseStoredRichText(content_text))) return;
  if (!(await isNoteBody(component))) {
    const text = serializeStoredRichText(markNewPictures(parseStoredRichText(content_text), []));
    const { noteComponents } = DatabaseService.getInstance();
    await noteComponents.updateNoteComponent(id, { content_text: text }, { updatedHlc: updated_hlc });
    return;
  }
  // Through the document itself: another text in the store would cut off those who have it open.
  const session = await getMeetingNotesService().openForWriting(note_id);
  const base = session.collab.getContent();
  await session.takeOverText(markNewPictures(session.collab.getContent(), []), base);
}
