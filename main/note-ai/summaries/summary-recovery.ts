import { createHash } from 'node:crypto';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readFirst, sql, write } from '#main/database/store/sql.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { ModelPrompt } from './summary-prompt.ts';

/**
 * A finished summary, from the end of its text until it is saved. Whoever asks for the same once more gets it without
 * another request to the model, also after a restart.
 */

/** Each store has a table of its own, from its first summary on. It never leaves the device. */
const TABLE = `CREATE TABLE IF NOT EXISTS local_summary_results (
  request_key TEXT PRIMARY KEY,
  markdown TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP
)`;

/** By then nobody expects the text of a request back. While it stands, the account's data can't be removed. */
const LONGEST_WAIT = '-1 month';

/** What makes two requests the same: their target as it was, and all that the model is told. */
export interface SummaryRequestRecord {
  noteId: string;
  componentId: string;
  content: string | null;
  revision: string;
  prompt: ModelPrompt;
  modelId: string;
  detailed: boolean;
  maxMode: boolean;
}

export class SummaryRecovery {
  readonly #store: DataStore;
  readonly #key: string;

  constructor(store: DataStore, request: SummaryRequestRecord) {
    this.#store = store;
    this.#key = createHash('sha256').update(JSON.stringify(request)).digest('hex');
  }

  async initialize(): Promise<void> {
    await this.#store.exec(TABLE);
  }

  async read(): Promise<string | null> {
    const row = await readFirst<{ markdown: string }>(
      this.#store,
      sql`SELECT markdown FROM local_summary_results WHERE request_key = ${this.#key}`,
    );
    return row?.markdown ?? null;
  }

  async save(markdown: string): Promise<void> {
    if (!markdown.trim()) throw new CodedError('SUMMARY_EMPTY_RESULT');
    await write(
      this.#store,
      sql`INSERT INTO local_summary_results (request_key, markdown) VALUES (${this.#key}, ${markdown})
        ON CONFLICT (request_key) DO UPDATE SET markdown = excluded.markdown`,
    );
  }

  /** Within the transaction that saves the summary: one without the other would lose it, or keep it for ever. */
  async remove(transaction: DataStore = this.#store): Promise<void> {
    await write(transaction, sql`DELETE FROM local_summary_results WHERE request_key = ${this.#key}`);
  }
}

/** Each time that a store is opened. */
export async function forgetOldSummaryResults(store: DataStore): Promise<void> {
  await store.exec(TABLE);
  await write(
    store,
    sql`DELETE FROM local_summary_results WHERE created_at < datetime('now', ${LONGEST_WAIT})`,
  );
}
