import { askThread } from '#main/foundation/process/ask-thread.ts';

const joining = new URL('../../../workers/joined-pdfs.ts', import.meta.url);

/**
 * The PDF at `theirs` with what was drawn and erased at `ours` since the two were the same; null when it has all of that.
 * Fails for a PDF that can't be taken apart, such as an encrypted one.
 */
export function joinPdfs(files: { ours: string; theirs: string }): Promise<Uint8Array | null> {
  return askThread(joining, files);
}
