/*
 * Registers the operations of the 'meetingNotes' domain, by which windows join, change and leave a
 * note's live document, decide on suggestions and turn the AI on or off. A handler that needs the
 * documents asks getMeetingNotesService() during the call, since its answer depends on the account
 * in which the call runs. Joining, sending updates and leaving also pass sender.id, which ties the
 * three to the same window. Calls with nothing of their own to report answer with the shared done.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { FailureAnswer } from '#shared/coded-error.ts';
import { logMeetingNotesRendererCollabEvent } from './debug-log.ts';
import { getMeetingNotesService } from './registry.ts';

const done = { success: true } as const;

/** The AI that writes along in open notes, as windows turn it on and off. */
export interface Notetaker {
  startAutoFill(noteId: string): Promise<{ success: true } | FailureAnswer>;
  stopAutoFill(noteId: string): void;
}

/** How the windows that show a note take part in its live document. */
export function setupMeetingNotesHandlers(notetaker: () => Notetaker): void {
  createDomainHandlers('meetingNotes', {
    collabConnect: ({ sender }, noteId) => getMeetingNotesService().connectRenderer(noteId, sender.id),
    // The update is applied before the window hears back, so a refusal reaches it as a failed call
    // and not as an ack.
    collabSendUpdate: async ({ sender }, { noteId, sessionId, update }) => ({
      ...done,
      ack: await getMeetingNotesService().applyRendererUpdate(noteId, sender.id, update, sessionId),
    }),
    async collabDisconnect({ sender }, noteId) {
      await getMeetingNotesService().disconnectRenderer(noteId, sender.id);
      return done;
    },
    // Doesn't wait for the save: the answer says only that it was asked for.
    flushPendingSave(_caller, noteId) {
      void getMeetingNotesService().flushPendingSave(noteId);
      return done;
    },
    debugLogCollabEvent(_caller, { noteId, payload }) {
      logMeetingNotesRendererCollabEvent(noteId, payload);
      return done;
    },
    // The notetaker is fetched at the call, so it needn't exist yet when the handlers are
    // registered.
    startAutoFill: (_caller, noteId) => notetaker().startAutoFill(noteId),
    stopAutoFill(_caller, noteId) {
      notetaker().stopAutoFill(noteId);
      return done;
    },
    getContent: (_caller, noteId, blocks) => getMeetingNotesService().getContent(noteId, blocks),
    async userEdit(_caller, { noteId, content, base }) {
      await getMeetingNotesService().saveUserEdit(noteId, content, base);
      return done;
    },
    getAutoFillStatus: (_caller, noteId) => getMeetingNotesService().getAutoFillStatus(noteId),
    getSuggestions: (_caller, noteId) => getMeetingNotesService().getSuggestions(noteId),
    acceptSuggestion: (_caller, { noteId, suggestionId }) =>
      getMeetingNotesService().acceptSuggestionById(noteId, suggestionId),
    rejectSuggestion: (_caller, { noteId, suggestionId }) =>
      getMeetingNotesService().rejectSuggestionById(noteId, suggestionId),
    acceptAllSuggestions: (_caller, noteId) => getMeetingNotesService().acceptAllSuggestionsForNote(noteId),
    rejectAllSuggestions: (_caller, noteId) => getMeetingNotesService().rejectAllSuggestionsForNote(noteId),
    setReviewMode(_caller, { noteId, enabled }) {
      getMeetingNotesService().setReviewMode(noteId, enabled);
      return done;
    },
  });
  console.log('[MeetingNotes IPC] Handlers registered');
}
