import { openDocuments } from '#main/documents/open-documents.ts';
import { writeNoteText } from '#main/documents/write-note-text.ts';
import { recordOverwrittenNoteContent } from '#main/notes/components/content-history.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { ReplacedText } from '../store/power-sync-data-store.ts';

/**
 * What another device wrote joins what is being typed here into the same note. The texts that stood there before can be
 * read back, as after any save. Runs inside the account.
 */
export async function joinIncomingTexts(texts: readonly ReplacedText[]): Promise<void> {
  for (const { componentId, noteId, before, after } of texts) {
    try {
      const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(componentId);
      if (!component) continue;
      await recordOverwrittenNoteContent({ ...component, content_text: before }, after);
      const isBody = component.component_type === NOTE_MEMO_COMPONENT_TYPE;
      if (!isBody || !openDocuments.hasSession(noteId)) continue;
      await writeNoteText(noteId, parseStoredRichText(after), { base: parseStoredRichText(before) });
    } catch (error) {
      console.error('[DesktopSync] A text of another device could not join the open note:', error);
    }
  }
}
