import { createHash } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { Worker } from 'node:worker_threads';
import { type LockContext, PowerSyncDatabase, type Schema, type WorkerOpener } from '@powersync/node';
import { accountNotesPlace } from '#main/database/account-database.ts';
import { isUpToDate, markUpToDate } from '#main/database/schema/schema-stamp.ts';
import { connectDatabase } from '#main/database/store/connection.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { copyLostNotes } from '#main/database/store/lost-file.ts';
import type { SyncTableName } from '#main/foundation/records/table-definitions.ts';
import { networkThatEndsSilence } from '#platform/network/system-network.ts';
import { SYNC_SILENCE_MS } from '../constants.ts';
import {
  buildRawTableCrudTriggerStatements,
  createDesktopSyncStoreSchema,
  engineTriggers,
} from './engine-schema.ts';
import { PowerSyncDataStore, type StoreOwner } from './power-sync-data-store.ts';
import { passOverSignsOfLife } from './signs-of-life.ts';
import { READ_META, SET_META } from './store-meta.ts';
import { fingerprintAdditions, prepareDesktopSyncStoreSchema } from './store-preparation.ts';
import { engineLogger } from './store-trace.ts';
import { WAITING_CHANGES_INDEX, writerTriggers } from './writer-triggers.ts';

/** The program reads through a connection of its own; this one is for the engine. Each is a thread. */
const READ_WORKERS = 1;
/** How long a statement waits while another connection writes: a copy being made, a second program. */
const LOCK_TIMEOUT_MS = 5000;

export interface StoreOptions {
  /** Whole. The engine keeps one lock for each name, so two stores must never have the same. */
  readonly storePath: string;
  /** Null while no cloud is set: the store is bound later. */
  readonly backendFingerprint: string | null;
  readonly owner: StoreOwner;
  /** Absent: the engine's own worker. */
  readonly openWorker?: WorkerOpener;
}

export interface DesktopSyncStore {
  readonly storePath: string;
  readonly database: PowerSyncDatabase;
  readonly schema: Schema;
  readonly dataStore: PowerSyncDataStore;
  /** Deletes rows in one transaction without having them deleted in the cloud. */
  withoutDeleteTriggers<T>(
    tables: readonly SyncTableName[],
    work: (transaction: DataStore) => Promise<T>,
  ): Promise<T>;
  /** After the writes asked for until then. */
  close(): Promise<void>;
}

/** Opens the notes of an account in the sync engine, and makes the file when it isn't there. */
export async function openDesktopSyncStore(options: StoreOptions): Promise<DesktopSyncStore> {
  const { storePath, backendFingerprint, owner, openWorker } = options;
  const schema = createDesktopSyncStoreSchema();
  await prepareDesktopSyncStoreSchema(storePath, backendFingerprint, schema);
  const reader = connectDatabase(storePath);
  // The engine would wait for ever for a thread that has died.
  const { promise: threadFailure, reject: failThread } = Promise.withResolvers<never>();
  const threads: Worker[] = [];
  const startWorker: WorkerOpener = (...args) => {
    const worker = openWorker ? openWorker(...args) : new Worker(...args);
    worker.once('error', failThread);
    threads.push(worker);
    return worker;
  };
  const database = new PowerSyncDatabase({
    schema,
    logger: engineLogger,
    database: {
      dbFilename: storePath,
      implementation: { type: 'node:sqlite' },
      readWorkerCount: READ_WORKERS,
      initializeConnection,
      openWorker: startWorker,
    },
    remoteOptions: { dispatcher: networkThatEndsSilence(SYNC_SILENCE_MS) },
  });
  passOverSignsOfLife(database);
  try {
    await Promise.race([database.waitForReady(), threadFailure]);
    threadFailure.catch(() => {});
    await database.writeLock(async (connection) => {
      // The engine turns them on. Some of our triggers write to their own table, and would never end.
      await connection.executeRaw('PRAGMA recursive_triggers = OFF');
      await installTriggers(connection, schema);
      for (const statement of [WAITING_CHANGES_INDEX, ...writerTriggers(reader)]) {
        await connection.executeRaw(statement);
      }
    });
    await replayChangedRawSchema(database, schema);
    await keepStamp(database, reader);
  } catch (error) {
    reader.close();
    // One that isn't ready would be waited for.
    if (database.ready) await database.close().catch(() => {});
    else await Promise.all(threads.map((thread) => thread.terminate()));
    throw error;
  }

  const dataStore = new PowerSyncDataStore(database, reader, owner);
  const endCopying = copyLostNotes(accountNotesPlace(storePath), reader, () => dataStore.lastWriteAt);
  return {
    storePath,
    database,
    schema,
    dataStore,
    async withoutDeleteTriggers(tables, work) {
      const names = new Set(tables.map((table) => `${table}_delete`));
      const triggers = buildRawTableCrudTriggerStatements(schema).filter(({ name }) => names.has(name));
      const result = await dataStore.writeTransaction(async (transaction) => {
        for (const { name } of triggers) await transaction.exec(`DROP TRIGGER IF EXISTS ${name}`);
        const done = await work(transaction);
        for (const { sql, params } of triggers) await transaction.getAll(sql, params);
        return done;
      });
      await keepStamp(database, reader);
      return result;
    },
    async close() {
      await dataStore.writesSettled();
      await endCopying();
      dataStore.close();
      await database.close();
      reader.close();
    },
  };
}

