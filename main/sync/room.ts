/*
 * Connects sync with the rest of the app: its settings, its operations, and what runs on opening,
 * on start and at the end. On opening, changes in the local store are passed on to the notes of
 * the account they belong to. Once started, the service reconnects, and does so anew when the
 * device comes online or wakes up.
 */
import { openDocuments } from '#main/documents/open-documents.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import type { Room } from '#main/foundation/room.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { scheduleNoteMemoNormalization } from '#main/notes/components/memo-normalization.ts';
import { setupDesktopSyncHandlers } from './operations.ts';
import type { SyncServices } from './service/sync-services.ts';
import { DESKTOP_SYNC_SETTINGS } from './settings.ts';
import { relayLocalStoreWrites } from './store-changes.ts';

export const sync = (services: SyncServices): Room => ({
  name: 'sync',
  settings: [DESKTOP_SYNC_SETTINGS],
  open({ accounts, program, mainWindow }) {
    services.events.on('unsentKept', async () => {
      // Text and language are looked up when the event comes, so the notice follows the setting of
      // that moment.
      const { troubleTexts } = await import('#resources/texts/trouble.ts');
      mainWindow.tell('app:notice', troubleTexts[getSupportedUserLanguage(program)].unsentKept);
    });
    relayLocalStoreWrites((accountId) => {
      // Runs inside `accounts.run`, for the account whose store was written. Notes with an open
      // session are skipped by the normalization.
      const followChange = () => {
        scheduleNoteMemoNormalization({ shouldSkipNote: openDocuments.hasSession });
        getMeetingNotesService().onStoredNoteComponentsChanged();
      };
      // A store that is closing is looked after when it opens again.
      accounts.run(accountId, followChange).catch(() => {});
    });
  },
  operations: () => setupDesktopSyncHandlers(services),
  endLongWork: (accountId) => services.endLongWork(accountId),
  // Beside the closing of the notes, which waits for what still runs.
  cleanUps: { sync: () => services.endLongWork() },
  services: [
    {
      name: 'sync',
      moment: 'withWindow',
      start({ desktop, shutdown }) {
        const renew = () => void services.renewConnections();
        shutdown.add(
          'sync',
          desktop.system.onOnlineChanged((isOnline) => isOnline && renew()),
        );
        shutdown.add('sync', desktop.system.onResume(renew));
        return services.reconnect();
      },
    },
  ],
});
