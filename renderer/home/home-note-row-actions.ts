import type { NoteRowActions } from '#renderer/sidebar/note-actions/note-row-actions.tsx';

/** What the rows of a list of notes can do. */
export interface HomeNoteRowActions {
  onGenerateTitle: NoteRowActions['generateTitle'];
  /** Absent where nothing can be shared. */
  onShareNote: NoteRowActions['shareNote'];
  onRenameNote: NoteRowActions['renameNote'];
  onChangeDate: NoteRowActions['changeDate'];
  onMoveNote: NoteRowActions['moveNote'];
  onDeleteNote: NoteRowActions['deleteNote'];
}
