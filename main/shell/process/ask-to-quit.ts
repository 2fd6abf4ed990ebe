import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { saveOpenDocuments } from '#main/documents/registry.ts';
import { setQuitting } from '#main/foundation/process/quitting.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { suggestedFileName } from '#main/notes/files/file-copies.ts';
import { isRecordingNow } from '#main/speech/recording/recording-orchestrator.ts';
import type { Desktop, DesktopProcess, DesktopWindow } from '#platform/desktop/desktop.ts';
import { coreDialogTexts } from '#resources/texts/core-dialogs.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';
import { flushRendererPendingSaves } from '../windows/pending-saves.ts';

let isAsking = false;

/**
 * Quits as the user asks for it: not before they know what would be lost with the windows. The questions stay in front of
 * `parent`, the window in which the user is.
 */
export async function askToQuit(
  program: DesktopProcess,
  desktop: Desktop,
  parent: DesktopWindow | null,
): Promise<void> {
  const isAgreed = mayEndRecording(program, desktop, parent).then(
    async (mayEnd) => mayEnd && (await settleTexts('quit', program, desktop, parent)) !== 'stay',
  );
  program.mayQuit(isAgreed);
  if (!(await isAgreed)) return;
  setQuitting();
  program.quit();
}

/** Nobody means to end a lecture's recording by closing the window in front of it. */
async function mayEndRecording(
  program: DesktopProcess,
  desktop: Desktop,
  parent: DesktopWindow | null,
): Promise<boolean> {
  if (!isRecordingNow()) return true;
  if (isAsking) return false;
  isAsking = true;
  try {
    const texts = coreDialogTexts('quitWhileRecording', getSupportedUserLanguage(program));
    const choice = await desktop.dialogs.messageBox({
      kind: 'question',
      message: texts.message,
      detail: texts.detail,
      buttons: [texts.goOn, texts.quit],
      defaultButton: 0,
      cancelButton: 0,
      ...(parent && { parent }),
    });
    return choice === 1;
  } catch (error) {
    // The recording is kept, and who can't be asked must still be able to quit.
    console.error('[Quit] Nobody could be asked about the running recording:', error);
    return true;
  } finally {
    isAsking = false;
  }
}

/** The button that goes on without what can't be saved. */
type Leaving = 'quit' | 'signOut';

/** Saves what is open, in one account or in all. What can't be saved the user gives up, or stays for. */
export async function settleTexts(
  leaving: Leaving,
  program: DesktopProcess,
  desktop: Desktop,
  parent: DesktopWindow | null,
  accountId?: string,
): Promise<'saved' | 'given-up' | 'stay'> {
  if (isAsking) return 'stay';
  isAsking = true;
  try {
    const unsaved = await flushRendererPendingSaves(desktop.windows.all());
    // What windows write into live documents, the core stores.
    unsaved.push(...(await saveOpenDocuments(accountId)));
    if (unsaved.length === 0) return 'saved';
    return (await mayLose(unsaved, leaving, program, desktop, parent)) ? 'given-up' : 'stay';
  } finally {
    isAsking = false;
  }
}

async function mayLose(
  unsaved: UnsavedText[],
  leaving: Leaving,
  program: DesktopProcess,
  desktop: Desktop,
  parent: DesktopWindow | null,
): Promise<boolean> {
  const texts = coreDialogTexts('unsavedText', getSupportedUserLanguage(program));
  const names = unsaved.map(({ title }) => title || texts.untitled);
  const choice = await desktop.dialogs.messageBox({
    kind: 'warning',
    message: texts.message,
    detail: `${names.join('\n')}\n\n${texts.detail}`,
    buttons: [texts.saveAsFile, texts[leaving], texts.goBack],
    defaultButton: 0,
    cancelButton: 2,
    ...(parent && { parent }),
  });
  if (choice !== 0) return choice === 1;
  for (const { title, markdown } of unsaved) {
    const name = suggestedFileName({ title, fallbackTitle: texts.untitled, extension: '.md' });
    const target = await desktop.dialogs.saveFile({
      suggestedPath: path.join(program.paths.documents, name),
      filters: [{ name: 'Markdown', extensions: ['md'] }],
      ...(parent && { parent }),
    });
    if (!target) return mayLose(unsaved, leaving, program, desktop, parent);
    try {
      await writeFile(target, markdown);
    } catch (error) {
      console.error('[Quit] The unsaved text could not be written to a file either:', error);
      return mayLose(unsaved, leaving, program, desktop, parent);
    }
  }
  return true;
}
