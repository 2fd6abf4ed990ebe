import { AsyncLocalStorage } from 'node:async_hooks';
import type { DatabaseSync } from 'node:sqlite';
import { isDeepStrictEqual } from 'node:util';
import type { LockContext, PowerSyncDatabase, RawQueryResult } from '@powersync/node';
import { runForNoPage } from '#bridge/server/events.ts';
import type { DataStore, SqlRow, SqlValue, WriteResult } from '#main/database/store/data-store.ts';
import { SqliteDataStore } from '#main/database/store/sqlite-data-store.ts';
import { announceStoreChange } from '#main/database/store/store-changes.ts';
import type { StoredText } from '#main/documents/stored-document.ts';
import { splitStatements } from './sql-statements.ts';
import { observe } from './store-trace.ts';

/** A text that a download has replaced. */
export interface ReplacedText {
  readonly componentId: string;
  readonly noteId: string;
  readonly before: StoredText;
  /** What came. The row may hold something else again: what is typed here is saved soon. */
  readonly after: StoredText;
  /** What stood there before was written on this device. */
  readonly isOwn: boolean;
}

export interface StoreOwner {
  readonly accountId: string | null;
  /**
   * Others wrote into notes that may be open here. The texts are told again with the next opening when this fails, or when it
   * hasn't settled before the end.
   */
  onTextsReplaced?(texts: readonly ReplacedText[]): Promise<void>;
  /** Something was fetched. It stays beside the notes while anything waits to be sent. */
  onFetched?(): void;
}

interface Transaction {
  readonly connection: LockContext;
  isOpen: boolean;
}

interface OwnWrite {
  readonly noteIds: readonly string[];
}

/** Beside the tables that the program knows the engine reports its own, and the temporary ones. */
const IGNORED_TABLES =
  /^(ps_|changed_rows$|changed_files$|desktop_sync_(own_texts|replaced_texts|arriving_rows)$)/;

/**
 * A store over the sync engine, which queues each write for upload. Writes go through the engine's one writer, in a
 * thread of its own, one after the other. Reads go through a connection of this thread: each way to another thread and
 * back would cost more than most reads. Only inside a transaction they have to take it, since nobody else sees what it
 * has written.
 */
export class PowerSyncDataStore implements DataStore {
  readonly #database: PowerSyncDatabase;
  readonly #reads: SqliteDataStore;
  readonly #owner: StoreOwner;
  readonly #flow = new AsyncLocalStorage<Transaction>();
  readonly #stopListening: () => void;
  /** While the program itself has the writer: the notes that it wrote. */
  #ownWrite: OwnWrite | null = null;
  #isTakingDownload = false;
  #isTakingFiles = false;
  /** Something was written about files that may have to be sent or fetched. */
  onFilesChanged: (() => void) | undefined;
  #lastWriteAt = Date.now();
  #lastReplaced = 0;

