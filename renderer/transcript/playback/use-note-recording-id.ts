/*
 * Looks up the id of the note's recording through a cached query. Null stands alike for no note,
 * no recording and an answer still to come.
 */
import { useQuery } from '@tanstack/react-query';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';

function recordingRead(accountId: AccountId, noteId: string) {
  return accountRead<string | null>(accountId, {
    key: ['recording', noteId],
    tables: ['note_components'],
    noteId,
    parts: ['recording'],
    // If there are several, the first one returned counts. An empty list has to become null, since
    // a query may not resolve to undefined.
    read: async ({ noteComponents }) => (await noteComponents.getByType(noteId, 'recording'))[0]?.id ?? null,
    failure: '[useNoteRecordingId] Failed to fetch recording:',
  });
}

/** The component of the note that holds its recording. */
export function useNoteRecordingId(noteId: string | null): string | null {
  const accountId = useAccountId();
  const { data } = useQuery({ ...recordingRead(accountId, noteId ?? ''), enabled: noteId !== null });
  return noteId === null ? null : (data ?? null);
}
