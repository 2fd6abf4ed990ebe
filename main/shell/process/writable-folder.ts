import { rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { configureUserDataPath } from '#main/foundation/process/user-data.ts';
import { getSupportedStartupLanguage } from '#main/foundation/settings/language.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';

const WRITE_FAILURES = ['EACCES', 'EPERM', 'EROFS', 'ENOSPC', 'EDQUOT', 'ENOTDIR', 'EEXIST', 'EIO'];

/** What a start writes at least: on a disk with less room the notes don't open, and nothing tells why. */
const NEEDED_BYTES = 1024 * 1024;

/**
 * Finds the folder of the user's data. Everything that starts after this writes there; where that fails the user is told
 * which folder it is, and may try again.
 */
export async function openUserData(program: DesktopProcess): Promise<void> {
  for (;;) {
    try {
      configureUserDataPath(program);
      const probe = path.join(program.userData(), '.writable');
      try {
        writeFileSync(probe, Buffer.alloc(NEEDED_BYTES));
      } finally {
        rmSync(probe, { force: true });
      }
      return;
    } catch (error) {
      const { code, path: place } = error as NodeJS.ErrnoException;
      if (!WRITE_FAILURES.includes(code ?? '')) throw error;
      console.error('[Startup] The folder of the notes can’t be written to:', error);
      // A disk that fills up in the middle of a file doesn't tell which one.
      const folder = place && path.basename(place) !== '.writable' ? place : program.userData();
      if (!(await askToTryAgain(program, folder))) program.exit(1);
    }
  }
}

async function askToTryAgain(program: DesktopProcess, folder: string): Promise<boolean> {
  const { createDialogs } = await import('#platform/desktop/linux/dialogs.ts');
  const { troubleTexts } = await import('#resources/texts/trouble.ts');
  const { unwritableFolder: texts, quit } = troubleTexts[getSupportedStartupLanguage(program)];
  const pressed = await createDialogs().messageBox({
    kind: 'error',
    title: texts.title,
    message: `${texts.message}\n${folder}`,
    detail: texts.detail,
    buttons: [texts.retry, quit],
    defaultButton: 0,
    cancelButton: 1,
  });
  return pressed === 0;
}
