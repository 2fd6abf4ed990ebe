import type { CommonPowerSyncDatabase, SyncStreamSubscription } from '@powersync/common';
import { STREAM_TTL_SECONDS } from '../constants.ts';

/** Named as the sync service knows them. */
export const TEAM_STREAMS = ['team_spaces', 'team_notes'] as const;
export const PERSONAL_STREAMS = ['personal_notes'] as const;

/**
 * Decides what comes down into a store: what the account's team spaces hold always, its personal notes only while they
 * sync. The engine is connected without the streams that the service would send unasked.
 */
export class DesktopSyncStreams {
  #database: CommonPowerSyncDatabase | null = null;
  #personalEnabled: boolean | null = null;
  #subscriptions: SyncStreamSubscription[] = [];
  #transition: Promise<unknown> = Promise.resolve();
  #generation = 0;

  /** One that changes anything leaves the store disconnected. */
  configure(database: CommonPowerSyncDatabase, personalEnabled: boolean): Promise<void> {
    const generation = this.#generation;
    const result = this.#transition.then(() => this.#configure(database, personalEnabled, generation));
    this.#transition = result.catch(() => {});
    return result;
  }

  /** What is held here, but not asked for any more: the engine can drop a subscription by itself. */
  async findLost(): Promise<string[]> {
    if (!this.#database) return [];
    const stored = await this.#database.getAll<{ stream_name: string }>(
      'SELECT stream_name FROM ps_stream_subscriptions WHERE ttl IS NOT NULL',
    );
    const names = new Set(stored.map(({ stream_name }) => stream_name));
    return this.#subscriptions.map(({ name }) => name).filter((name) => !names.has(name));
  }

  dispose(): void {
    this.#generation += 1;
    this.#forget();
  }

  async #configure(
    database: CommonPowerSyncDatabase,
    personalEnabled: boolean,
    generation: number,
  ): Promise<void> {
    const assertWanted = () => {
      if (generation !== this.#generation) throw new Error('Sync stream configuration cancelled');
    };
    assertWanted();
    if (this.#database === database && this.#personalEnabled === personalEnabled) {
      const lost = await this.findLost();
      assertWanted();
      if (lost.length === 0) return;
    }
    await database.disconnect();
    assertWanted();
    this.#forget();
    this.#database = database;
    try {
      // One that a former setting has left would go on for as long as its time-to-live.
      for (const name of [...TEAM_STREAMS, ...PERSONAL_STREAMS]) {
        await database.syncStream(name).unsubscribeAll();
        assertWanted();
      }
      for (const name of [...TEAM_STREAMS, ...(personalEnabled ? PERSONAL_STREAMS : [])]) {
        const subscription = await database.syncStream(name).subscribe({ ttl: STREAM_TTL_SECONDS });
        if (generation !== this.#generation) subscription.unsubscribe();
        assertWanted();
        this.#subscriptions.push(subscription);
      }
      this.#personalEnabled = personalEnabled;
    } catch (error) {
      if (generation === this.#generation) this.#forget();
      throw error;
    }
  }

  #forget(): void {
    for (const subscription of this.#subscriptions) subscription.unsubscribe();
    this.#subscriptions = [];
    this.#database = null;
    this.#personalEnabled = null;
  }
}
