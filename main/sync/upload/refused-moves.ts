import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readFirst, sql } from '#main/database/store/sql.ts';
import { createDesktopSyncHlc } from '#main/foundation/records/hlc.ts';
import type { SyncTableName } from '#main/foundation/records/table-definitions.ts';
import { CLOCK_DIFFERENCE_MS } from '../constants.ts';
import { type SentHlcs, type SyncUploadOperation, stampPastSentHlcs } from './sent-hlcs.ts';
import { normalizeOperationData, REVISION_FIELDS } from './upload-operations.ts';
import { type RefusedOperation, SyncUploadHttpError } from './upload-reply.ts';

/** What says where a row is, beside its space. */
const PLACE_COLUMNS: Partial<Record<SyncTableName, readonly string[]>> = {
  folders: ['parent_id', 'path'],
  lecture_notes: ['folder_id'],
};

/**
 * Somebody was writing in rows while they were moved to another space here. Their words count, but alone they would stay
 * where they were, apart from the rest of the note.
 */
export class RefusedMoves {
  readonly #store: DataStore;
  readonly #waiting = new Map<string, SyncUploadOperation>();

  constructor(store: DataStore) {
    this.#store = store;
  }

  /** Answers those that it will see to. */
  take(refused: readonly RefusedOperation[]): SyncUploadOperation[] {
    const moves = refused.filter(isOutdatedMove).map(({ operation }) => operation);
    for (const move of moves) this.#waiting.set(`${move.table}\n${move.id}`, move);
    return moves;
  }

  /**
   * Takes the rows along after all, to where they are on this device. Whatever waits of a row behind the given entry of the
   * queue is older than the others' words, and has to be refused first. The stamps are to be kept once the batch is through.
   */
  async moveAgain(
    lastQueueId: number,
    exchange: (operations: readonly SyncUploadOperation[]) => Promise<RefusedOperation[]>,
  ): Promise<SentHlcs> {
    const sent = new Map<string, { operation: SyncUploadOperation; hlc: string }>();
    let left: SyncUploadOperation[] = [];
    for (const [key, move] of this.#waiting) {
      const isBehind = sql`SELECT 1 FROM ps_crud WHERE id > ${lastQueueId} AND data ->> 'id' = ${move.id}`;
      if (await readFirst(this.#store, isBehind)) continue;
      this.#waiting.delete(key);
      left.push(move);
    }
    for (const aheadMs of [0, CLOCK_DIFFERENCE_MS]) {
      const moves: SyncUploadOperation[] = [];
      for (const { table, id } of left) {
        const place = await this.#readPlace(table, id);
        const updated_hlc = createDesktopSyncHlc(new Date(Date.now() + aheadMs));
        if (place) moves.push({ table, id, op: 'patch', opData: { ...place, updated_hlc } });
      }
      if (moves.length === 0) break;
      for (const [row, stamp] of await stampPastSentHlcs(this.#store, moves)) sent.set(row, stamp);
      const refused = await exchange(moves).catch((error) => {
        if (!(error instanceof SyncUploadHttpError) || error.retryable) throw error;
        console.warn('[DesktopSync] Rows stay where they were moved from:', error.message);
        return [];
      });
      left = refused.filter(isOutdatedMove).map(({ operation }) => operation);
    }
    return sent;
  }

  async #readPlace(table: SyncTableName, id: string): Promise<Record<string, unknown> | null> {
    const columns = ['channel_id', ...(PLACE_COLUMNS[table] ?? [])].join(', ');
    const row = await readFirst<Record<string, unknown>>(
      this.#store,
      sql`SELECT ${rawSql(columns)} FROM ${rawSql(table)} WHERE id = ${id}`,
    );
    return row && normalizeOperationData(table, row);
  }
}

/** Not a whole row: it names its space also where nobody has moved it. */
function isOutdatedMove({ operation: { op, table, opData }, reason }: RefusedOperation): boolean {
  const places = ['space_id', ...(PLACE_COLUMNS[table] ?? [])];
  return (
    reason === 'stale_hlc' &&
    op === 'patch' &&
    'space_id' in opData &&
    Object.keys(opData).every((field) => REVISION_FIELDS.has(field) || places.includes(field))
  );
}
