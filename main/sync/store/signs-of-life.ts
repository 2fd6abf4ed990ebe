import type { PowerSyncDatabase } from '@powersync/node';
import { SIGN_OF_LIFE_TAKEN_MS } from '../constants.ts';

type Line = string | Uint8Array | null;

/** What of the engine takes the lines that come from the cloud. */
interface LineTaker {
  control(command: string, line: Line): Promise<string>;
}

/** The engine renews a sign-in that ends within half a minute. */
const ENDS_SOON_SECONDS = 60;
/** A list of what the engine wants to have done. */
const NOTHING_TO_DO = '[]';

/**
 * Every 20 seconds the cloud shows that it is still there by telling how long the sign-in counts. Each time the engine
 * would write to the disk, in every account, only to prolong subscriptions that last for weeks.
 */
export function passOverSignsOfLife(database: PowerSyncDatabase): void {
  const { bucketStorageAdapter: taker } = database as unknown as { bucketStorageAdapter: LineTaker };
  const take = taker.control.bind(taker);
  let takenAt = Number.NEGATIVE_INFINITY;
  taker.control = async (command, line) => {
    if (secondsOfSignIn(line) > ENDS_SOON_SECONDS) {
      if (performance.now() - takenAt < SIGN_OF_LIFE_TAKEN_MS) return NOTHING_TO_DO;
      takenAt = performance.now();
    }
    return take(command, line);
  };
}

const NAME = 'token_expires_in';
const TEXT = new RegExp(`^\\{"${NAME}":\\s*(\\d+)\\}$`);
/** The same in BSON: its length, the type (a whole number) and the name; then come the number and the end. */
const BINARY_START = Buffer.from(`\x1b\0\0\0\x10${NAME}\0`, 'latin1');

/** Not a number when the line says anything else. */
function secondsOfSignIn(line: Line): number {
  if (typeof line === 'string') return Number(TEXT.exec(line)?.[1]);
  if (!line || BINARY_START.compare(line, 0, BINARY_START.length) !== 0) return Number.NaN;
  return new DataView(line.buffer, line.byteOffset).getInt32(BINARY_START.length, true);
}
