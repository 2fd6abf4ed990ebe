export type SqlValue = null | number | bigint | string | Uint8Array;
export type SqlRow = Record<string, SqlValue>;

export interface WriteResult {
  rowsAffected: number;
}

/**
 * What every repository reads and writes through. The device database, each account's own store and the
 * holder that follows the running account all implement it. SQL takes values only as bound parameters.
 */
export interface DataStore {
  /** The first row, or null. */
  getOptional<Row = SqlRow>(sql: string, params?: readonly SqlValue[]): Promise<Row | null>;
  getAll<Row = SqlRow>(sql: string, params?: readonly SqlValue[]): Promise<Row[]>;
  /** One statement. */
  execute(sql: string, params?: readonly SqlValue[]): Promise<WriteResult>;
  /** One or more statements without parameters. */
  exec(sql: string): Promise<void>;
  /**
   * Runs `work` inside a transaction and commits when it settles well. A nested call joins the open
   * transaction of its own asynchronous flow; writes of other flows wait until it has ended.
   */
  writeTransaction<T>(work: (transaction: DataStore) => T | Promise<T>): Promise<T>;
}
