import { askThread } from '#main/foundation/process/ask-thread.ts';

export interface DrawnOnBoth {
  readonly ours: string;
  readonly theirs: string;
  /** The SHA-256 of what the two were before, where it is known. */
  readonly before: string | null;
}

const joining = new URL('../../../workers/joined-pdfs.ts', import.meta.url);

/**
 * The PDF at `theirs` with what was drawn and erased at `ours` since the two were the same; null when it has all of that.
 * Fails for a PDF that can't be taken apart, such as an encrypted one.
 */
export function joinPdfs(files: DrawnOnBoth): Promise<Uint8Array | null> {
  return askThread(joining, files);
}
