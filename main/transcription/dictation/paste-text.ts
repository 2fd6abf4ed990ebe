import { setTimeout as sleep } from 'node:timers/promises';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { BEFORE_PASTE_MS, CLIPBOARD_RESTORE_DELAY_MS } from './constants.ts';

/** Types a text into the program that has the keyboard, by way of the clipboard, which is then as it was. */
export async function pasteText(
  { clipboard, input }: Pick<Desktop, 'clipboard' | 'input'>,
  text: string,
): Promise<void> {
  const before = await clipboard.snapshot();
  await clipboard.writeText(text);
  await sleep(BEFORE_PASTE_MS);
  if (!(await input.paste())) {
    console.error('[QuickTranscribe] Paste shortcut failed; text left on clipboard.');
    throw new Error('The paste keys could not be pressed');
  }
  await sleep(CLIPBOARD_RESTORE_DELAY_MS);
  // What the user has copied meanwhile stays.
  if ((await clipboard.readText()) === text) await clipboard.restore(before);
}
