import type { FileSyncProgress } from '#bridge/contract/desktop-sync.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/store/sql.ts';
import { FILE_RETRY_MS } from '../constants.ts';
import type { DesktopSyncBlobClient } from './blob-client.ts';
import { holdBack, isGeneralFailure, reportFailure, reportSweepFailure } from './failures.ts';
import { type FileReference, readReferences } from './references.ts';

/** `later`: something has to happen first, of which the lane will hear. `over`: there is nothing to move any more. */
export type TransferOutcome = 'done' | 'over' | 'later';

export interface TransferNeeds {
  readonly store: DataStore;
  readonly client: DesktopSyncBlobClient;
  readonly userId: string;
}

interface LaneOptions {
  readonly direction: 'upload' | 'download';
  /** Files that are moved at once. */
  readonly width: number;
  readonly store: DataStore;
  readonly client: DesktopSyncBlobClient;
  /** Ends everything. */
  readonly signal: AbortSignal;
  /** Nobody while files mustn't be moved; asked before each. */
  user(): string | null;
  move(reference: FileReference, needs: TransferNeeds, signal: AbortSignal): Promise<TransferOutcome>;
  /** Something waits for no other reason than its last failure. */
  onRetry(timeMs: number): void;
}

/** Moves the files that wait for it one way, oldest first, and those that have failed before after all others. */
export class TransferLane {
  readonly #options: LaneOptions;
  readonly #waiting = new Set<string>();
  #running: Promise<void> | null = null;
  #isAskedAgain = false;
  /** Of the last files that were moved; absent before the first. */
  #round: FileSyncProgress | undefined;

  constructor(options: LaneOptions) {
    this.#options = options;
  }

  get isIdle(): boolean {
    return this.#waiting.size === 0 && !this.#running;
  }

  /** Absent before there was anything to move. What waits for another try is still to do, also after a restart. */
  get progress(): FileSyncProgress | undefined {
    const left = this.#waiting.size;
    if (this.#running || (!this.#round && left === 0)) return this.#round;
    const total = Math.max(this.#round?.total ?? 0, left);
    return { total, done: total - left, failed: Math.min(this.#round?.failed ?? 0, left) };
  }

  put(id: string, isWaiting: boolean): void {
    if (isWaiting) this.#waiting.add(id);
    else this.#waiting.delete(id);
  }

  /** Never fails. Whoever asks while it runs gets one more round, however many ask. */
  async run(): Promise<FileSyncProgress> {
    if (this.#running) this.#isAskedAgain = true;
    this.#running ??= this.#runRounds().finally(() => {
      this.#running = null;
    });
    await this.#running;
    return this.progress ?? { total: 0, done: 0, failed: 0 };
  }

  async #runRounds(): Promise<void> {
    const { direction, signal, onRetry } = this.#options;
    try {
      do {
        this.#isAskedAgain = false;
        await this.#runRound();
      } while (this.#isAskedAgain && !signal.aborted);
    } catch (error) {
      if (signal.aborted) return;
      reportSweepFailure(direction, error);
      onRetry(Date.now() + FILE_RETRY_MS);
    }
  }

  async #runRound(): Promise<void> {
    const { width, signal, user, onRetry } = this.#options;
    if (this.#waiting.size === 0 || user() === null) return;
    const { due } = await this.#sort();
    if (due.length > 0) {
      this.#round = { total: due.length, done: 0, failed: 0 };
      const queue = due.values();
      let isCloudGone = false;
      const work = async () => {
        for (const id of queue) {
          const userId = user();
          if (signal.aborted || isCloudGone || userId === null) return;
          if ((await this.#moveOne(id, userId)) === 'cloud gone') isCloudGone = true;
        }
      };
      await Promise.all(Array.from({ length: width }, work));
      if (isCloudGone) onRetry(Date.now() + FILE_RETRY_MS);
    }
    if (signal.aborted || this.#waiting.size === 0) return;
    const { nextAt } = await this.#sort();
    if (nextAt !== null) onRetry(nextAt);
  }

  async #moveOne(id: string, userId: string): Promise<'cloud gone' | undefined> {
    const { direction, store, client, signal, move } = this.#options;
    const progress = this.#round as FileSyncProgress;
    // It may have changed since the round began.
    const [reference] = await readReferences(store, [id]);
    // Whoever puts it back meanwhile has seen another change.
    this.#waiting.delete(id);
    try {
      const outcome = reference ? await move(reference, { store, client, userId }, signal) : 'over';
      if (outcome === 'later') this.#waiting.add(id);
      progress.done += 1;
    } catch (error) {
      if (signal.aborted || !reference) return undefined;
      this.#waiting.add(id);
      progress.failed += 1;
      reportFailure(direction, reference, error);
      await holdBack(store, userId, reference, error);
      return isGeneralFailure(error) ? 'cloud gone' : undefined;
    }
    return undefined;
  }

  /** Which may be tried now, and when the next of the others may. */
  async #sort(): Promise<{ due: string[]; nextAt: number | null }> {
    const rows = await readAll<{ id: string; next_probe_at_ms: number | null }>(
      this.#options.store,
      sql`SELECT ref.id, wait.next_probe_at_ms
        FROM ${valuesSql(this.#waiting)} AS asked CROSS JOIN file_refs AS ref ON ref.id = asked.value
          LEFT JOIN file_ref_upload_quarantine AS wait
            ON wait.file_ref_id = ref.id AND wait.observed_updated_hlc = ref.updated_hlc
        ORDER BY wait.retry_count IS NOT NULL, ref.created_at, ref.id`,
    );
    const now = Date.now();
    const later = rows.flatMap(({ next_probe_at_ms: at }) => (at !== null && at > now ? at : []));
    return {
      due: rows.filter(({ next_probe_at_ms: at }) => at === null || at <= now).map(({ id }) => id),
      nextAt: later.length > 0 ? Math.min(...later) : null,
    };
  }
}
