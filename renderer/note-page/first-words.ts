import { registerPendingEdit, registerPendingSave } from '#renderer/documents/pending-saves.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { type NewNote, takeNewNotes } from '#renderer/notes/new-note.ts';
import { sendText } from '#renderer/notetaker/unsent-texts.ts';
import { createEmptyRichTextValue } from '#shared/rich-text/value.ts';

/** Writes lines into a new note that has no editor for them yet. Answers whether there were any. */
export function storeFirstLines(accountId: AccountId, noteId: string, lines: readonly string[]): boolean {
  if (lines.join('') === '') return false;
  // Without ids each new try would write them once more.
  const content = lines.map((text) => ({ type: 'p', id: crypto.randomUUID(), children: [{ text }] }));
  sendText(accountId, noteId, { base: createEmptyRichTextValue(), content });
  return true;
}

function storeFirstWords({ id, accountId, words }: NewNote): void {
  const [title = '', ...lines] = words.read().split('\n');
  words.end();
  if (title !== words.title) {
    const saved = getAccountDataApi(accountId).lectureNotes.update(id, { title });
    const stop = registerPendingSave(() => saved);
    saved.catch((error) => console.error('[NewNote] Failed to save its title:', error)).finally(stop);
  }
  storeFirstLines(accountId, id, lines);
}

// A note can be deleted, or the program ended, before the note's page has come at all.
registerPendingEdit(() => {
  const notes = takeNewNotes();
  notes.forEach(storeFirstWords);
  return notes.length > 0;
});
