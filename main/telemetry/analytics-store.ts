import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import type { AdHandoff } from './ad-attribution.ts';
import { SESSION_TIMEOUT_MS } from './constants.ts';
import type { MilestoneState } from './marketing-milestones.ts';

interface AnalyticsState {
  clientId: string | null;
  /** When the session began, in epoch milliseconds: the service takes only digits. */
  sessionId: number | null;
  sessionLastActivityMs: number | null;
  marketingMilestones: MilestoneState;
  metaRecordingHandoff: AdHandoff | null;
}

/** Every click of the user may be an event; the disk hears of them this often. */
const SAVE_INTERVAL_MS = 60_000;

/** What analytics remember between two starts. It is a file of its own, apart from the settings. */
export class AnalyticsStore {
  readonly #file: string;
  readonly #state: AnalyticsState;
  #savedAt = 0;

  constructor(file: string) {
    this.#file = file;
    this.#state = {
      clientId: null,
      sessionId: null,
      sessionLastActivityMs: null,
      marketingMilestones: {},
      metaRecordingHandoff: null,
      ...readState(file),
    };
  }

  /** Names this installation to web analytics, and nobody in it. */
  getClientId(): string {
    return this.#state.clientId ?? this.resetClientId();
  }

  resetClientId(): string {
    const clientId = randomUUID();
    this.#save({ clientId });
    return clientId;
  }

  wouldStartNewSession(now = Date.now()): boolean {
    const { sessionId, sessionLastActivityMs } = this.#state;
    return sessionId === null || now - (sessionLastActivityMs ?? 0) > SESSION_TIMEOUT_MS;
  }

  /** The session that an event at this moment belongs to. */
  touchSession(now = Date.now()): number {
    const sessionId = this.wouldStartNewSession(now) ? now : (this.#state.sessionId ?? now);
    const isNew = sessionId !== this.#state.sessionId;
    Object.assign(this.#state, { sessionId, sessionLastActivityMs: now });
    if (isNew || now - this.#savedAt > SAVE_INTERVAL_MS) this.#save();
    return sessionId;
  }

  getMarketingMilestones(): MilestoneState {
    return structuredClone(this.#state.marketingMilestones);
  }

  setMarketingMilestones(marketingMilestones: MilestoneState): void {
    this.#save({ marketingMilestones });
  }

  getMetaRecordingHandoff(): AdHandoff | null {
    return this.#state.metaRecordingHandoff;
  }

  setMetaRecordingHandoff(metaRecordingHandoff: AdHandoff | null): void {
    this.#save({ metaRecordingHandoff });
  }

  #save(changes: Partial<AnalyticsState> = {}): void {
    Object.assign(this.#state, changes);
    this.#savedAt = Date.now();
    try {
      replaceFile(this.#file, JSON.stringify(this.#state, null, 2));
    } catch (error) {
      console.warn('[Analytics] The state could not be saved:', error);
    }
  }
}

function readState(file: string): Partial<AnalyticsState> {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? {};
  } catch {
    return {};
  }
}
