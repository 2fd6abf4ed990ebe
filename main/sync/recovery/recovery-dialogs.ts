/*
 * Puts the recovery texts together in the startup language and leads the user through them.
 * `recoverWithUser` asks until there is an answer, runs the `recover` that it was given, and tells
 * how it ended. True comes back only after a recovery that succeeded; choosing to quit, or a
 * failed recovery, also ends the program.
 */
import { getSupportedStartupLanguage } from '#main/foundation/settings/language.ts';
import type { DesktopProcess, Dialogs } from '#platform/desktop/desktop.ts';
import {
  type RecoveryDialogTexts,
  type RecoveryOutcomeTexts,
  syncRecoveryTexts,
} from '#resources/texts/sync-recovery.ts';
import type { DesktopSyncRecoveryBundle } from './bundle-record.ts';
import type { DesktopSyncRecoveryRequiredError } from './recovery-bundle.ts';

/** What the user is asked when an account's notes belong to another cloud. In the language of the system. */

export interface RecoveryShell {
  readonly program: Pick<DesktopProcess, 'locale' | 'preferredLanguages' | 'quit'>;
  readonly dialogs: Pick<Dialogs, 'messageBox'>;
  openPath(path: string): Promise<unknown>;
}

type Program = RecoveryShell['program'];

/**
 * The replacement is a function because `$` has a meaning in a replacement string: a folder named
 * `a$&b` would come out as `a{{folder}}b`.
 */
const withFolder = <Texts extends { detail: string }>(texts: Texts, folder: string): Texts => ({
  ...texts,
  detail: texts.detail.replace('{{folder}}', () => folder),
});

export function getDesktopSyncRecoveryDialogCopy(
  program: Program,
  { bundle }: DesktopSyncRecoveryRequiredError,
): RecoveryDialogTexts {
  const { offer, backupFailed } = syncRecoveryTexts[getSupportedStartupLanguage(program)];
  return bundle ? withFolder(offer, bundle.directory) : backupFailed;
}

export const getDesktopSyncRecoverySuccessDialogCopy = (
  program: Program,
  folder: string,
): RecoveryOutcomeTexts =>
  withFolder(syncRecoveryTexts[getSupportedStartupLanguage(program)].recovered, folder);

export const getDesktopSyncRecoveryFailureDialogCopy = (
  program: Program,
  folder: string,
): RecoveryOutcomeTexts =>
  withFolder(syncRecoveryTexts[getSupportedStartupLanguage(program)].notRecovered, folder);

/**
 * Asks, and recovers when the user wants it. False leaves the account closed; without copies there is nothing to choose.
 */
export async function recoverWithUser(
  shell: RecoveryShell,
  error: DesktopSyncRecoveryRequiredError,
  recover: () => Promise<DesktopSyncRecoveryBundle>,
): Promise<boolean> {
  if (!(await askForRecovery(shell, error))) return false;
  try {
    const { directory } = await recover();
    await tell(shell, getDesktopSyncRecoverySuccessDialogCopy(shell.program, directory));
    return true;
  } catch (failure) {
    console.error('[DesktopSync] The notes of another cloud could not be put aside:', failure);
    // A failed `recover` returns no folder, so the one of the error's bundle is shown. Awaited, so
    // that the program quits only after the message is closed.
    await tell(
      shell,
      getDesktopSyncRecoveryFailureDialogCopy(shell.program, error.bundle?.directory ?? ''),
      'error',
    );
    shell.program.quit();
    return false;
  }
}

async function askForRecovery(
  shell: RecoveryShell,
  error: DesktopSyncRecoveryRequiredError,
): Promise<boolean> {
  const { recoverButton, openBackupButton, quitButton, ...texts } = getDesktopSyncRecoveryDialogCopy(
    shell.program,
    error,
  );
  const { bundle } = error;
  // Without copies the middle one reads "OK".
  const buttons = bundle ? [recoverButton, openBackupButton, quitButton] : [openBackupButton, quitButton];
  for (;;) {
    // The last button is the one for quitting in both sets, so cancelling means to quit: index 2
    // of three with copies, index 1 of two without.
    const pressed = await shell.dialogs.messageBox({
      kind: 'warning',
      ...texts,
      buttons,
      defaultButton: 0,
      cancelButton: buttons.length - 1,
    });
    // Buttons are told apart by their labels, which therefore have to differ within a language. An
    // index outside the list counts as quitting.
    const choice = buttons[pressed] ?? quitButton;
    if (choice === quitButton) shell.program.quit();
    // Without copies no button leads on: the first returns false and leaves the program running,
    // the other quits as well.
    if (!bundle || choice === quitButton) return false;
    if (choice === recoverButton) return true;
    // Looking at the copies is no answer yet, so the loop asks again afterwards.
    await shell.openPath(bundle.directory);
  }
}

async function tell(
  shell: RecoveryShell,
  { buttonLabel, ...texts }: RecoveryOutcomeTexts,
  kind: 'info' | 'error' = 'info',
): Promise<void> {
  const buttons = [buttonLabel];
  await shell.dialogs.messageBox({ kind, ...texts, buttons, defaultButton: 0, cancelButton: 0 });
}
