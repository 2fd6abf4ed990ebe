/*
 * Opens the sign-ins and everybody's notes at startup, then connects the account and sign-in
 * operations to them. `openNotes` has to finish before `operations` is called, because it fills
 * the `opened` variable that `operations` reads. Failed sign-ins hold up the start with a dialog
 * until they open or the user gives up.
 */
import type { App } from '#main/foundation/app.ts';
import type { Core, Room } from '#main/foundation/room.ts';
import { getAuthStartupDialogCopy } from '#main/foundation/settings/dialog-copies.ts';
import { recordStartupIncident } from '#main/telemetry/error-reports.ts';
import { type AccountNeeds, setupAccountHandlers } from './account-operations.ts';
import { AUTH_SETTINGS } from './settings.ts';
import { type AuthNeeds, setupAuthHandlers } from './sign-in/auth-operations.ts';
import { type AccountAuthServices, AuthService } from './sign-in/auth-service.ts';
import { initializeAccountAuth, startAccounts } from './start-accounts.ts';
import type { AccountSyncOptions, AccountSyncService } from './stores/account-sync-service.ts';

type Shell = Pick<Core, 'program' | 'desktop' | 'secrets' | 'shutdown' | 'flushPendingSaves'>;

/**
 * What is left out here is filled in below from the shell or the core, so the caller doesn't pass
 * it.
 */
interface Needs
  extends Omit<AccountNeeds, 'shell'>,
    Omit<AuthNeeds, 'flushWindows' | 'openExternal'>,
    Pick<
      AccountSyncOptions,
      'endLongWork' | 'finishWriting' | 'openNotes' | 'prepareNotes' | 'removal' | 'care'
    > {}

interface AccountsRoom extends Room {
  /** Everybody's notes; comes before all rooms are opened, which find them there. */
  openNotes(shell: Shell): Promise<AccountSyncService>;
}

export function accounts(needs: Needs): AccountsRoom {
  // Unset until `openNotes` is through; reading it earlier would throw.
  let opened: { signIns: AccountAuthServices; notes: AccountSyncService };
  return {
    name: 'accounts',
    settings: [AUTH_SETTINGS],
    async openNotes(shell) {
      const signIns = await openSignIns(shell);
      const notes = await startAccounts(signIns, { ...needs, flushWindows: shell.flushPendingSaves });
      // Registered as soon as the notes are open, so that a shutdown closes them even if a later
      // step of the start fails.
      shell.shutdown.add('sync', () => notes.close());
      opened = { signIns, notes };
      return notes;
    },
    operations(core) {
      const { mainWindow, flushPendingSaves, openExternal } = core;
      const auth = new AuthService();
      refreshProfileWithWindow(auth, mainWindow);
      setupAccountHandlers(opened.signIns, opened.notes, { ...needs, shell: core });
      setupAuthHandlers(auth, opened.notes, { ...needs, flushWindows: flushPendingSaves, openExternal });
    },
  };
}

/** Asks again for as long as the user wants: sessions that can't be unsealed now must not be lost. */
async function openSignIns({ program, desktop, secrets }: Shell): Promise<AccountAuthServices> {
  // Leaves only by returning the services or by the exit below; each failure is recorded before
  // the user is asked.
  for (;;) {
    try {
      return initializeAccountAuth({ folder: program.userData(), secrets });
    } catch (error) {
      recordStartupIncident('[Startup] The sign-ins could not be opened:', error);
      const { title, message, detail, retry, close } = getAuthStartupDialogCopy(program);
      const choice = await desktop.dialogs.messageBox({
        kind: 'error',
        title,
        message,
        detail,
        buttons: [retry, close],
        defaultButton: 0,
        cancelButton: 1,
      });
      // Button 0 goes round the loop again; whatever else the dialog returns ends the program with
      // code 1.
      if (choice !== 0) program.exit(1);
    }
  }
}

function refreshProfileWithWindow(auth: AuthService, mainWindow: App['mainWindow']): void {
  // The result is thrown away by the caller, so a failure has to be caught here or it would be an
  // unhandled rejection.
  const refresh = () =>
    auth
      .refreshUserIfStale()
      .catch((error) => console.error('[Accounts] The profile stays as it was:', error));
  // The listener is attached once a window has been created, as `get` may return none before that.
  mainWindow.onCreated(() => void mainWindow.get()?.on('focused', () => void refresh()));
}