  constructor(database: PowerSyncDatabase, reader: DatabaseSync, owner: StoreOwner) {
    this.#database = database;
    this.#reads = new SqliteDataStore(() => reader);
    this.#owner = owner;
    this.#stopListening = database.database.registerListener({
      tablesUpdated: ({ tables }) => {
        this.#onCommit(tables.filter((table) => !IGNORED_TABLES.test(table)));
        if (tables.includes('ps_oplog')) this.#owner.onFetched?.();
        if (tables.includes('changed_files') && !this.#isTakingFiles) this.onFilesChanged?.();
      },
    });
  }

  getOptional<Row = SqlRow>(sql: string, params: readonly SqlValue[] = []): Promise<Row | null> {
    return observe('read', sql, async () => {
      const transaction = this.#openTransaction();
      if (!transaction) return this.#reads.getOptional<Row>(sql, params);
      const [row] = await readRows(transaction.connection, sql, params);
      return (row as Row | undefined) ?? null;
    });
  }

  getAll<Row = SqlRow>(sql: string, params: readonly SqlValue[] = []): Promise<Row[]> {
    return observe('read', sql, async () => {
      const transaction = this.#openTransaction();
      if (!transaction) return this.#reads.getAll<Row>(sql, params);
      return (await readRows(transaction.connection, sql, params)) as Row[];
    });
  }

  execute(sql: string, params: readonly SqlValue[] = []): Promise<WriteResult> {
    return observe('write', sql, () => this.#write((connection) => run(connection, sql, params)));
  }

  exec(sql: string): Promise<void> {
    return observe('exec', sql, () => this.#write((connection) => runScript(connection, sql)));
  }

  async writeTransaction<T>(work: (transaction: DataStore) => T | Promise<T>): Promise<T> {
    if (this.#openTransaction()) return work(this);
    return observe('txn', '(write transaction)', () =>
      this.#write(async (connection) => {
        const transaction: Transaction = { connection, isOpen: true };
        await connection.executeRaw('BEGIN IMMEDIATE');
        try {
          const result = await this.#flow.run(transaction, () => work(this));
          // Work that was started here and not awaited may still write; from now on it waits its turn like any other.
          transaction.isOpen = false;
          await connection.executeRaw('COMMIT');
          return result;
        } catch (error) {
          transaction.isOpen = false;
          // A full disk makes SQLite roll back by itself.
          await connection.executeRaw('ROLLBACK').catch(() => {});
          throw error;
        }
      }),
    );
  }

  /** Of notes: the engine notes down for itself what goes on all the time. Begins with the opening. */
  get lastWriteAt(): number {
    return this.#lastWriteAt;
  }

  /** Settles when the writes asked for so far have ended. */
  async writesSettled(): Promise<void> {
    await this.#database.writeLock(async () => {});
  }

  /** The references of those files, each until somebody has asked. */
  async takeChangedFiles(): Promise<string[]> {
    this.#isTakingFiles = true;
    try {
      return await this.#database.writeLock(async (connection) => {
        const { rawRows } = await connection.executeRaw('DELETE FROM changed_files RETURNING file_ref_id');
        return rawRows.map(([id]) => String(id));
      });
    } finally {
      this.#isTakingFiles = false;
    }
  }

  /** What was replaced before the last end, and not joined any more. Never fails. */
  async tellTextsLeft(): Promise<void> {
    try {
      void this.#tellReplaced(await this.#database.writeLock((connection) => this.#takeReplaced(connection)));
    } catch (error) {
      console.error('[DesktopSync] Replaced texts could not be read:', error);
    }
  }

  /** Changes are no longer told. */
  close(): void {
    this.#stopListening();
  }

  #openTransaction(): Transaction | undefined {
    const transaction = this.#flow.getStore();
    return transaction?.isOpen ? transaction : undefined;
  }

  /** In the open transaction of this flow, else by itself. */
  async #write<T>(work: (connection: LockContext) => Promise<T>): Promise<T> {
    const transaction = this.#openTransaction();
    if (transaction) return work(transaction.connection);
    let own: OwnWrite | null = null;
    const result = await this.#database.writeLock(async (connection) => {
      const result = await work(connection);
      own = { noteIds: await takeOwnNotes(connection) };
      this.#ownWrite = own;
      return result;
    });
    // Where nothing was written no commit is told, and the next one may be a download with notes of its own.
    if (this.#ownWrite === own) this.#ownWrite = null;
    return result;
  }

  /** The engine calls this while the writer is still held, in the flow of whoever held it. */
  #onCommit(tables: readonly string[]): void {
    const own = this.#ownWrite;
    this.#ownWrite = null;
    if (tables.length === 0) return;
    this.#lastWriteAt = Date.now();
    if (own) announceStoreChange({ accountId: this.#owner.accountId, tables, noteIds: own.noteIds });
    else if (!this.#isTakingDownload) void runForNoPage(() => this.#takeDownload());
  }

  /** Which of the written rows are different now; most downloads only confirm what this device has sent. */
  async #takeDownload(): Promise<void> {
    this.#isTakingDownload = true;
    try {
      const { tables, noteIds, replaced } = await this.#database.writeLock(async (connection) => {
        this.#isTakingDownload = false;
        const changed = await readRows(
          connection,
          'SELECT DISTINCT table_name, note_id FROM changed_rows WHERE is_download',
        );
        if (changed.length === 0) return { tables: [], noteIds: [], replaced: [] };
        await connection.executeRaw('DELETE FROM changed_rows WHERE is_download');
        return {
          tables: [...new Set(changed.map((row) => String(row.table_name)))],
          noteIds: [
            ...new Set(changed.flatMap((row) => (row.note_id === null ? [] : [String(row.note_id)]))),
          ],
          replaced: await this.#takeReplaced(connection),
        };
      });
      if (tables.length === 0) return;
      void this.#tellReplaced(replaced);
      announceStoreChange({ accountId: this.#owner.accountId, tables, noteIds });
    } catch (error) {
      this.#isTakingDownload = false;
      if (!this.#database.closed) console.error('[DesktopSync] What a download changed stays unsaid:', error);
    }
  }

  /** Those that are new since the last call. */
  async #takeReplaced(connection: LockContext): Promise<SqlRow[]> {
    const rows = await readRows(
      connection,
      'SELECT * FROM desktop_sync_replaced_texts WHERE id > ? ORDER BY id',
      [this.#lastReplaced],
    );
    this.#lastReplaced = Number(rows.at(-1)?.id ?? this.#lastReplaced);
    return rows;
  }

  /** Never fails. */
  async #tellReplaced(rows: readonly SqlRow[]): Promise<void> {
    if (rows.length === 0) return;
    try {
      await this.#owner.onTextsReplaced?.(readReplacedTexts(rows));
      const ids = JSON.stringify(rows.map(({ id }) => id));
      await this.#database.writeLock((connection) =>
        connection.executeRaw(
          'DELETE FROM desktop_sync_replaced_texts WHERE id IN (SELECT value FROM json_each(?))',
          [ids],
        ),
      );
    } catch (error) {
      if (!this.#database.closed)
        console.warn('[DesktopSync] Replaced texts wait for the next start:', error);
    }
  }
}

