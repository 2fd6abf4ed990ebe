import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { openDocuments } from '#main/documents/open-documents.ts';
import { joinNoteTexts, writeNoteText } from '#main/documents/write-note-text.ts';
import { recordOverwrittenNoteContent } from '#main/notes/components/content-history.ts';
import { HISTORY_SHRINK_THRESHOLD } from '#main/notes/constants.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { countMissing } from '#shared/rich-text/block-forms.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { ReplacedText } from '../store/power-sync-data-store.ts';
import type { SharedTexts } from '../upload/shared-texts.ts';
import { dropJoinedTexts } from '../upload/unapplied-writes.ts';

/**
 * What another device wrote joins what is being typed here into the same note. The texts that stood there before can be
 * read back, as after any save. Runs inside the account.
 */
export async function joinIncomingTexts(texts: readonly ReplacedText[], shared: SharedTexts): Promise<void> {
  for (const text of texts) {
    try {
      await joinIncomingText(text, shared);
    } catch (error) {
      console.error('[DesktopSync] A text of another device could not join the open note:', error);
    }
  }
}

async function joinIncomingText(
  { componentId, noteId, before, after }: ReplacedText,
  shared: SharedTexts,
): Promise<void> {
  const [own, theirs] = [parseStoredRichText(before.text), parseStoredRichText(after.text)];
  const base = shared.startOf(componentId, theirs) ?? own;
  const sentSince = shared.knownSince(componentId);
  if (sentSince !== undefined) shared.add(componentId, after.text ?? '');

  const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(componentId);
  if (!component) return;
  // Written here and there without a network, the later text takes the place of the other.
  const always = countMissing(own, theirs) >= HISTORY_SHRINK_THRESHOLD;
  const kept = recordOverwrittenNoteContent({ ...component, content_text: before.text }, after.text, {
    always,
  });

  const isBody = component.component_type === NOTE_MEMO_COMPONENT_TYPE;
  const isJoined = isBody && (await joinNoteTexts(noteId, after, before));
  if (!isJoined) {
    if (!isBody || !openDocuments.hasSession(noteId)) {
      shared.forget(componentId);
      return kept;
    }
    await writeNoteText(noteId, theirs, { base, isDownloaded: true });
  }
  await kept;
  const store = getAccountOperationContext()?.dataStore;
  if (store && sentSince !== undefined) await dropJoinedTexts(store, componentId, sentSince);
}
