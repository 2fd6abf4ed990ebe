import { getAccountOperationContext } from '../operation-context.ts';
import type { DataStore, SqlRow, SqlValue, WriteResult } from './data-store.ts';
import { deviceDataStore } from './sqlite-data-store.ts';

/**
 * The store that repositories hold: each call goes to the store of the account that is running, or to `backing`
 * outside any account.
 */
export class SwappableDataStore implements DataStore {
  #backing: DataStore;

  constructor(backing: DataStore) {
    this.#backing = backing;
  }

  get current(): DataStore {
    return getAccountOperationContext()?.dataStore ?? this.#backing;
  }

  use(next: DataStore): void {
    this.#backing = next;
  }

  getOptional<Row = SqlRow>(sql: string, params?: readonly SqlValue[]): Promise<Row | null> {
    return this.current.getOptional<Row>(sql, params);
  }

  getAll<Row = SqlRow>(sql: string, params?: readonly SqlValue[]): Promise<Row[]> {
    return this.current.getAll<Row>(sql, params);
  }

  execute(sql: string, params?: readonly SqlValue[]): Promise<WriteResult> {
    return this.current.execute(sql, params);
  }

  exec(sql: string): Promise<void> {
    return this.current.exec(sql);
  }

  writeTransaction<T>(work: (transaction: DataStore) => T | Promise<T>): Promise<T> {
    return this.current.writeTransaction(work);
  }
}

let shared: SwappableDataStore | null = null;

/** The one store of the core. It needs the open database only when it runs SQL. */
export function getDataStore(): SwappableDataStore {
  shared ??= new SwappableDataStore(deviceDataStore);
  return shared;
}

export function setDataStore(store: DataStore): void {
  getDataStore().use(store);
}

/** The store in use at this moment, for work that outlives the running account operation. */
export function captureDataStore(): DataStore {
  return getDataStore().current;
}
