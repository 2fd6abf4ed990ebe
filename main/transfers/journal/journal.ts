import { existsSync, renameSync, rmSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import type { AccountTransferSelection, AccountTransferState } from '#bridge/contract/accounts.ts';
import type { TransferKind } from '#main/accounts/stores/transfer-guards.ts';
import { isDamage } from '#main/database/copies/damage.ts';
import { fileTime } from '#main/database/start/backups.ts';
import { runInTransaction } from '#main/database/store/transaction.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { CodedError } from '#shared/coded-error.ts';

/** A row that moves: its id on both sides, and what it held when the move began. */
export interface TransferItem {
  readonly kind: TransferKind;
  readonly sourceId: string;
  readonly targetId: string;
  readonly digest: string;
}

/** A file that moves. Its copy gets its name once, so that a move that goes on finds what it has copied. */
export interface TransferFile {
  readonly source: string;
  /** From the target's folder of stored files. */
  readonly target: string;
  readonly hash: string;
  readonly size: number;
}

export interface TransferJob {
  readonly id: string;
  readonly request: AccountTransferSelection;
  readonly state: AccountTransferState;
  /** The cloud has to have all of it before it goes from where it was. */
  readonly requiresRemoteConfirmation: boolean;
  readonly lastError: string | null;
  readonly missingNoteIds: readonly string[];
  /** What was copied is to go again; there is no way back from here. */
  readonly isCancelling: boolean;
  /** The note or folder itself, in its new place. */
  readonly targetId: string;
}

const JOBS_TABLE = `CREATE TABLE IF NOT EXISTS transfer_jobs (
  id TEXT PRIMARY KEY,
  backend_id TEXT NOT NULL,
  source_account TEXT NOT NULL,
  target_account TEXT NOT NULL,
  request_id TEXT NOT NULL,
  request_json TEXT NOT NULL,
  target_id TEXT NOT NULL,
  state TEXT NOT NULL
    CHECK (state IN ('prepared', 'copying', 'verifying', 'removing_source', 'completed', 'cancelled')),
  needs_cloud INTEGER NOT NULL,
  items_json TEXT NOT NULL,
  files_json TEXT,
  last_error TEXT,
  missing_notes_json TEXT NOT NULL DEFAULT '[]',
  is_cancelling INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ', 'now')),
  UNIQUE (backend_id, source_account, request_id)
)`;

const COLUMNS = `id, request_json, target_id, state, needs_cloud, last_error, missing_notes_json, is_cancelling`;

export const isFinal = ({ state }: TransferJob) => state === 'completed' || state === 'cancelled';

/** The device has no id; as a text it can stand in a unique key. */
const accountKey = (accountId: string | null) => JSON.stringify(accountId);

/**
 * What ties the two stores of each move together, which no transaction spans: written before or after each of their commits,
 * so that whoever finds a move after a crash knows how to go on. Jobs of another cloud are out of sight.
 */
export class TransferJournal {
  readonly #database: DatabaseSync;
  readonly #file: string;
  readonly #backend: string;

  constructor(file: string, backend: string) {
    this.#file = file;
    this.#backend = backend;
    this.#database = new DatabaseSync(file, { timeout: 5000 });
    try {
      this.#database.exec(`PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; ${JOBS_TABLE}`);
      const check = this.#database.prepare('PRAGMA quick_check(1)').get();
      if (check?.quick_check !== 'ok')
        throw Object.assign(new Error('The journal is damaged'), { errcode: 11 });
    } catch (error) {
      this.#database.close();
      throw error;
    }
  }

  /** Where all moves have ended, also those of other clouds, nobody needs it any more: the next start loads nothing for it. */
  close(): void {
    const left = this.#database
      .prepare("SELECT 1 FROM transfer_jobs WHERE state NOT IN ('completed', 'cancelled')")
      .get();
    this.#database.close();
    if (!left) rmSync(this.#file, { force: true });
  }

  /** The same request again is the same move, whatever became of it. */
  find(request: AccountTransferSelection): TransferJob | null {
    const row = this.#database
      .prepare(
        `SELECT ${COLUMNS} FROM transfer_jobs WHERE backend_id = ? AND source_account = ? AND request_id = ?`,
      )
      .get(this.#backend, accountKey(request.sourceAccountId), request.requestId);
    if (!row) return null;
    if (row.request_json !== requestText(request)) throw new CodedError('transfer_request_conflict');
    return decode(row);
  }

  add(
    request: AccountTransferSelection,
    items: readonly TransferItem[],
    options: { targetId: string; needsCloud: boolean },
  ): TransferJob {
    const id = createUuidV7();
    this.#write(
      `INSERT INTO transfer_jobs
        (id, backend_id, source_account, target_account, request_id, request_json, target_id, state, needs_cloud, items_json)
        VALUES (?, ?, ?, ?, ?, ?, ?, 'prepared', ?, ?)`,
      id,
      this.#backend,
      accountKey(request.sourceAccountId),
      accountKey(request.targetAccountId),
      request.requestId,
      requestText(request),
      options.targetId,
      Number(options.needsCloud),
      JSON.stringify(items),
    );
    return this.get(id);
  }

  get(id: string, sourceAccountId?: string | null): TransferJob {
    const row = this.#database
      .prepare(`SELECT ${COLUMNS} FROM transfer_jobs WHERE id = ? AND backend_id = ?`)
      .get(id, this.#backend);
    const job = row && decode(row);
    if (!job || (sourceAccountId !== undefined && job.request.sourceAccountId !== sourceAccountId)) {
      throw new CodedError('transfer_not_found');
    }
    return job;
  }

  /** All that lead out of the account or into it, oldest first. */
  involving(accountId: string | null): TransferJob[] {
    return this.#database
      .prepare(
        `SELECT ${COLUMNS} FROM transfer_jobs WHERE backend_id = ? AND ? IN (source_account, target_account)
          ORDER BY created_at, id`,
      )
      .all(this.#backend, accountKey(accountId))
      .map(decode);
  }

  items({ id }: TransferJob): TransferItem[] {
    const row = this.#database.prepare('SELECT items_json FROM transfer_jobs WHERE id = ?').get(id);
    return JSON.parse(String(row?.items_json));
  }

  /** Null until the move has looked at its files. */
  files({ id }: TransferJob): TransferFile[] | null {
    const row = this.#database.prepare('SELECT files_json FROM transfer_jobs WHERE id = ?').get(id);
    return JSON.parse(String(row?.files_json ?? null));
  }

  saveFiles({ id }: TransferJob, files: readonly TransferFile[] | null): void {
    this.#write('UPDATE transfer_jobs SET files_json = ? WHERE id = ?', JSON.stringify(files), id);
  }

  /** Fails when somebody else was quicker, or the move is being cancelled. */
  advance({ id, state }: TransferJob, to: AccountTransferState): TransferJob {
    const changes = this.#write(
      `UPDATE transfer_jobs SET state = ?, last_error = NULL, missing_notes_json = '[]'
        WHERE id = ? AND state = ? AND (? = 'cancelled' OR NOT is_cancelling)`,
      to,
      id,
      state,
      to,
    );
    if (changes !== 1) throw new CodedError('transfer_state_conflict');
    return this.get(id);
  }

  beginCancelling({ id }: TransferJob): TransferJob {
    this.#write('UPDATE transfer_jobs SET is_cancelling = 1, last_error = NULL WHERE id = ?', id);
    return this.get(id);
  }

  /** All is well with it, but the cloud doesn't have everything yet. */
  awaitCloud({ id }: TransferJob): TransferJob {
    this.#write('UPDATE transfer_jobs SET needs_cloud = 1, last_error = NULL WHERE id = ?', id);
    return this.get(id);
  }

  recordError({ id }: TransferJob, code: string, noteIds: readonly string[] = []): TransferJob {
    this.#write(
      `UPDATE transfer_jobs SET last_error = ?, missing_notes_json = ?
        WHERE id = ? AND state NOT IN ('completed', 'cancelled')`,
      code,
      JSON.stringify(noteIds),
      id,
    );
    return this.get(id);
  }

  /** For a move that never held its rows. */
  discard({ id }: TransferJob): void {
    this.#write("DELETE FROM transfer_jobs WHERE id = ? AND state = 'prepared'", id);
  }

  #write(statement: string, ...values: (string | number)[]): number {
    return runInTransaction(this.#database, () =>
      Number(this.#database.prepare(statement).run(...values).changes),
    );
  }
}

/**
 * One that is damaged is put aside: its moves are unknown from then on, and both places keep what they have. Null when it
 * can't be read just now; the next start finds it again.
 */
export function openTransferJournal(file: string, backend: string): TransferJournal | null {
  try {
    return new TransferJournal(file, backend);
  } catch (error) {
    if (!isDamage(error)) {
      console.error('[Transfer] Notes can’t move between accounts until the next start:', error);
      return null;
    }
    console.error('[Transfer] The journal is damaged and begins anew:', error);
    try {
      const aside = `${file}.damaged-${fileTime()}`;
      for (const part of ['', '-wal', '-shm']) {
        if (existsSync(file + part)) renameSync(file + part, aside + part);
      }
      return new TransferJournal(file, backend);
    } catch (failure) {
      console.error('[Transfer] It can’t begin anew:', failure);
      return null;
    }
  }
}

/** The same text for the same request, in whatever order its parts came. */
function requestText(request: AccountTransferSelection): string {
  const { requestId, sourceAccountId, targetAccountId, sourceKind, sourceId, targetSpaceId } = request;
  return JSON.stringify({ requestId, sourceAccountId, targetAccountId, sourceKind, sourceId, targetSpaceId });
}

function decode(row: Record<string, unknown>): TransferJob {
  return {
    id: String(row.id),
    request: JSON.parse(String(row.request_json)),
    state: row.state as AccountTransferState,
    requiresRemoteConfirmation: row.needs_cloud === 1,
    lastError: row.last_error as string | null,
    missingNoteIds: JSON.parse(String(row.missing_notes_json)),
    isCancelling: row.is_cancelling === 1,
    targetId: String(row.target_id),
  };
}
