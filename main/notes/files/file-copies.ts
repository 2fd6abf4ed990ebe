/*
 * Offers a file name made from a title, asks the user for a place and copies the file there.
 * Failures of the dialog or the copy reach the caller.
 */
import { copyFile } from 'node:fs/promises';
import type { DesktopWindow, Dialogs } from '#platform/desktop/desktop.ts';
import { fittingName } from './stored-files.ts';

/** `extension` comes with its dot. */
export interface CopyName {
  title: string;
  fallbackTitle: string;
  extension: string;
}

export function suggestedFileName({ title, fallbackTitle, extension }: CopyName): string {
  // "Week 3/4" becomes "Week 3 4"; a title of "???" is blank after trimming, so the fallback is
  // used.
  return fittingName(title.replace(/[\\/:*?"<>|]/g, ' ').trim() || fallbackTitle, extension);
}

/** Lets the user choose where a copy of the file goes, made by `copy`. */
export async function saveFileCopyAs(
  dialogs: Pick<Dialogs, 'saveFile'>,
  window: DesktopWindow | null,
  sourcePath: string,
  name: CopyName,
  copy: (from: string, to: string) => Promise<void> = copyFile,
): Promise<{ success: true; canceled?: true }> {
  // The dialog's filter takes the extension without its dot: ".pdf" gives "pdf".
  const extension = name.extension.slice(1);
  const target = await dialogs.saveFile({
    suggestedPath: suggestedFileName(name),
    filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
    ...(window && { parent: window }),
  });
  // Closing the dialog is no failure; `canceled` tells it from a finished copy.
  if (!target) return { success: true, canceled: true };
  await copy(sourcePath, target);
  return { success: true };
}
