import { sql, write } from '#main/database/store/sql.ts';
import { REMOVAL_RECHECK_MS, REMOVAL_SETTLE_MS } from '../constants.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';
import {
  deleteParkedRows,
  type ParkedRemoval,
  readParkedRemovals,
  warrantsSnapshot,
} from './parked-removals.ts';
import type { RemovalRef } from './removal-verification.ts';

/** Nothing is known yet, or the cloud still has the rows. */
export type HoldReason = 'unverified' | 'still_served';

export interface RemovalGuardOptions {
  /** Null while the store is closed. */
  getStore(): DesktopSyncStore | null;
  /** Whose personal rows stay whatever the cloud removes, since they don't sync; null when they do. */
  preservePersonalRowsFor(): string | null;
  /** Asks the cloud. */
  confirmRemoved(rows: readonly RemovalRef[]): Promise<readonly RemovalRef[]>;
  snapshotBeforeApply(store: DesktopSyncStore): Promise<void>;
  beforeApply(rows: readonly RemovalRef[]): Promise<void>;
  onHeld?(count: number, reason: HoldReason): void;
  onError?(error: unknown): void;
}

const keyOf = ({ table, id }: RemovalRef) => `${table}\n${id}`;
const refOf = ({ table_name, row_id }: ParkedRemoval): RemovalRef => ({ table: table_name, id: row_id });
const keyOfParked = (removal: ParkedRemoval) => keyOf(refOf(removal));

/**
 * Stands between the cloud's removals and the notes: a lost subscription looks the same on the wire as a deletion. Rows go
 * only once the cloud has said that they are really gone, and after what could bring them back was kept.
 */
export class DesktopSyncRemovalGuard {
  readonly #options: RemovalGuardOptions;
  #timer: NodeJS.Timeout | undefined;
  #sweeping: Promise<void> | null = null;
  #isSweepQueued = false;
  /** What the last question left unconfirmed, and until when it isn't asked again. */
  #held: ReadonlySet<string> = new Set();
  #recheckAt = 0;
  #reportedStillServed: ReadonlySet<string> = new Set();
  #hasReportedUnverified = false;

  constructor(options: RemovalGuardOptions) {
    this.#options = options;
  }

  scheduleSweep(delayMs = REMOVAL_SETTLE_MS): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      this.sweep().catch((error) => this.#reportError(error));
    }, delayMs).unref();
  }

  /** The network is back. Until the cloud answers, notes stay in sight that may be somebody else's by now. */
  askAgain(): void {
    if (!this.#hasReportedUnverified) return;
    this.#recheckAt = 0;
    this.scheduleSweep();
  }

  /** Not in place of a sooner one, which something new has asked for. */
  #scheduleRecheck(delayMs: number): void {
    if (this.#timer === undefined) this.scheduleSweep(delayMs);
  }

  /** One at a time; whoever asks meanwhile gets another one behind it. */
  sweep(): Promise<void> {
    this.#isSweepQueued = true;
    this.#sweeping ??= this.#sweepWhileWanted().finally(() => {
      this.#sweeping = null;
    });
    return this.#sweeping;
  }

  /** Takes back all that waits: what this device has counts from now on. */
  async clearParked(): Promise<void> {
    const store = this.#options.getStore();
    if (store) await write(store.dataStore, sql`DELETE FROM pending_sync_removals`);
    this.forgetHeld();
  }

  forgetHeld(): void {
    this.#held = new Set();
    this.#reportedStillServed = new Set();
    this.#hasReportedUnverified = false;
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  async #sweepWhileWanted(): Promise<void> {
    while (this.#isSweepQueued) {
      this.#isSweepQueued = false;
      await this.#evaluateOnce();
    }
  }

  async #evaluateOnce(): Promise<void> {
    const store = this.#options.getStore();
    if (!store) return;
    if (store.database.currentStatus.dataFlowStatus.downloading) return this.scheduleSweep();
    const parked = await readParkedRemovals(store.dataStore, this.#options.preservePersonalRowsFor());
    if (parked.length === 0) return this.forgetHeld();
    const confirmed = await this.#confirm(parked);
    if (confirmed.length === 0 || this.#options.getStore() !== store) return;
    try {
      if (await warrantsSnapshot(store.dataStore)) await this.#options.snapshotBeforeApply(store);
    } catch (error) {
      return console.warn('[DesktopSync] pre-removal snapshot failed; holding parked removals:', error);
    }
    try {
      await this.#options.beforeApply(confirmed.map(refOf));
    } catch (error) {
      return console.warn('[DesktopSync] pre-removal capture failed; holding parked removals:', error);
    }
    await this.#apply(store, confirmed);
  }

  async #confirm(parked: readonly ParkedRemoval[]): Promise<ParkedRemoval[]> {
    const wait = this.#recheckAt - Date.now();
    if (wait > 0 && parked.every((one) => this.#held.has(keyOfParked(one)))) {
      this.#scheduleRecheck(wait);
      return [];
    }
    let answer: ReadonlySet<string> | null = null;
    try {
      answer = new Set((await this.#options.confirmRemoved(parked.map(refOf))).map(keyOf));
    } catch (error) {
      console.warn('[DesktopSync] could not verify parked removals; holding them:', error);
    }
    const isConfirmed = (one: ParkedRemoval) => answer?.has(keyOfParked(one)) === true;
    this.#held = new Set(parked.filter((one) => !isConfirmed(one)).map(keyOfParked));
    if (this.#held.size > 0) {
      this.#recheckAt = Date.now() + REMOVAL_RECHECK_MS;
      this.#scheduleRecheck(REMOVAL_RECHECK_MS);
    }
    this.#reportHeld(answer !== null);
    return parked.filter(isConfirmed);
  }

  /** The same rows are told of once. */
  #reportHeld(isAnswered: boolean): void {
    const { size } = this.#held;
    if (!isAnswered) {
      if (!this.#hasReportedUnverified) this.#options.onHeld?.(size, 'unverified');
      this.#hasReportedUnverified = true;
      return;
    }
    this.#hasReportedUnverified = false;
    const isNews = [...this.#held].some((key) => !this.#reportedStillServed.has(key));
    this.#reportedStillServed = this.#held;
    if (isNews) this.#options.onHeld?.(size, 'still_served');
  }

  async #apply(store: DesktopSyncStore, removals: readonly ParkedRemoval[]): Promise<void> {
    const tables = [...new Set(removals.map(({ table_name }) => table_name))];
    const counts = await store.withoutDeleteTriggers(tables, (transaction) =>
      deleteParkedRows(transaction, removals, this.#options.preservePersonalRowsFor()),
    );
    const applied = [...counts].filter(([, count]) => count > 0).map(([table, count]) => `${table}=${count}`);
    console.log(`[DesktopSync] cloud removals applied: ${applied.join(' ') || 'none'}`);
  }

  #reportError(error: unknown): void {
    if (this.#options.onError) this.#options.onError(error);
    else console.error('[DesktopSync] removal sweep failed:', error);
  }
}
