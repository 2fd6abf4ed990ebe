import type { AccountClient } from '#bridge/client/api.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { classifyAnalyticsError } from '#shared/analytics-error.ts';
import type { SummaryStatus } from '#shared/notes/summary.ts';

/** "saved": its text is in the store, and about to be read from there. */
export type SummaryRunStatus = SummaryStatus | 'saved';

export interface SummaryReport {
  completed(outputCharacters: number): void;
  failed(stage: 'source_validation' | 'stream' | 'persistence', error: unknown): void;
  /** Whoever asked for it looks at something else now. */
  left(outputCharacters: number): void;
}

interface Run {
  status: SummaryRunStatus;
  /** All that has been written so far, as markdown. */
  text: string;
  /** On a summary that was asked for in this window, until it has ended or was left. */
  report?: SummaryReport | undefined;
}

type Events = Pick<
  AccountClient['noteComponents'],
  'onSummaryStatus' | 'onSummaryChunk' | 'onSummaryError' | 'onSummaryDone'
>;

interface Needs {
  events: Events;
  /** Shows the stored summary where the note is open. */
  readStored(accountId: AccountId, noteId: string): Promise<void>;
  onSaved(noteId: string, accountId: AccountId): void;
}

const keyOf = (accountId: AccountId, noteId: string) => JSON.stringify([accountId ?? null, noteId]);

/**
 * The summaries that are being written now, whoever asked for them. The core writes them whether or not a screen looks
 * on, so this is kept for the whole window: a screen that comes later shows what was written until then.
 */
export class SummaryRuns {
  readonly #needs: Needs;
  readonly #runs = new Map<string, Run>();
  /** Why the latest summary of a note failed, until somebody has been told. */
  readonly #failures = new Map<string, string>();
  /** How many screens show a note. */
  readonly #followers = new Map<string, number>();
  readonly #listeners = new Set<() => void>();

  constructor(needs: Needs) {
    this.#needs = needs;
    const { events } = needs;
    events.onSummaryStatus(({ accountId, noteId, status }) => {
      this.#update(keyOf(accountId, noteId), { status });
    });
    events.onSummaryChunk(({ accountId, noteId, componentType, fullContent }) => {
      if (componentType !== 'summary') return;
      this.#update(keyOf(accountId, noteId), { status: 'streaming', text: fullContent });
    });
    events.onSummaryError(({ accountId, noteId, componentType = 'summary', error, automatic }) => {
      if (componentType !== 'summary') return;
      const key = keyOf(accountId, noteId);
      console.error('[Summary] Streaming error:', error);
      this.#runs.get(key)?.report?.failed('stream', error);
      if (!automatic) this.#failures.set(key, error);
      this.#end(key);
    });
    events.onSummaryDone(({ accountId, noteId, componentType }) => {
      if (componentType === 'summary') void this.#finish(accountId, noteId);
    });
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  statusOf(accountId: AccountId, noteId: string): SummaryRunStatus | undefined {
    return this.#runs.get(keyOf(accountId, noteId))?.status;
  }

  textOf(accountId: AccountId, noteId: string): string {
    return this.#runs.get(keyOf(accountId, noteId))?.text ?? '';
  }

  failureOf(accountId: AccountId, noteId: string): string | undefined {
    return this.#failures.get(keyOf(accountId, noteId));
  }

  forgetFailure(accountId: AccountId, noteId: string): void {
    if (this.#failures.delete(keyOf(accountId, noteId))) this.#tell();
  }

  /** Shows at once what the user has asked for. `request` settles when the core has begun, or can't. */
  async start<Answer>(
    accountId: AccountId,
    noteId: string,
    report: SummaryReport,
    request: () => Promise<Answer>,
  ): Promise<Answer> {
    const key = keyOf(accountId, noteId);
    this.#failures.delete(key);
    this.#runs.set(key, { status: '', text: '', report });
    this.#tell();
    try {
      return await request();
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      const run = this.#runs.get(key);
      const hasNoContent = classifyAnalyticsError(error) === 'no_content';
      run?.report?.failed(hasNoContent ? 'source_validation' : 'stream', error);
      // Another one is being written, which nobody here has heard of yet. Its text comes.
      if (run && text.includes('SUMMARY_ALREADY_RUNNING')) run.report = undefined;
      else this.#end(key);
      throw error;
    }
  }

  /** For as long as a screen shows the note. */
  follow(accountId: AccountId, noteId: string): () => void {
    const key = keyOf(accountId, noteId);
    const count = (by: number) => this.#followers.set(key, (this.#followers.get(key) ?? 0) + by);
    count(1);
    return () => {
      count(-1);
      // Another screen of the same note may come in its place.
      setTimeout(() => {
        if (this.#followers.get(key)) return;
        this.#followers.delete(key);
        const run = this.#runs.get(key);
        run?.report?.left(run.text.length);
        if (run) run.report = undefined;
      });
    };
  }

  #update(key: string, change: Partial<Run>): void {
    const run = this.#runs.get(key);
    if (run) Object.assign(run, change);
    else this.#runs.set(key, { status: '', text: '', ...change });
    this.#tell();
  }

  async #finish(accountId: AccountId, noteId: string): Promise<void> {
    const key = keyOf(accountId, noteId);
    this.#update(key, { status: 'saved' });
    const run = this.#runs.get(key);
    try {
      await this.#needs.readStored(accountId, noteId);
      run?.report?.completed(run.text.length);
    } catch (error) {
      console.error('[Summary] Failed to read the summary after streaming:', error);
      run?.report?.failed('persistence', error);
    }
    // Meanwhile the next one may have begun.
    if (this.#runs.get(key) === run && run?.status === 'saved') this.#end(key);
    this.#needs.onSaved(noteId, accountId);
  }

  #end(key: string): void {
    this.#runs.delete(key);
    this.#tell();
  }

  #tell(): void {
    for (const listener of this.#listeners) listener();
  }
}
