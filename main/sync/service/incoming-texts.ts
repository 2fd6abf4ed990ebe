import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { joinDownloadedComponent, saveComponentText } from '#main/documents/component-texts.ts';
import type { StoredText } from '#main/documents/stored-document.ts';
import { joinDownloadedText } from '#main/documents/write-note-text.ts';
import {
  recordDeletedNoteContent,
  recordOverwrittenNoteContent,
} from '#main/notes/components/content-history.ts';
import { isJustJoined, readJoinedInto } from '#main/notes/components/doubled-slide-memos.ts';
import { HISTORY_SHRINK_THRESHOLD } from '#main/notes/constants.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { restoreRecordedLines } from '#main/speech/recording/shared-recordings.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { countMissing } from '#shared/rich-text/block-forms.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import { lettersOf } from '#shared/rich-text/value.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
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

async function joinIncomingText(incoming: ReplacedText): Promise<void> {
  const { componentId, noteId, before, after, isOwn } = incoming;
  const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(componentId);
  if (!component) return keepDeletedText(incoming);
  const store = getAccountOperationContext()?.dataStore;
  let isWhole = false;
  if (component.component_type === 'transcript') {
    const recorded = await restoreRecordedLines(noteId, before.text, after.text);
    if (recorded && store) await dropRecordedTranscripts(store, componentId);
    if (recorded === 'restored') return;
    isWhole = recorded === 'whole';
  }
  const isBody = component.component_type === NOTE_MEMO_COMPONENT_TYPE;
  const isJoined = isBody
    ? await joinDownloadedText(noteId, after, before)
    : (await joinDownloadedComponent(component, after, before)) ||
      (isOwn && isJustJoined(after.metadata) && (await keepOwnText(componentId, before)));
  const always =
    !isJoined &&
    (isMuchMissing(before, after) || (isOwn && !isWhole && hasLostWords(component, before, after)));
  await recordOverwrittenNoteContent({ ...component, content_text: before.text }, after.text, { always });
  if (isJoined && store)
    await dropJoinedTexts(store, { id: componentId, opData: { metadata: after.metadata } });
}

/** Beside all that came. False when its place is gone. */
const keepOwnText = async (componentId: string, { text }: Pick<StoredText, 'text'>): Promise<boolean> =>
  (await saveComponentText(componentId, text ?? '', '')) !== null;

/** A part of a note was deleted elsewhere, or all of it: then the trash has the texts as they came. */
async function keepDeletedText({ componentId, before, after, isOwn }: ReplacedText): Promise<void> {
  const { text } = before;
  const store = getAccountOperationContext()?.dataStore;
  if (!store) return;
  const deleted = await readFirst<NoteComponentRow & { isWithNote: number }>(
    store,
    sql`SELECT component.*, note.deleted_at IS NOT NULL AS isWithNote
      FROM note_components AS component JOIN lecture_notes AS note ON note.id = note_id
      WHERE component.id = ${componentId}`,
  );
  if (!deleted || !text) return;
  if (deleted.isWithNote) {
    if (!isOwn || !hasLostWords(deleted, before, after)) return;
    return recordOverwrittenNoteContent({ ...deleted, content_text: text }, after.text, { always: true });
  }
  // It may hold more than the other device had of it when it made one memo of two.
  const joinedInto = readJoinedInto(deleted.metadata);
  if (joinedInto && (await keepOwnText(joinedInto, { text }))) return;
  await recordDeletedNoteContent({ ...deleted, content_text: text });
}

/** So much is missing that it may be an accident, whoever wrote it. */
const isMuchMissing = (before: StoredText, after: StoredText) =>
  countMissing(parseStoredRichText(before.text), parseStoredRichText(after.text)) >= HISTORY_SHRINK_THRESHOLD;

/** Of what was written here no word may go without a trace. */
function hasLostWords({ component_type }: NoteComponentRow, before: StoredText, after: StoredText): boolean {
  const wordsOf = ({ text }: StoredText) => {
    const lines =
      component_type === 'transcript'
        ? parseTranscriptEntries(text).flatMap(({ segments = [] }) => segments.map((segment) => segment.text))
        : parseStoredRichText(text).map(lettersOf);
    return lines.flatMap((line) => line.match(/[\p{L}\p{N}]+/gu) ?? []);
  };
  const left = new Map<string, number>();
  for (const word of wordsOf(after)) left.set(word, (left.get(word) ?? 0) + 1);
  return wordsOf(before).some((word) => {
    const count = left.get(word) ?? 0;
    left.set(word, count - 1);
    return count <= 0;
  });
}
