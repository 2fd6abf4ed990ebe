/*
 * Ties the live documents into the program's course: their operations, the sweep that closes idle
 * ones until shutdown, and the flush of pending saves at the end.
 */
import type { Room } from '#main/foundation/room.ts';
import { type Notetaker, setupMeetingNotesHandlers } from './operations.ts';
import { flushAllMeetingNotesServices, startClosingIdleDocuments } from './registry.ts';

export const documents = (notetaker: () => Notetaker): Room => ({
  name: 'documents',
  open({ shutdown }) {
    // The sweep starts at once; what is handed over here is the function that stops it.
    shutdown.add('notetaker', startClosingIdleDocuments());
  },
  operations: () => setupMeetingNotesHandlers(notetaker),
  // The first note that is opened needs what takes longest to load.
  services: [{ name: 'liveDocuments', moment: 'withWindow', start: () => import('./collab-session.ts') }],
  cleanUps: { notetaker: flushAllMeetingNotesServices },
});
