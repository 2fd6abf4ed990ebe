import { useEffect } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';

/** While a title is being typed, the core saves no generated title over it. */
export function useNoteTitleEditingSession(
  accountId: AccountId,
  noteId: string | null | undefined,
  isEditing: boolean,
): void {
  useEffect(() => {
    if (!isEditing || !noteId) return;
    const { lectureNotes } = getAccountDataApi(accountId);
    const session = lectureNotes.beginTitleEditing(noteId).catch((error) => {
      console.error(`[Sidebar] Could not begin editing the title of note ${noteId}:`, error);
      return undefined;
    });
    return () => {
      // The row may go before the core has answered; the session still ends.
      void session
        .then((sessionId) => {
          if (sessionId !== undefined) return lectureNotes.endTitleEditing(noteId, sessionId);
        })
        .catch((error) =>
          console.error(`[Sidebar] Could not end editing the title of note ${noteId}:`, error),
        );
    };
  }, [accountId, noteId, isEditing]);
}
