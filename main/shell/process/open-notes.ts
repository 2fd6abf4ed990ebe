/*
 * Starts the database and hands its closing over to the shutdown, so that quitting ends it with
 * the other services. If the start fails, the error chooses the exit: a refusal asks for code 0 at
 * once, anything else is recorded, explained in a dialog and ends with code 1.
 */
import { StartRefusedError } from '#main/database/copies/damage.ts';
import { startDatabase } from '#main/database/database.ts';
import { getStartupFailureDialogCopy } from '#main/database/start/start-dialog.ts';
import type { Core } from '#main/foundation/room.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { captureError, recordStartupIncident } from '#main/telemetry/error-reports.ts';
import { reportSupportStartupFailure } from './startup-failure.ts';

/** Opens the notes of this device; without them the program ends, and the user hears why. */
export async function openNotes({
  program,
  desktop,
  shutdown,
}: Pick<Core, 'program' | 'desktop' | 'shutdown'>): Promise<void> {
  const language = () => getSupportedUserLanguage(program);
  try {
    const closeDatabase = await startDatabase({
      process: program,
      desktop,
      language,
      reportFatal: captureError,
    });
    // Added once the start has succeeded: after a failed one there is nothing to close.
    shutdown.add('database', async () => {
      await closeDatabase();
      console.log('Database closed successfully');
    });
  } catch (error) {
    if (error instanceof StartRefusedError) program.exit(0);
    recordStartupIncident('[Startup] The notes could not be opened:', error);
    const copy = getStartupFailureDialogCopy(error, 'generic', language());
    // Awaited, because an exit now would take the dialog from the screen.
    await reportSupportStartupFailure({ program, desktop }, copy);
    program.exit(1);
  }
}
