import { copyFile, writeFile } from 'node:fs/promises';
import { askThread } from '#main/foundation/process/ask-thread.ts';

const drawing = new URL('../../../workers/drawn-pdf-texts.ts', import.meta.url);

/** A copy in which other programs show every text box, too, and nobody finds what was deleted. */
export async function copyPdfForOthers(from: string, to: string): Promise<void> {
  const drawn = await askThread<Uint8Array | null>(drawing, from).catch((error) => {
    // An encrypted PDF, for example.
    console.error('[Slides] A PDF goes to others as it is:', error);
    return null;
  });
  await (drawn ? writeFile(to, drawn) : copyFile(from, to));
}
