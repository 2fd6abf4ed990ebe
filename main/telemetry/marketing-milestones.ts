import { randomUUID } from 'node:crypto';

export type MilestoneKind = 'first_authenticated_use' | 'first_summary_completed';

export interface PendingMilestone {
  kind: MilestoneKind;
  request_id: string;
  occurred_at: string;
  meta_allowed: true;
}

/** By account, what it reached; "done" once the service knows. */
export type MilestoneState = Record<string, Partial<Record<MilestoneKind, PendingMilestone | 'done'>>>;

export interface MilestoneConnection {
  read(): MilestoneState;
  write(state: MilestoneState): void;
  /** Rejects unless the service has acknowledged it. */
  send(userId: string, milestone: PendingMilestone): Promise<void>;
}

const KINDS: Readonly<Record<string, MilestoneKind>> = {
  summary_completed: 'first_summary_completed',
  app_started: 'first_authenticated_use',
  logged_in: 'first_authenticated_use',
  bootstrap_completed: 'first_authenticated_use',
};

const RETRY_MS = 60_000;

/** Tells the app API once an account when it was first used, and when it got its first summary. */
export class MarketingMilestones {
  readonly #connection: MilestoneConnection;
  readonly #sending = new Set<string>();
  readonly #retryAt = new Map<string, number>();

  constructor(connection: MilestoneConnection) {
    this.#connection = connection;
  }

  /** Every event of the account is also a chance to send what could not be sent before. */
  async observe(event: string, userId: string | null): Promise<void> {
    if (userId === null) return;
    const state = this.#connection.read();
    state[userId] ??= {};
    const milestones = state[userId];
    const kind = Object.hasOwn(KINDS, event) ? KINDS[event] : undefined;
    if (kind && !milestones[kind]) {
      milestones[kind] = {
        kind,
        request_id: randomUUID(),
        occurred_at: new Date().toISOString(),
        meta_allowed: true,
      };
      this.#connection.write(state);
    }
    const pending = Object.values(milestones).filter((milestone) => milestone !== 'done');
    await Promise.all(pending.map((milestone) => this.#send(userId, milestone)));
  }

  async #send(userId: string, milestone: PendingMilestone): Promise<void> {
    const key = `${userId}:${milestone.kind}`;
    if (this.#sending.has(key) || Date.now() < (this.#retryAt.get(key) ?? 0)) return;
    this.#sending.add(key);
    try {
      await this.#connection.send(userId, milestone);
      // Others may have been reached meanwhile.
      const state = this.#connection.read();
      state[userId] = { ...state[userId], [milestone.kind]: 'done' };
      this.#connection.write(state);
    } catch {
      this.#retryAt.set(key, Date.now() + RETRY_MS);
    } finally {
      this.#sending.delete(key);
    }
  }
}
