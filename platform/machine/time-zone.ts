import { watch } from 'node:fs';
import type { Stop } from '#shared/emitter.ts';

/** Where the system says which zone it is in. */
const [FOLDER, FILE] = ['/etc', 'localtime'];

/**
 * A laptop travels while Orvo runs. Node.js looks only once where it is, unless `TZ` is written or deleted: the day of a new
 * recording, or "yesterday" in a chat, would be those of home until the next start.
 */
export function followSystemTimeZone(): Stop {
  // The user has chosen one for this program.
  if (process.env.TZ !== undefined || process.platform === 'win32') return () => {};
  const watcher = watch(FOLDER, { persistent: false }, (_event, name) => {
    if (name === FILE) delete process.env.TZ;
  });
  watcher.on('error', (error) => console.warn('[Machine] The time zone is no longer followed:', error));
  return () => watcher.close();
}
