import { getAccountOperationContext } from '#main/database/operation-context.ts';

/** The note that the main window showed last, by account. */
const notes = new Map<string | null, string | null>();

const account = () => getAccountOperationContext()?.accountId ?? null;

export const activeNoteId = (): string | null => notes.get(account()) ?? null;

export function rememberActiveNote(noteId: string | null): void {
  notes.set(account(), noteId);
}
