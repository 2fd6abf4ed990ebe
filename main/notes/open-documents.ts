import type { NoteComponentRow, SavedComponentText } from '#shared/notes/note-component.ts';
import type { RichTextNode, RichTextValue } from '#shared/rich-text/value.ts';

/** Notes that several writers have open at once, as the notes themselves need to know of them. */
export interface OpenDocuments {
  hasSession(noteId: string): boolean;
  /** Settles when what was typed into the note so far is stored. */
  flushNote(noteId: string): Promise<void>;
  /**
   * Gives the note another text, beside what others type into it. Fails when the row isn't any more as its writer read it;
   * settles when the text is stored.
   */
  writeNoteText(
    noteId: string,
    text: RichTextValue,
    known: { readonly revision: string },
  ): Promise<NoteComponentRow>;
  /** Saves another text of a note beside what others wrote into it since its writer knew it as `base`. */
  saveComponentText(id: string, text: string, base?: string): Promise<SavedComponentText | null>;
  /** Adds blocks at the end of the note's body; the separator goes between only when the body holds something. */
  appendUserContent(
    noteId: string,
    blocks: readonly RichTextNode[],
    options: { separator?: readonly RichTextNode[] },
  ): Promise<void>;
  /** The note's recording lost this stretch: what its text points to after it has moved up. */
  moveTimestamps(noteId: string, removed: { startMs: number; endMs: number }): Promise<void>;
}
