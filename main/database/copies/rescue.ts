import type { Dialogs } from '#platform/desktop/desktop.ts';
import { troubleTexts } from '#resources/texts/trouble.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import type { DatabasePaths, NotesPlace } from '../paths.ts';
import { prepareRescue } from '../start/backups.ts';
import { listNotesCopies } from './copies.ts';
import { StartRefusedError } from './damage.ts';

/** What the user is told, and offered, when the notes are damaged or gone. */

export interface RescueShell {
  readonly dialogs: Pick<Dialogs, 'messageBox'>;
  readonly language: () => SupportedUiLanguage;
}

/** Done when the start may go on: with the copy in place, or without any notes. */
export async function helpWithMissingNotes(paths: NotesPlace, shell: RescueShell): Promise<void> {
  const { notesMissing, copy, quit } = troubleTexts[shell.language()];
  const newest = listNotesCopies(paths.backupDir)[0];
  const choice = await ask(shell, {
    ...notesMissing,
    detail: newest ? withTime(copy.availableForMissing, newest.madeAt, shell) : copy.none,
    buttons: [...(newest ? [copy.restore] : []), quit, copy.startAnew],
    cancel: quit,
  });
  if (choice === quit) throw new StartRefusedError(notesMissing.message);
  if (choice === copy.restore) restoreNewest(paths);
}

/** Done when the user has made some. */
export async function askForRoom({ dbDir }: Pick<DatabasePaths, 'dbDir'>, shell: RescueShell): Promise<void> {
  const { fullDisk, unwritableFolder, quit } = troubleTexts[shell.language()];
  const choice = await ask(shell, {
    ...fullDisk,
    detail: `${fullDisk.detail}\n${dbDir}`,
    buttons: [unwritableFolder.retry, quit],
    cancel: quit,
  });
  if (choice !== unwritableFolder.retry) throw new StartRefusedError(fullDisk.message);
}

/** Whether a copy takes the place of the damaged notes, at their next opening. */
export async function helpWithDamagedNotes(
  paths: NotesPlace,
  shell: RescueShell,
  { areOpen }: { areOpen: boolean },
): Promise<boolean> {
  const { notesDamaged, copy, quit } = troubleTexts[shell.language()];
  const newest = listNotesCopies(paths.backupDir)[0];
  // A start that can't go on has a dialog of its own.
  if (!newest && !areOpen) return false;
  const refusal = areOpen ? copy.later : quit;
  const choice = await ask(shell, {
    ...notesDamaged,
    detail: newest ? `${withTime(copy.available, newest.madeAt, shell)} ${copy.keepsDamaged}` : copy.none,
    buttons: [...(newest ? [copy.restore] : []), refusal],
    cancel: refusal,
  });
  if (choice === copy.restore) {
    restoreNewest(paths);
    return true;
  }
  if (!areOpen) throw new StartRefusedError(notesDamaged.message);
  return false;
}

/** A copy that is damaged itself is passed over. */
function restoreNewest({ dbPath, backupDir }: NotesPlace): void {
  const failures: unknown[] = [];
  for (const { path } of listNotesCopies(backupDir)) {
    try {
      prepareRescue(dbPath, path);
      console.log(`[Database] ${path} takes the place of the notes`);
      return;
    } catch (error) {
      console.error(`[Database] ${path} can't be put back:`, error);
      failures.push(error);
    }
  }
  throw new AggregateError(failures, 'No copy of the notes can be put back');
}

async function ask(
  shell: RescueShell,
  box: { title: string; message: string; detail: string; buttons: string[]; cancel: string },
): Promise<string | undefined> {
  const { cancel, ...options } = box;
  const cancelButton = box.buttons.indexOf(cancel);
  const pressed = await shell.dialogs.messageBox({
    kind: 'warning',
    ...options,
    defaultButton: 0,
    cancelButton,
  });
  return box.buttons[pressed];
}

function withTime(text: string, time: Date, { language }: RescueShell): string {
  const format = new Intl.DateTimeFormat(language(), { dateStyle: 'long', timeStyle: 'short' });
  return text.replace('{{time}}', format.format(time));
}
