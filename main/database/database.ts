/*
 * Opens the device's database and hands back the function that closes it. A restore that waits is
 * finished first, then missing notes lead to a question, and only then is the database opened,
 * with a loop for a full disk and one more try after damage. The dialogs about copies and room are
 * imported on demand, as an ordinary start needs none of them. Refusals and errors that can't be
 * helped reach the caller.
 */
import { isDiskFull } from '#main/foundation/files/disk-full.ts';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { Desktop, DesktopProcess } from '#platform/desktop/desktop.ts';
import { databaseStartTexts } from '#resources/texts/database-start.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { areNotesMissing, isDamage } from './copies/damage.ts';
import { getDatabasePaths } from './paths.ts';
import { finishRestore } from './start/backups.ts';
import { DatabaseMigrationWindowService } from './start/migration-window.ts';
import { type DatabaseStartOptions, initializeDatabase, type MigrationStateChange } from './start/start.ts';
import { closeDatabase, getDatabase, replaceDatabase } from './store/connection.ts';
import { keepNotesFile } from './store/lost-file.ts';
import { deviceDataStore } from './store/sqlite-data-store.ts';

/** A desktop that doesn't answer must not keep the notes closed. */
const WINDOW_TIMEOUT_MS = 10_000;

export interface DatabaseShell {
  readonly process: Pick<DesktopProcess, 'version'>;
  readonly desktop: Desktop;
  readonly language: () => SupportedUiLanguage;
  readonly reportFatal?: DatabaseStartOptions['reportFatal'];
}

/**
 * Opens the notes of this device. Fails with an error that `getStartupFailureDialogCopy` puts into words. The result
 * closes the database, after the writes asked for until then; nothing may use it afterwards.
 */
export async function startDatabase(shell: DatabaseShell): Promise<() => Promise<void>> {
  const migrationWindow = new DatabaseMigrationWindowService(shell.desktop);

  async function onMigrationStateChange({ phase }: MigrationStateChange): Promise<void> {
    try {
      const change =
        phase === 'starting'
          ? migrationWindow.show(databaseStartTexts[shell.language()].migration)
          : migrationWindow.hide();
      await withTimeLimit(change, WINDOW_TIMEOUT_MS);
    } catch (error) {
      // Notes are brought up to date whether or not a window can say so.
      console.warn('[Database] The migration window failed:', error);
    }
  }

  const paths = getDatabasePaths();
  const rescueShell = { dialogs: shell.desktop.dialogs, language: shell.language };
  async function open(): Promise<void> {
    // Ends in one of three ways: the database is open, an error other than a full disk is passed
    // on, or askForRoom throws StartRefusedError because the user didn't choose to try again.
    for (;;) {
      try {
        await initializeDatabase({
          appVersion: shell.process.version,
          onMigrationStateChange,
          ...(shell.reportFatal && { reportFatal: shell.reportFatal }),
        });
        return;
      } catch (error) {
        if (!isDiskFull(error)) throw error;
        console.error('[Database] The notes need more room to open:', error);
        const { askForRoom } = await import('./copies/rescue.ts');
        await askForRoom(paths, rescueShell);
      }
    }
  }
  // Has to come before areNotesMissing, which goes by the size of the file: the user could
  // otherwise be asked about notes that a waiting restore is about to bring back.
  finishRestore(paths.dbPath);
  if (areNotesMissing(paths)) {
    const { helpWithMissingNotes } = await import('./copies/rescue.ts');
    await helpWithMissingNotes(paths, rescueShell);
  }
  try {
    await open();
  } catch (error) {
    if (!isDamage(error)) throw error;
    console.error('[Database] The notes are damaged:', error);
    const { helpWithDamagedNotes } = await import('./copies/rescue.ts');
    // With `areOpen` false a refusal throws by itself. False comes back only when there is no copy
    // to offer, and then the first error tells the caller more.
    if (!(await helpWithDamagedNotes(paths, rescueShell, { areOpen: false }))) throw error;
    // Outside the try, so damage in the restored notes goes to the caller instead of a second
    // question.
    await open();
  }

  const endKeeping = keepNotesFile(paths, deviceDataStore, { get: getDatabase, set: replaceDatabase });
  return async () => {
    // Keeping works on the connection through `get` and `set`, so it has to end before the
    // connection is closed.
    await endKeeping();
    closeDatabase();
  };
}
