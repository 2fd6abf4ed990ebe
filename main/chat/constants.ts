/** The chat's own tools that read notes; what they have found is hidden when its note can no longer be read. */
export const NOTE_TOOL_NAMES: ReadonlySet<string> = new Set([
  'searchNotes',
  'searchNotesFiltered',
  'listNoteTree',
  'readNote',
]);