/** A text that was replaced several times, with nothing written here in between, is told once. */
function readReplacedTexts(rows: readonly SqlRow[]): ReplacedText[] {
  const texts = new Map<string, ReplacedText[]>();
  for (const row of rows) {
    const componentId = String(row.component_id);
    const text: ReplacedText = {
      componentId,
      noteId: String(row.note_id),
      before: { text: row.before, metadata: row.metadata_before } as StoredText,
      after: { text: row.after, metadata: row.metadata_after } as StoredText,
      isOwn: row.is_own === 1,
    };
    const ofComponent = texts.get(componentId) ?? [];
    const last = ofComponent.at(-1);
    const isSame = [last?.before, last?.after].some((known) => isDeepStrictEqual(known, text.before));
    if (last && isSame) {
      ofComponent.splice(-1, 1, { ...last, after: text.after, isOwn: last.isOwn || text.isOwn });
    } else ofComponent.push(text);
    texts.set(componentId, ofComponent);
  }
  return [...texts.values()].flat();
}

async function takeOwnNotes(connection: LockContext): Promise<string[]> {
  const { rawRows } = await connection.executeRaw(
    'DELETE FROM changed_rows WHERE NOT is_download RETURNING note_id',
  );
  return [...new Set(rawRows.map(([noteId]) => String(noteId)))];
}

/** Of the engine's ways to run a statement only the one for many counts the rows. */
async function run(connection: LockContext, sql: string, params: readonly SqlValue[]): Promise<WriteResult> {
  const { rowsAffected } = await connection.executeBatch(sql, [[...params]]);
  return { rowsAffected: rowsAffected ?? 0 };
}

async function runScript(connection: LockContext, script: string): Promise<void> {
  for (const statement of splitStatements(script)) await connection.executeRaw(statement);
}

async function readRows(
  connection: LockContext,
  sql: string,
  params: readonly SqlValue[] = [],
): Promise<SqlRow[]> {
  const { columnNames, rawRows } = await readRaw(connection, sql, params);
  return rawRows.map((values) => {
    const row: SqlRow = {};
    for (const [index, name] of columnNames.entries()) row[name] = values[index] as SqlValue;
    return row;
  });
}

/** SQLite's reader refuses integers above 2^53, which inodes may be; they come as text first. */
async function readRaw(
  connection: LockContext,
  sql: string,
  params: readonly SqlValue[],
): Promise<RawQueryResult> {
  try {
    return await connection.executeRaw(sql, [...params]);
  } catch (error) {
    if (!/too large to be represented/.test((error as Error).message)) throw error;
  }
  const { columnNames } = await connection.executeRaw(`SELECT * FROM (${sql}) LIMIT 0`, [...params]);
  const marked = columnNames.map(
    (name) => `CASE typeof("${name}") WHEN 'integer' THEN 'i' || "${name}" WHEN 'text' THEN 't' || "${name}"
      ELSE "${name}" END`,
  );
  const { rawRows } = await connection.executeRaw(`SELECT ${marked.join(', ')} FROM (${sql})`, [...params]);
  return { columnNames, rawRows: rawRows.map((row) => row.map(readMarked)) };
}

function readMarked<Value>(value: Value): Value | string | number | bigint {
  if (typeof value !== 'string') return value;
  const text = value.slice(1);
  if (value.startsWith('t')) return text;
  return Number.isSafeInteger(Number(text)) ? Number(text) : BigInt(text);
}
