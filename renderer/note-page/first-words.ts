import { registerPendingEdit, registerPendingSave } from '#renderer/documents/pending-saves.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { takeNewNote } from '#renderer/notes/new-note.ts';
import { sendText } from '#renderer/notetaker/unsent-texts.ts';
import { createEmptyRichTextValue } from '#shared/rich-text/value.ts';

/** Writes lines into a new note that has no editor for them yet. Answers whether there were any. */
export function storeFirstLines(accountId: AccountId, noteId: string, lines: readonly string[]): boolean {
  if (lines.join('') === '') return false;
  const content = lines.map((text) => ({ type: 'p', children: [{ text }] }));
  sendText(accountId, noteId, { base: createEmptyRichTextValue(), content });
  return true;
}

// A note can be deleted, or the program ended, before the note's page has come at all.
registerPendingEdit(() => {
  const note = takeNewNote();
  if (!note) return false;
  const { id, accountId, words } = note;
  const [title = '', ...lines] = words.read().split('\n');
  words.end();
  if (title !== words.title) {
    const saved = getAccountDataApi(accountId).lectureNotes.update(id, { title });
    const stop = registerPendingSave(() => saved);
    saved.catch((error) => console.error('[NewNote] Failed to save its title:', error)).finally(stop);
  }
  storeFirstLines(accountId, id, lines);
  return true;
});
