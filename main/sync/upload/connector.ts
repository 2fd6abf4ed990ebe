import type {
  CrudBatch,
  PowerSyncBackendConnector,
  PowerSyncCredentials,
  PowerSyncDatabase,
} from '@powersync/node';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readFirst, sql, write } from '#main/database/store/sql.ts';
import { captureErrorOncePerWindow } from '#main/telemetry/error-reports.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { syncApiAddress } from '../configuration.ts';
import {
  SYNC_AUTH_TIMEOUT_MS,
  SYNC_UPLOAD_BATCH_LIMIT,
  SYNC_UPLOAD_TARGET_BATCH_BYTES,
} from '../constants.ts';
import { recordArrivingRows } from './arriving-rows.ts';
import { RefusedMoves } from './refused-moves.ts';
import { recordSentHlcs, type SyncUploadOperation, stampPastSentHlcs } from './sent-hlcs.ts';
import {
  dropJoinedTexts,
  dropWritesBeforeWhole,
  findRepeatedRows,
  preserveUnappliedWrites,
} from './unapplied-writes.ts';
import {
  createSyncUploadOperation,
  ensureOperationUpdatedHlc,
  ensureTextOfDocument,
  filterSpaceOnlyOperations,
  isMetadataOnlyPatch,
} from './upload-operations.ts';
import {
  type RefusedOperation,
  readRefusedOperations,
  readSyncUploadResponse,
  SyncUploadHttpError,
} from './upload-reply.ts';
import { DesktopSyncUploadRetry } from './upload-retry.ts';

type Account = Pick<AuthService, 'isAuthenticated' | 'authenticatedFetch'>;

interface QueuedOperation {
  readonly operation: SyncUploadOperation;
  readonly queueId: number;
}

interface ConnectorOptions {
  readonly auth: Account;
  readonly store: DataStore;
  /** Asked before each batch. */
  isPersonalSyncEnabled?(): boolean;
  /** The cloud has had all rows before; what was changed since is queued, or held back, beside them. */
  hasSentAll?(): boolean;
  onBatchAcknowledged?(): void;
}

/** Between one account's store and the cloud: lets the engine in, and sends what it has queued. */
export class OrvoPowerSyncConnector implements PowerSyncBackendConnector {
  readonly #options: ConnectorOptions;
  readonly #retry = new DesktopSyncUploadRetry();
  #abort = new AbortController();
  #inFlight: Promise<void> | null = null;
  /** How many more changes may go into the archive before the cloud has to take another one. */
  #refusalsBelieved = 0;
  readonly #refusedMoves: RefusedMoves;
  /** All that waited when the uploads were blocked. */
  #blockedThrough = 0;

  constructor(options: ConnectorOptions) {
    this.#options = options;
    this.#refusedMoves = new RefusedMoves(options.store);
  }

