import { createConsoleLogger, LogLevels } from '@powersync/node';

/** Set it to see each statement that goes to a synced store, and how long it took. */
const isTracing = process.env.ORVO_DESKTOP_SYNC_TRACE === '1';
const LONGEST_LABEL = 90;

let count = 0;

/** What the engine itself has to say. */
export const engineLogger = createConsoleLogger({ minLevel: isTracing ? LogLevels.debug : LogLevels.warn });

export async function observe<T>(
  kind: 'read' | 'write' | 'exec' | 'txn',
  sql: string,
  run: () => Promise<T>,
): Promise<T> {
  if (!isTracing) return run();
  count += 1;
  const label = `${kind}#${count} ${sql.replace(/\s+/g, ' ').trim().slice(0, LONGEST_LABEL)}`;
  const started = performance.now();
  console.log(`[store→] ${label}`);
  try {
    const result = await run();
    console.log(`[store←] ${label} (${Math.round(performance.now() - started)}ms)`);
    return result;
  } catch (error) {
    console.log(`[store✗] ${label}: ${(error as Error).message}`);
    throw error;
  }
}
