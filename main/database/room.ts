/*
 * Joins the database to the app's rooms: opening binds recording playback to the selected account,
 * and a service loads the care for the notes' copies when it starts.
 */
import type { Room } from '#main/foundation/room.ts';
import type { CareOptions } from './copies/care.ts';
import { configureRecordingPlayback } from './recording-playback.ts';

/** The notes themselves are open before any room is, by `startDatabase`. */
export const database = (care: CareOptions): Room => ({
  name: 'database',
  open({ accounts }) {
    configureRecordingPlayback({
      run: (work) => accounts.runSelected(work),
      // A function, so that each call reads the account selected at that moment.
      selected: () => accounts.selectedUserId,
    });
  },
  services: [
    {
      name: 'notesCare',
      moment: 'withWindow',
      async start({ shutdown }) {
        const { careForNotes } = await import('./copies/care.ts');
        shutdown.add('database', careForNotes(care));
      },
    },
  ],
});
