/*
 * Describes the note AI part of the program to whatever runs its rooms: its settings, its request
 * handlers, and what to do on opening, cleaning up and ending. The data store is captured when the
 * leftover work runs, not when this description is built.
 */
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import type { Room } from '#main/foundation/room.ts';
import { setupNoteAiHandlers } from './operations.ts';
import { AI_SETTINGS, CUSTOM_PROMPTS, SLIDE_TEXT_ATTEMPTS } from './settings.ts';
import { cancelAutomaticSummaries } from './summaries/auto-summary.ts';
import { abortSummaries } from './summaries/note-summary.ts';
import { type NotesInFront, startSummaryNotifications } from './summaries/summary-notifications.ts';
import { forgetOldSummaryResults } from './summaries/summary-recovery.ts';

export const noteAi = (inFront: NotesInFront): Room => ({
  name: 'note-ai',
  settings: [AI_SETTINGS, CUSTOM_PROMPTS, SLIDE_TEXT_ATTEMPTS],
  open: ({ program, desktop }) => startSummaryNotifications({ program, desktop, inFront }),
  operations: setupNoteAiHandlers,
  cleanUps: {
    // Automatic summaries are cancelled first, then summaries are aborted; ending long work does
    // only the second.
    notetaker() {
      cancelAutomaticSummaries();
      abortSummaries();
    },
  },
  finishLeftWork: [() => forgetOldSummaryResults(captureDataStore())],
  endLongWork: abortSummaries,
});
