import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { accountRead, changeAnswer } from '#renderer/foundation/reads/reads.ts';
import type { NoteComponentRevision, NoteComponentType } from '#shared/notes/note-component.ts';

/** When the parts of a note were changed last. It tells whether a long text has to be read again. */
export function revisionsRead(accountId: AccountId, noteId: string) {
  return accountRead(accountId, {
    key: ['revisions', noteId],
    tables: ['note_components'],
    noteId,
    parts: ['summary'],
    read: ({ noteComponents }) => noteComponents.getRevisions(noteId),
    failure: 'Failed to load note update time:',
  });
}

/** When one of these parts was changed last, as the store writes times ("2026-03-04 05:06:07", UTC). */
export function lastEditOf(
  types: readonly NoteComponentType[],
  revisions: readonly NoteComponentRevision[] = [],
): string | undefined {
  return revisions
    .filter(({ component_type }) => types.includes(component_type))
    .map(({ updated_at }) => updated_at)
    .sort()
    .at(-1);
}

/** A part was saved here. */
export function keepRevision(accountId: AccountId, noteId: string, revision: NoteComponentRevision): void {
  changeAnswer(revisionsRead(accountId, noteId), (held) => [
    ...held.filter(({ id }) => id !== revision.id),
    revision,
  ]);
}
