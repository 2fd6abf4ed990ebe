/*
 * Gives long-lived callers one object for working on notes: four entries forward to the meeting
 * notes service, two are plain functions passed through.
 */
import type { OpenDocuments } from '#main/notes/open-documents.ts';
import { saveComponentText } from './component-texts.ts';
import { getMeetingNotesService } from './registry.ts';
import { writeNoteText } from './write-note-text.ts';

/** For services that live longer than the work of one account. */
export const openDocuments: OpenDocuments = {
  // Asks the registry inside each call, since a service fetched once at module load would be kept
  // for good.
  hasSession: (noteId) => getMeetingNotesService().hasSession(noteId),
  flushNote: (noteId) => getMeetingNotesService().flushNote(noteId),
  writeNoteText,
  saveComponentText,
  appendUserContent: (noteId, blocks, options) =>
    getMeetingNotesService().appendUserContent(noteId, blocks, options),
  moveTimestamps: (noteId, removed) => getMeetingNotesService().moveTimestamps(noteId, removed),
};
