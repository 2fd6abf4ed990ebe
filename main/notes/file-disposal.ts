/** What becomes of a stored file that nothing uses any more: the system's trash, or gone for good. */
export type FileDisposition = 'trash' | 'delete';

export interface FileDisposalOptions {
  readonly fileDisposition?: FileDisposition;
}

/** Fails when the file is still in its place afterwards. */
export async function disposeFile(_path: string, _disposition: FileDisposition): Promise<void> {
  throw new Error('not written yet');
}

export async function disposeFiles(_paths: readonly string[], _disposition: FileDisposition): Promise<void> {
  throw new Error('not written yet');
}
