import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';

/** What decides whether a note can be seen, and what it says. */
const TABLES = ['lecture_notes', 'channels', 'channel_members', 'workspaces', 'workspace_members'];

/** A note's own row; null when it is gone, or not for this account. */
export function noteRead(accountId: AccountId, noteId: string) {
  return accountRead(accountId, {
    key: ['note', noteId],
    tables: TABLES,
    noteId,
    read: ({ lectureNotes }) => lectureNotes.getById(noteId),
  });
}
