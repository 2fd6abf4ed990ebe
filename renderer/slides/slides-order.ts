import type { NoteComponentRow } from '#shared/notes/note-component.ts';

type Slides = Pick<NoteComponentRow, 'id' | 'display_order'>;

/** In the order of their tabs: the last one is the newest, as ids grow with time. */
export function sortSlidesForTabs<Row extends Partial<Slides>>(slides: readonly Row[]): Row[] {
  const order = ({ display_order }: Row) => display_order ?? Number.MAX_SAFE_INTEGER;
  return [...slides].sort((a, b) => order(a) - order(b) || (a.id ?? '').localeCompare(b.id ?? ''));
}
