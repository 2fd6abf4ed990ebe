import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { joinDownloadedText } from '#main/documents/write-note-text.ts';
import { recordOverwrittenNoteContent } from '#main/notes/components/content-history.ts';
import { HISTORY_SHRINK_THRESHOLD } from '#main/notes/constants.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { restoreRecordedLines } from '#main/speech/recording/shared-recordings.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { countMissing } from '#shared/rich-text/block-forms.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { ReplacedText } from '../store/power-sync-data-store.ts';
import { dropJoinedTexts, dropRecordedTranscripts } from '../upload/unapplied-writes.ts';

/**
 * What another device wrote joins what is being typed here into the same note. The texts that stood there before can be
 * read back, as after any save. Runs inside the account.
 */
export async function joinIncomingTexts(texts: readonly ReplacedText[]): Promise<void> {
  for (const text of texts) {
    try {
      await joinIncomingText(text);
    } catch (error) {
      console.error('[DesktopSync] A text of another device could not join the open note:', error);
    }
  }
}

async function joinIncomingText({ componentId, noteId, before, after }: ReplacedText): Promise<void> {
  const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(componentId);
  if (!component) return;
  const store = getAccountOperationContext()?.dataStore;
  if (component.component_type === 'transcript') {
    const recorded = await restoreRecordedLines(noteId, before.text, after.text);
    if (recorded && store) await dropRecordedTranscripts(store, componentId);
    if (recorded === 'restored') return;
  }
  const isBody = component.component_type === NOTE_MEMO_COMPONENT_TYPE;
  const isJoined = isBody && (await joinDownloadedText(noteId, after, before));
  const lost = () => countMissing(parseStoredRichText(before.text), parseStoredRichText(after.text));
  const always = !isJoined && lost() >= HISTORY_SHRINK_THRESHOLD;
  await recordOverwrittenNoteContent({ ...component, content_text: before.text }, after.text, { always });
  if (isJoined && store)
    await dropJoinedTexts(store, { id: componentId, opData: { metadata: after.metadata } });
}
