import type { OpenDocuments } from '#main/notes/open-documents.ts';

/** The open documents of notes that the AI notetaker and several windows write into at the same time. */
export interface MeetingNotesService extends OpenDocuments {}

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
