import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import type { AccountId } from '../shell/navigation/location.ts';
import { accountRead } from '../shell/reads.ts';

type Slides = Pick<NoteComponentRow, 'id' | 'display_order'>;

/** In the order of their tabs: the last one is the newest, as ids grow with time. */
export function sortSlidesForTabs<Row extends Partial<Slides>>(slides: readonly Row[]): Row[] {
  const order = ({ display_order }: Row) => display_order ?? Number.MAX_SAFE_INTEGER;
  return [...slides].sort((a, b) => order(a) - order(b) || (a.id ?? '').localeCompare(b.id ?? ''));
}

/** A note's PDFs. */
export const slidesRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['slides', noteId],
    tables: ['note_components'],
    noteId,
    read: async ({ noteComponents }) => {
      const rows = await noteComponents.getByType(noteId, 'slides');
      return sortSlidesForTabs(rows).map(({ id, title }) => ({ componentId: id, title }));
    },
    failure: 'Failed to load the slides of a note:',
  });
