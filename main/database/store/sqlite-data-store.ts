import { AsyncLocalStorage } from 'node:async_hooks';
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { getDatabase } from './connection.ts';
import type { DataStore, SqlRow, SqlValue, WriteResult } from './data-store.ts';
import { announceStoreChange } from './store-changes.ts';
import { WrittenNotes } from './written-notes.ts';

/** The table that a statement writes to, when it begins with the write itself. */
const WRITTEN_TABLE =
  /^\s*(?:(?:INSERT(?:\s+OR\s+\w+)?|REPLACE)\s+INTO|UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+["`[]?([A-Za-z0-9_]+)/i;

interface Transaction {
  isOpen: boolean;
}

/**
 * A store over one SQLite connection. Statements are synchronous, but the work of a transaction may wait in between;
 * so writes and transactions run one after the other, and a transaction takes in only the writes of the asynchronous
 * flow that opened it. Reads run at once.
 */
export class SqliteDataStore implements DataStore {
  readonly #connection: () => DatabaseSync;
  readonly #accountId: string | null;
  readonly #flow = new AsyncLocalStorage<Transaction>();
  readonly #writtenTables = new Set<string>();
  #writtenNotes: { database: DatabaseSync; notes: WrittenNotes } | undefined;
  #lastWrite: Promise<unknown> = Promise.resolve();

  constructor(connection: () => DatabaseSync, accountId: string | null = null) {
    this.#connection = connection;
    this.#accountId = accountId;
  }

  async getOptional<Row = SqlRow>(sql: string, params: readonly SqlValue[] = []): Promise<Row | null> {
    const row = read(this.#prepareRead(sql), (statement) => statement.get(...params));
    return (row as Row | undefined) ?? null;
  }

  async getAll<Row = SqlRow>(sql: string, params: readonly SqlValue[] = []): Promise<Row[]> {
    return read(this.#prepareRead(sql), (statement) => readRows(statement, params)) as Row[];
  }

  async execute(sql: string, params: readonly SqlValue[] = []): Promise<WriteResult> {
    if (this.#isInTransaction()) return this.#run(sql, params);
    return this.#runExclusive(() => {
      this.#watchNotes();
      const result = this.#run(sql, params);
      this.#announceWrites();
      return result;
    });
  }

  async exec(sql: string): Promise<void> {
    if (this.#isInTransaction()) return this.#connection().exec(sql);
    return this.#runExclusive(() => this.#connection().exec(sql));
  }

  async writeTransaction<T>(work: (transaction: DataStore) => T | Promise<T>): Promise<T> {
    if (this.#isInTransaction()) return work(this);
    return this.#runExclusive(async () => {
      const database = this.#connection();
      const transaction: Transaction = { isOpen: true };
      this.#watchNotes();
      database.exec('BEGIN IMMEDIATE');
      try {
        const result = await this.#flow.run(transaction, () => work(this));
        // Work that was started here and not awaited may still write; from now on it waits its turn like any other.
        transaction.isOpen = false;
        database.exec('COMMIT');
        this.#announceWrites();
        return result;
      } catch (error) {
        transaction.isOpen = false;
        // A full disk makes SQLite roll back by itself.
        if (database.isTransaction) database.exec('ROLLBACK');
        this.#writtenTables.clear();
        this.#writtenNotes?.notes.take();
        throw error;
      }
    });
  }

  /** The writes asked for meanwhile come after it. */
  whileNobodyWrites<T>(work: () => Promise<T>): Promise<T> {
    return this.#runExclusive(work);
  }

  /** Settles when the writes asked for so far have ended. */
  async writesSettled(): Promise<void> {
    await this.#lastWrite;
  }

  #prepareRead(sql: string): StatementSync {
    // `INSERT … RETURNING` would slip into whatever transaction is open.
    if (WRITTEN_TABLE.test(sql)) throw new Error('A statement that writes goes through execute');
    return this.#connection().prepare(sql);
  }

  #isInTransaction(): boolean {
    return this.#flow.getStore()?.isOpen === true;
  }

  #runExclusive<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.#lastWrite.then(task);
    // The next write runs whether or not this one succeeds.
    this.#lastWrite = result.then(ignore, ignore);
    return result;
  }

  #run(sql: string, params: readonly SqlValue[]): WriteResult {
    const { changes } = this.#connection()
      .prepare(sql)
      .run(...params);
    const table = WRITTEN_TABLE.exec(sql)?.[1];
    if (changes > 0 && table) this.#writtenTables.add(table);
    return { rowsAffected: Number(changes) };
  }

  /** Before a transaction begins: rolled back, it would take the triggers along. */
  #watchNotes(): void {
    const database = this.#connection();
    if (this.#writtenNotes?.database === database) return;
    this.#writtenNotes = { database, notes: new WrittenNotes(database) };
  }

  #announceWrites(): void {
    const noteIds = this.#writtenNotes?.notes.take() ?? [];
    if (this.#writtenTables.size === 0) return;
    const tables = [...this.#writtenTables];
    this.#writtenTables.clear();
    announceStoreChange({ accountId: this.#accountId, tables, noteIds });
  }
}

function ignore(): void {}

/** The device's database, once it is open. It must stay the only store over that connection: two would mix their writes. */
export const deviceDataStore = new SqliteDataStore(getDatabase);

/** The objects that SQLite's reader makes are slow to make and slow to use; of lists it reads only the values. */
function readRows(statement: StatementSync, params: readonly SqlValue[]): SqlRow[] {
  const columns = statement.columns().map(({ name }) => name);
  statement.setReturnArrays(true);
  const rows = statement.all(...params) as unknown as SqlValue[][];
  return rows.map((values) => {
    const row: SqlRow = {};
    for (let index = 0; index < columns.length; index++) {
      row[columns[index] as string] = values[index] as SqlValue;
    }
    return row;
  });
}

/** Integers above 2^53 (inodes) come as bigint; SQLite's reader refuses them unless every integer does. */
function read(statement: StatementSync, run: (statement: StatementSync) => SqlRow | SqlRow[] | undefined) {
  try {
    return run(statement);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ERR_OUT_OF_RANGE') throw error;
  }
  statement.setReadBigInts(true);
  const result = run(statement);
  for (const row of Array.isArray(result) ? result : [result]) {
    for (const [column, value] of Object.entries(row ?? {})) {
      if (typeof value === 'bigint' && Number.isSafeInteger(Number(value)))
        (row as SqlRow)[column] = Number(value);
    }
  }
  return result;
}