  async fetchCredentials(): Promise<PowerSyncCredentials | null> {
    const { auth } = this.#options;
    if (!auth.isAuthenticated()) return null;
    const response = await auth.authenticatedFetch(
      syncApiAddress('/sync/auth/token'),
      { method: 'POST', body: '{}', signal: this.#abort.signal },
      { timeoutMs: SYNC_AUTH_TIMEOUT_MS, includesBody: true },
    );
    const body = await response.text();
    if (!response.ok)
      throw new Error(`Failed to fetch PowerSync credentials: HTTP ${response.status} ${body}`);
    const {
      endpoint,
      token,
      expires_at: expiresAt,
    } = parseJsonObject(body, 'PowerSync credentials response');
    if (typeof endpoint !== 'string' || typeof token !== 'string') {
      throw new Error('PowerSync credentials response is missing endpoint or token');
    }
    return { endpoint, token, ...(typeof expiresAt === 'string' && { expiresAt: new Date(expiresAt) }) };
  }

  /** Sends one batch. Called again by the engine for as long as anything is queued. */
  uploadData(database: PowerSyncDatabase): Promise<void> {
    this.#inFlight ??= this.#attempt(database).finally(() => {
      this.#inFlight = null;
    });
    return this.#inFlight;
  }

  /** So that closing the store needn't wait for a slow line. What was on its way is sent again next time. */
  abortInFlight(): void {
    this.#abort.abort(new DOMException('The store is closing', 'AbortError'));
    this.#abort = new AbortController();
  }

  resetUploadRetry(): void {
    this.#retry.reset();
  }

  async #attempt(database: PowerSyncDatabase): Promise<void> {
    const { signal } = this.#abort;
    // What was written since may get through, and show that it isn't the cloud that refuses everything.
    if (this.#retry.isBlocked && (await this.#newestQueueId()) > this.#blockedThrough) this.#retry.reset();
    this.#retry.assertReady();
    try {
      await this.#uploadInParts(database, signal);
      this.#retry.reset();
    } catch (error) {
      this.#retry.failed(error);
      if (this.#retry.isBlocked) this.#blockedThrough = await this.#newestQueueId();
      throw error;
    }
  }

  /**
   * A batch that is refused for good is sent again in smaller parts: nothing comes down while anything is queued, so one
   * change that the cloud won't have would cut this device off. Refused alone while others get through, it goes into the
   * archive, where the user finds it.
   */
  async #uploadInParts(database: PowerSyncDatabase, signal: AbortSignal): Promise<void> {
    let limit = await this.#countFitting();
    let isRefused = false;
    for (;;) {
      const batch = limit > 0 ? await database.getCrudBatch(limit) : null;
      signal.throwIfAborted();
      if (!batch) return;
      try {
        await this.#uploadBatch(batch, signal);
        // What it took before it refused anything says nothing of how it is then.
        this.#refusalsBelieved = isRefused ? REFUSALS_BELIEVED : 0;
        return;
      } catch (error) {
        if (!(error instanceof SyncUploadHttpError) || error.retryable) throw error;
        isRefused = true;
        if (batch.crud.length > 1) {
          limit = Math.floor(batch.crud.length / 2);
          continue;
        }
        // Too large is about the change itself, whatever happens to others.
        if (error.status !== 413) {
          if (this.#refusalsBelieved === 0) {
            if (!(await this.#doOthersPass(batch, signal))) throw error;
            this.#refusalsBelieved = REFUSALS_BELIEVED;
          }
          this.#refusalsBelieved -= 1;
        }
        await this.#giveUp(batch);
        return;
      }
    }
  }

  /** As many of the oldest entries as a request may hold, and at least one. Measured without reading them. */
  async #countFitting(): Promise<number> {
    const row = await readFirst<{ waiting: number; fitting: number }>(
      this.#options.store,
      sql`SELECT count(*) AS waiting, count(*) FILTER (WHERE total <= ${SYNC_UPLOAD_TARGET_BATCH_BYTES}) AS fitting
        FROM (SELECT sum(octet_length(data)) OVER (ORDER BY id) AS total
          FROM (SELECT id, data FROM ps_crud ORDER BY id LIMIT ${SYNC_UPLOAD_BATCH_LIMIT}))`,
    );
    return row ? Math.min(row.waiting, Math.max(1, row.fitting)) : 0;
  }

  async #newestQueueId(): Promise<number> {
    const row = await readFirst<{ id: number | null }>(
      this.#options.store,
      sql`SELECT max(id) AS id FROM ps_crud`,
    );
    return row?.id ?? 0;
  }

  async #uploadBatch(batch: CrudBatch, signal: AbortSignal): Promise<void> {
    const { store, onBatchAcknowledged } = this.#options;
    const queued = batch.crud.map((entry) => ({
      operation: createSyncUploadOperation(entry),
      queueId: entry.clientId,
    }));
    const { kept, heldBack } = await this.#sort(queued);
    await preserveUnappliedWrites(
      store,
      heldBack.map((one) => ({
        ...one,
        reason: hasId(one.operation) ? 'personal_sync_disabled' : 'invalid_row_identity',
      })),
    );
    if (kept.length > 0) await this.#keepRows(await this.#send(kept, signal, queued));
    else signal.throwIfAborted();
    const moved = await this.#refusedMoves.moveAgain(batch.crud.at(-1)?.clientId ?? 0, (moves) =>
      this.#exchange(moves, signal),
    );
    await this.#acknowledge(batch, queued, kept);
    await recordSentHlcs(store, moved);
    if (kept.length > 0) onBatchAcknowledged?.();
  }

  /**
   * What goes up, and what is kept here in the archive. Neither: changes that say nothing but when they were made, and
   * deletions of nothing.
   */
  async #sort(
    queued: readonly QueuedOperation[],
  ): Promise<{ kept: SyncUploadOperation[]; heldBack: QueuedOperation[] }> {
    const { store, isPersonalSyncEnabled } = this.#options;
    const isPersonalEnabled = isPersonalSyncEnabled?.() ?? true;
    const changes = queued.filter(
      ({ operation }) => !isMetadataOnlyPatch(operation) && (operation.op !== 'delete' || hasId(operation)),
    );
    for (const { operation } of changes) if (!hasId(operation)) reportMissingId(operation);
    let kept = changes.map(({ operation }) => operation).filter(hasId);
    for (const operation of kept) {
      await ensureOperationUpdatedHlc(store, operation);
      await ensureTextOfDocument(store, operation);
    }
    if (!isPersonalEnabled) kept = await filterSpaceOnlyOperations(store, kept);
    return { kept, heldBack: changes.filter(({ operation }) => !kept.includes(operation)) };
  }

  async #send(
    operations: readonly SyncUploadOperation[],
    signal: AbortSignal,
    queued: readonly QueuedOperation[],
  ): Promise<SyncUploadOperation[]> {
    const { store } = this.#options;
    // Before it is known whether they arrive: an answer can get lost, and what is sent next must be newer all the same.
    await recordSentHlcs(store, await stampPastSentHlcs(store, operations));
    const refused = await this.#exchange(operations, signal);
    const moves = this.#refusedMoves.take(refused);
    const repeated = this.#options.hasSentAll?.() ? await findRepeatedRows(store, refused) : [];
    const lost = refused.filter(
      ({ operation, reason }) =>
        // Both sides have deleted it.
        (reason !== 'tombstone_exists' || !operation.opData.deleted_at) &&
        !repeated.includes(operation) &&
        !moves.includes(operation),
    );
    const queueIdOf = (operation: SyncUploadOperation) =>
      queued.find((one) => one.operation === operation)?.queueId ?? null;
    await preserveUnappliedWrites(
      store,
      lost.map(({ operation, reason }) => ({ operation, reason, queueId: queueIdOf(operation) })),
    );
    const accepted = operations.filter((operation) => !refused.some((one) => one.operation === operation));
    await recordArrivingRows(store, accepted);
    // In the same answer, too, the last one may have got through and hold all that was refused before.
    for (const operation of accepted) {
      if (operation.op === 'put') await dropWritesBeforeWhole(store, operation);
      else await dropJoinedTexts(store, operation);
    }
    return lost.filter(({ reason }) => !CLOUD_KNOWS_BETTER.has(reason)).map(({ operation }) => operation);
  }

  /** Answers what the cloud didn't take. */
  async #exchange(
    operations: readonly SyncUploadOperation[],
    signal: AbortSignal,
  ): Promise<RefusedOperation[]> {
    const { auth } = this.#options;
    const { response, body } = await readSyncUploadResponse(
      (requestSignal) =>
        auth.authenticatedFetch(
          syncApiAddress('/sync/upload-data'),
          { method: 'POST', body: JSON.stringify({ batch: operations }), signal: requestSignal },
          { timeoutMs: 0 },
        ),
      signal,
    );
    if (!response.ok) throw new SyncUploadHttpError(response, body);
    return readRefusedOperations(parseJsonObject(body, 'PowerSync upload response'), operations);
  }

  /**
   * The engine takes a change that was acknowledged but never comes back down for one that the cloud has undone, and
   * removes or resets the row. Of rows that didn't go up at all it must know nothing.
   */
  async #acknowledge(
    batch: CrudBatch,
    queued: readonly QueuedOperation[],
    kept: readonly SyncUploadOperation[],
  ): Promise<void> {
    const sentRows = new Set(kept.map(rowKey));
    const isPersonalEnabled = this.#options.isPersonalSyncEnabled?.() ?? true;
    const unsent = queued.map(({ operation }) => operation).filter((one) => !sentRows.has(rowKey(one)));
    // What became of a team's rows only the cloud knows.
    const inSpaces = await filterSpaceOnlyOperations(this.#options.store, unsent);
    const personal = unsent.filter((one) => !inSpaces.includes(one));
    const isSynced = (operation: SyncUploadOperation) => isPersonalEnabled && hasId(operation);
    await this.#forgetChanges(personal.filter((one) => !isSynced(one)));
    // Of these only the revision is news: the cloud's may take its place, but not the row's absence there.
    await this.#forgetChanges(personal.filter(isSynced), UNKNOWN_TO_CLOUD);
    await batch.complete();
  }

  /**
   * What the cloud won't have of the user's own notes stays as it was written here. In team spaces, where others decide
   * who may write, the engine goes back to what the cloud has; and what can't be deleted there comes back.
   */
  async #keepRows(refused: readonly SyncUploadOperation[]): Promise<void> {
    const inSpaces = await filterSpaceOnlyOperations(this.#options.store, refused);
    await this.#forgetChanges(refused.filter((one) => one.op !== 'delete' && !inSpaces.includes(one)));
  }

  /** The engine then leaves these rows alone, until the cloud has something new about them. */
  async #forgetChanges(operations: readonly SyncUploadOperation[], condition = sql`1`): Promise<void> {
    if (operations.length === 0) return;
    const rows = JSON.stringify(operations.map(({ table, id }) => [table, id]));
    await write(
      this.#options.store,
      sql`DELETE FROM ps_updated_rows WHERE (row_type, row_id) IN (
        SELECT value ->> 0, value ->> 1 FROM json_each(${rows})) AND ${condition}`,
    );
  }

  /** Sends some of the changes behind a refused one, each alone. They stay queued, and the cloud knows them then. */
  async #doOthersPass({ crud: [refused] }: CrudBatch, signal: AbortSignal): Promise<boolean> {
    const others = await this.#options.store.getAll<{ id: number; data: string }>(
      `SELECT id, data FROM ps_crud WHERE id > ? AND data ->> 'id' <> ? ORDER BY id LIMIT ?`,
      [refused?.clientId ?? 0, refused?.id ?? '', PROBES],
    );
    for (const { id, data } of others) {
      const { op, type, id: rowId, data: opData } = JSON.parse(data);
      const operation = createSyncUploadOperation({ op, table: type, id: rowId, opData });
      const queued = [{ operation, queueId: id }];
      const { kept } = await this.#sort(queued);
      if (kept.length === 0) continue;
      try {
        await this.#send(kept, signal, queued);
        return true;
      } catch (error) {
        if (!(error instanceof SyncUploadHttpError) || error.retryable) throw error;
      }
    }
    return false;
  }

  async #giveUp(batch: CrudBatch): Promise<void> {
    const [entry] = batch.crud;
    if (!entry) return;
    const operation = createSyncUploadOperation(entry);
    console.warn(`[DesktopSync] The cloud refuses a change of ${operation.table}; it is kept in the archive`);
    await preserveUnappliedWrites(this.#options.store, [
      { operation, reason: 'server_rejected', queueId: entry.clientId },
    ]);
    await this.#keepRows([operation]);
    await batch.complete();
  }
}

