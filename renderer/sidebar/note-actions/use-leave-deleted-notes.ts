import { useCallback } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';

/**
 * Leads home when the open note is among those deleted, and no step back leads to one of them. Notes of other accounts may have
 * the same ids.
 */
export function useLeaveDeletedNotes(): (noteIds: readonly string[], accountId: AccountId) => void {
  const screenAccountId = useAccountId();
  const { selectedNoteId, clearSelection } = useNote();
  const { removeNoteFromHistory } = useNavigation();
  return useCallback(
    (noteIds, accountId) => {
      const isOtherAccount =
        accountId !== undefined && screenAccountId !== undefined && accountId !== screenAccountId;
      if (selectedNoteId !== null && !isOtherAccount && noteIds.includes(selectedNoteId)) clearSelection();
      for (const noteId of noteIds) removeNoteFromHistory(noteId, isOtherAccount ? accountId : undefined);
    },
    [screenAccountId, selectedNoteId, clearSelection, removeNoteFromHistory],
  );
}
