import type { FileHandle } from 'node:fs/promises';
import { SYNC_EACH_MS } from './constants.ts';

/** Keeps a power cut from taking more than the last seconds of what is being written, whoever writes it. */
export function syncWhileOpen(file: FileHandle): void {
  let isSyncing = false;
  const timer = setInterval(async () => {
    if (file.fd < 0) return clearInterval(timer);
    // A slow disk isn't asked again before it has answered.
    if (isSyncing) return;
    isSyncing = true;
    await file.datasync().catch((error) => console.warn('[Recording] The disk takes nothing:', error));
    isSyncing = false;
  }, SYNC_EACH_MS);
  timer.unref();
}