/** A cloud that suddenly refuses everything must not empty the whole queue into the archive. */
const REFUSALS_BELIEVED = 20;

/** Changes that are tried beside a refused one. */
const PROBES = 5;

/** It has a newer version of the row, or has deleted it. */
const CLOUD_KNOWS_BETTER: ReadonlySet<string> = new Set(['stale_hlc', 'tombstone_exists']);

/** It has never sent the row down. */
const UNKNOWN_TO_CLOUD = sql`NOT EXISTS (SELECT 1 FROM ps_oplog
  WHERE ps_oplog.row_type = ps_updated_rows.row_type AND ps_oplog.row_id = ps_updated_rows.row_id)`;

const hasId = ({ id }: SyncUploadOperation) => typeof id === 'string' && id.trim() !== '';
const rowKey = ({ table, id }: SyncUploadOperation) => `${table}\n${id}`;

function reportMissingId({ table }: SyncUploadOperation): void {
  console.warn(
    `[DesktopSync] Skipping an unsyncable upload op with no id (table=${table}); that row is likely corrupt local data and cannot sync.`,
  );
  captureErrorOncePerWindow(
    `desktop-sync-corrupt-upload-op:${table}`,
    new Error('[DesktopSync] Unsyncable upload operation'),
    { operation: 'desktop_sync_upload', reason: 'missing_id', sync_table: table },
  );
}

export function parseJsonObject(text: string, label: string): Record<string, unknown> {
  const value = parsePlainObject(text);
  if (!value) throw new Error(`${label} is not a JSON object`);
  return value;
}
