import type { RichTextNode } from '#shared/rich-text/value.ts';

/** The open documents of notes that the AI notetaker and several windows write into at the same time. */
export interface MeetingNotesService {
  hasSession(noteId: string): boolean;
  /** Settles when what was typed into the note so far is stored. */
  flushNote(noteId: string): Promise<void>;
  /** Adds blocks at the end of the note's body; the separator goes between only when the body holds something. */
  appendUserContent(
    noteId: string,
    blocks: readonly RichTextNode[],
    options: { separator?: readonly RichTextNode[] },
  ): Promise<void>;
}

/** There are no open documents yet: every editor saves by itself. */
const withoutSessions: MeetingNotesService = {
  hasSession: () => false,
  flushNote: async () => {},
  appendUserContent: async () => {
    throw new Error('The note has no editor session');
  },
};

export function getMeetingNotesService(): MeetingNotesService {
  return withoutSessions;
}
