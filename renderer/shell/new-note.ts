let newNoteId: string | undefined;

/** The note was made just now: whoever opens it first puts the caret into its title. */
export function expectTitleOf(noteId: string): void {
  newNoteId = noteId;
}

/** Answers only once for each note. */
export function takeNewNote(noteId: string): boolean {
  if (newNoteId !== noteId) return false;
  newNoteId = undefined;
  return true;
}
