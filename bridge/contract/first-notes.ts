import type { SidebarTree } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';

/** The notes on screen as they are when the main window opens. */
export interface FirstNotes {
  accountId: string | null;
  /** Thousands of them are sooner sent and read with each field's name written once. */
  notes: { [Name in keyof ListedNote]: ListedNote[Name][] };
  lists: Omit<SidebarTree<ListedNote>, 'notes'>;
  /** How many changes of stores windows had been told by then; this page hears of none before its program runs. */
  changes: number;
}

export const FIRST_NOTES_PATH = '/first-notes/';

declare global {
  var __orvoFirstNotes: { asked: Promise<FirstNotes>; answer?: FirstNotes } | undefined;
}

/** Runs in the page before its program is loaded. */
export const FIRST_NOTES_SCRIPT = `{
  const asked = fetch('${FIRST_NOTES_PATH}').then((response) => response.json());
  const first = (globalThis.__orvoFirstNotes = { asked });
  asked.then((answer) => { first.answer = answer; }, () => {});
}`;