/** The schema is as it should be, though a trigger was made; else the next start would look through all of it. */
async function keepStamp(database: PowerSyncDatabase, reader: DatabaseSync): Promise<void> {
  // Nobody else writes meanwhile: this thread would wait for somebody who waits for it.
  await database.writeLock(async () => {
    reader.exec('PRAGMA query_only = OFF');
    if (!isUpToDate(reader)) markUpToDate(reader);
    reader.exec('PRAGMA query_only = ON');
  });
}

/**
 * Rows come down in the order in which they changed, not parents before their children, and some are older than sync. A
 * key or a condition that refused one of them would hold up all the others: the cloud's word counts.
 */
async function initializeConnection(connection: LockContext, isWriter: boolean): Promise<void> {
  const settings = ['foreign_keys = OFF', `busy_timeout = ${LOCK_TIMEOUT_MS}`];
  if (isWriter) settings.push('synchronous = FULL', 'ignore_check_constraints = ON', 'temp_store = MEMORY');
  for (const setting of settings) await connection.executeRaw(`PRAGMA ${setting}`);
}

/** Those that stand are of today's form: preparation has dropped all others. */
async function installTriggers(connection: LockContext, schema: Schema): Promise<void> {
  const { rawRows } = await connection.executeRaw("SELECT name FROM sqlite_schema WHERE type = 'trigger'");
  const existing = new Set(rawRows.map(([name]) => name));
  const missing = engineTriggers(schema).filter(({ name }) => !existing.has(name));
  if (missing.length === 0) return;
  await connection.executeRaw('BEGIN IMMEDIATE');
  for (const { sql, params = [] } of missing) await connection.executeRaw(sql, [...params]);
  await connection.executeRaw(SET_META, ['additions_fingerprint', fingerprintAdditions(schema)]);
  await connection.executeRaw('COMMIT');
}

/** When the engine writes our tables in another way than before, it writes all that it has downloaded once more. */
async function replayChangedRawSchema(database: PowerSyncDatabase, schema: Schema): Promise<void> {
  const fingerprint = createHash('sha256').update(JSON.stringify(schema)).digest('hex');
  await database.writeTransaction(async (transaction) => {
    const known = await transaction.getOptional<{ value: string }>(READ_META, ['raw_schema_fingerprint']);
    if (known?.value === fingerprint) return;
    await transaction.execute('SELECT powersync_trigger_resync(1)');
    await transaction.execute(SET_META, ['raw_schema_fingerprint', fingerprint]);
  });
}
