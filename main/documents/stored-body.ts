/*
 * Reads and writes the component row that holds a note's body, as text plus metadata in which the
 * live document may lie. openStoredBody gives the start for a document, writeStoredBody puts a
 * later state back, and keepLastWordsOfBody serves a note that has gone. Both ways of writing look
 * the row up anew, so a body that was replaced meanwhile is met under its present id.
 */
import { readFirst, sql } from '#main/database/store/sql.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import { normalizeNote } from '#main/notes/components/memo-normalization.ts';
import { readNoteBody } from '#main/notes/components/note-body.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { keepLastWords } from '#main/notes/trash/note-trash.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { LEGACY_NOTE_MEMO_TYPE, NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { createEmptyRichTextValue } from '#shared/rich-text/value.ts';
import { type StoredDocument, type StoredText, withStoredDocument } from './stored-document.ts';

/** Makes an empty one where there is none. What an older program wrote becomes part of it. */
export async function openStoredBody(noteId: string): Promise<StoredText> {
  // Has to come before readNoteBody, which then finds the body with the older rows already worked
  // in.
  const legacy = await components().getNoteComponentsByType(noteId, LEGACY_NOTE_MEMO_TYPE);
  if (legacy.length > 0) {
    const ids = legacy.map(({ id }) => id);
    await captureDataStore().writeTransaction((transaction) => normalizeNote(transaction, noteId, ids));
  }
  const body = await readNoteBody(noteId);
  if (body) return storedTextOf(body);
  const empty = serializeStoredRichText(createEmptyRichTextValue());
  await writeStoredBody(noteId, empty);
  return { text: empty, metadata: null };
}

export const storedTextOf = ({ content_text: text, metadata }: NoteComponentRow): StoredText => ({
  text,
  metadata,
});

/** Answers when the row was written. */
export async function writeStoredBody(
  noteId: string,
  text: string,
  document?: StoredDocument,
): Promise<string | undefined> {
  const body = await readNoteBody(noteId);
  // The digest inside is made from this same text; with another one, readStoredDocument would take
  // the document for overtaken. What else the row's metadata holds is kept. Without a document
  // this is undefined, and a new row gets null.
  const metadata = document && withStoredDocument({ text, metadata: body?.metadata ?? null }, document);
  const saved = body
    ? await components().saveText(body.id, text, metadata)
    : await components().createNoteComponent({
        note_id: noteId,
        component_type: NOTE_MEMO_COMPONENT_TYPE,
        title: NOTE_MEMO_TITLE,
        content_text: text,
        metadata: metadata ?? null,
      });
  if (!saved) throw new CodedError('note_access_revoked');
  return saved.updated_at ?? undefined;
}

/** After its note has gone: nobody else finds it then. Whatever was merged into it went earlier. */
export async function keepLastWordsOfBody(noteId: string, text: string): Promise<void> {
  const store = captureDataStore();
  // A row that isn't deleted goes first, then the one deleted last: of rows deleted at 5 and at 9,
  // the second is taken. The other columns only settle ties.
  const body = await readFirst<{ id: string }>(
    store,
    sql`SELECT id FROM note_components WHERE note_id = ${noteId} AND component_type = ${NOTE_MEMO_COMPONENT_TYPE}
      ORDER BY deleted_at IS NULL DESC, deleted_at DESC, display_order, title, id LIMIT 1`,
  );
  if (body) await keepLastWords(store, body.id, text);
}

const components = () => DatabaseService.getInstance().noteComponents;
