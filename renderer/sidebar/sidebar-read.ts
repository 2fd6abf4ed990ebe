import type { SidebarTree } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import type { AccountId } from '../shell/navigation/location.ts';
import { accountRead, reads } from '../shell/reads.ts';

const TABLES = ['folders', 'lecture_notes', 'channels', 'channel_members', 'workspaces', 'workspace_members'];

export type SidebarLists = SidebarTree<ListedNote>;

/** All that the sidebar shows of an account. */
export function sidebarRead(accountId: AccountId) {
  return {
    ...accountRead<SidebarLists>(accountId, {
      key: ['sidebar'],
      tables: TABLES,
      read: ({ sidebar }) => sidebar.getLists(),
      async readNotes({ sidebar }, noteIds) {
        const notes = await sidebar.getNotes(noteIds);
        return (held) => ({ ...held, notes: withNotes(held.notes, noteIds, notes) });
      },
      failure: 'Failed to fetch file tree data:',
    }),
    // The trees that are made of it are compared with what they show; once is enough for thousands of rows.
    structuralSharing: false,
  };
}

/**
 * The device's own notes are shown first in any case: they are asked for while the page still starts. Settled when they
 * are there, or can't be had.
 */
export const firstNotes = reads.prefetchQuery(sidebarRead(null));

/** The list with these notes as they are now: changed, new or gone. */
export function withNotes(
  held: readonly ListedNote[],
  noteIds: readonly string[],
  notes: readonly ListedNote[],
): ListedNote[] {
  const asked = new Set(noteIds);
  const now = new Map(notes.map((note) => [note.id, note]));
  const kept: ListedNote[] = [];
  for (const note of held) {
    const next = asked.has(note.id) ? now.get(note.id) : note;
    now.delete(note.id);
    if (next) kept.push(next);
  }
  return [...kept, ...now.values()];
}
