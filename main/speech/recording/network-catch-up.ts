import type { NetworkCatchUp } from '#shared/recording/recording-status.ts';
import type { PipelineMetrics } from '../pipeline/pipeline-sessions.ts';

export const NETWORK_CATCH_UP_CHECK_MS = 1_000;
/** A shorter wait is nothing that a user has to know of. */
const NETWORK_WAIT_SHOWN_MS = 3_000;
/** With more sound than this waiting, the transcript is paused and written later. */
const MAX_NETWORK_BACKLOG_S = 600;

type Metrics = Pick<PipelineMetrics, 'networkWaitMs' | 'nativeBacklogSeconds' | 'queuedSeconds'>;

/** What the user sees of a cloud that can't be reached: first the wait, then the sound left to catch up on. */
export class NetworkCatchUpWatch {
  #shown: NetworkCatchUp | null = null;
  /** How often a wait was shown. */
  waits = 0;
  longestWaitMs = 0;

  get shown(): NetworkCatchUp | null {
    return this.#shown;
  }

  /** Whether something else is to be shown now. `giveUp` is called while too much sound waits. */
  update(metrics: Metrics, isPaused: boolean, giveUp: () => void): boolean {
    const { networkWaitMs, nativeBacklogSeconds, queuedSeconds } = metrics;
    const backlogSeconds = Math.round(nativeBacklogSeconds + queuedSeconds);
    if (networkWaitMs > 0 && backlogSeconds > MAX_NETWORK_BACKLOG_S) giveUp();
    const waiting = networkWaitMs >= NETWORK_WAIT_SHOWN_MS;
    if (waiting) {
      if (!this.#shown?.waiting) this.waits++;
      this.longestWaitMs = Math.max(this.longestWaitMs, networkWaitMs);
    }
    const isShown = !isPaused && (waiting || (this.#shown !== null && backlogSeconds > 0));
    const next = isShown ? { waiting, backlogSeconds } : null;
    const before = this.#shown;
    if (next?.waiting === before?.waiting && next?.backlogSeconds === before?.backlogSeconds) return false;
    this.#shown = next;
    return true;
  }
}
