import type { DataStore } from '#main/database/store/data-store.ts';
import { CHECKPOINT_PATIENCE_MAX_MS, CHECKPOINT_PATIENCE_MS } from '../constants.ts';

/** For the engine: ask the service for a new one. */
const UNKNOWN_CHECKPOINT = '9223372036854775807';

const READ_AWAITED = `SELECT CAST(value AS TEXT) AS checkpoint FROM ps_kv
  WHERE key = 'target_checkpoint_request_id' AND CAST(value AS INTEGER) <> ${UNKNOWN_CHECKPOINT}
    AND CAST(value AS INTEGER) > coalesce(
      (SELECT CAST(value AS INTEGER) FROM ps_kv WHERE key = 'last_seen_checkpoint_request_id'), 0)
    AND NOT EXISTS (SELECT 1 FROM ps_crud)`;

/**
 * After an upload the engine takes nothing in until the service has got as far as that: it waits for a number. A service whose
 * own data was rebuilt counts from 1 again, and the device would wait for ever while it says that all is synced.
 */
export class CheckpointWatch {
  readonly #renew: () => Promise<void>;
  #timer: NodeJS.Timeout | undefined;
  #isLooking = false;
  #patienceMs = CHECKPOINT_PATIENCE_MS;

  constructor(renew: () => Promise<void>) {
    this.#renew = renew;
  }

  /** Call while there is a connection, whenever anything happens on it. */
  async look(store: DataStore): Promise<void> {
    if (this.#timer || this.#isLooking) return;
    this.#isLooking = true;
    try {
      const awaited = await readAwaited(store);
      if (!awaited) return;
      this.#timer = setTimeout(() => {
        this.#timer = undefined;
        this.#askAnew(store, awaited).catch((error) =>
          console.error('[DesktopSync] no new checkpoint could be asked for:', error),
        );
      }, this.#patienceMs).unref();
    } catch (error) {
      console.error('[DesktopSync] what the engine waits for could not be read:', error);
    } finally {
      this.#isLooking = false;
    }
  }

  /** Without a connection, and when the store closes. */
  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  async #askAnew(store: DataStore, awaited: string): Promise<void> {
    const isStuck = await store.writeTransaction(async (transaction) => {
      if ((await readAwaited(transaction)) !== awaited) return false;
      await transaction.getAll("SELECT powersync_control('target_checkpoint_request_id', ?) IS NULL", [
        UNKNOWN_CHECKPOINT,
      ]);
      return true;
    });
    if (!isStuck) {
      this.#patienceMs = CHECKPOINT_PATIENCE_MS;
      // Another one may be awaited by now.
      return this.look(store);
    }
    console.warn(`[DesktopSync] the service never got to checkpoint ${awaited}; asking for a new one`);
    this.#patienceMs = Math.min(2 * this.#patienceMs, CHECKPOINT_PATIENCE_MAX_MS);
    await this.#renew();
  }
}

async function readAwaited(store: DataStore): Promise<string | undefined> {
  return (await store.getOptional<{ checkpoint: string }>(READ_AWAITED))?.checkpoint;
}
