import { askThread } from '#main/foundation/process/ask-thread.ts';

/** The text of each page. Fails for a file that is no PDF, is damaged or asks for a password. */
export function readPdfPages(filePath: string): Promise<string[]> {
  return askThread(new URL('../../../workers/pdf-text.ts', import.meta.url), filePath);
}
