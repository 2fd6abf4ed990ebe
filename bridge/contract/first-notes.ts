import type { Columns } from '#shared/columns.ts';
import type { SidebarTree } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';

/** The notes on screen as they are when the main window opens. */
export interface FirstNotes {
  accountId: string | null;
  lists: SidebarTree<ListedNote>;
  /** How many changes of stores windows had been told by then; this page hears of none before its program runs. */
  changes: number;
}

/** As they are sent. */
export interface SentFirstNotes extends Omit<FirstNotes, 'lists'> {
  lists: Omit<FirstNotes['lists'], 'notes'> & { notes: Columns<ListedNote> };
}

export const FIRST_NOTES_PATH = '/first-notes/';

declare global {
  var __orvoFirstNotes: { asked: Promise<SentFirstNotes>; answer?: SentFirstNotes } | undefined;
}

/** Runs in the page before its program is loaded. */
export const FIRST_NOTES_SCRIPT = `{
  const asked = fetch('${FIRST_NOTES_PATH}').then((response) => response.json());
  const first = (globalThis.__orvoFirstNotes = { asked });
  asked.then((answer) => { first.answer = answer; }, () => {});
}`;
