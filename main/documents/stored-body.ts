import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import { normalizeNote } from '#main/notes/components/memo-normalization.ts';
import { readNoteBody } from '#main/notes/components/note-body.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { CodedError } from '#shared/coded-error.ts';
import { LEGACY_NOTE_MEMO_TYPE, NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { createEmptyRichTextValue } from '#shared/rich-text/value.ts';

/** Makes an empty one where there is none. What an older program wrote becomes part of it. */
export async function openStoredBody(noteId: string): Promise<string> {
  const legacy = await components().getNoteComponentsByType(noteId, LEGACY_NOTE_MEMO_TYPE);
  if (legacy.length > 0) {
    const ids = legacy.map(({ id }) => id);
    await captureDataStore().writeTransaction((transaction) => normalizeNote(transaction, noteId, ids));
  }
  const body = await readNoteBody(noteId);
  if (body) return body.content_text ?? '';
  const empty = serializeStoredRichText(createEmptyRichTextValue());
  await writeStoredBody(noteId, empty);
  return empty;
}

/** Answers when the row was written. */
export async function writeStoredBody(noteId: string, text: string): Promise<string | undefined> {
  const body = await readNoteBody(noteId);
  const saved = body
    ? await components().saveText(body.id, text)
    : await components().createNoteComponent({
        note_id: noteId,
        component_type: NOTE_MEMO_COMPONENT_TYPE,
        title: NOTE_MEMO_TITLE,
        content_text: text,
      });
  if (!saved) throw new CodedError('note_access_revoked');
  return saved.updated_at ?? undefined;
}

const components = () => DatabaseService.getInstance().noteComponents;
