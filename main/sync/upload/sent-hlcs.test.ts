/*
 * Checks stamping and recording together against an in-memory SQLite store: each round stamps its
 * changes, then records the result, so later rounds are measured against what earlier ones stored.
 */
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { SqliteDataStore } from '#main/database/store/sqlite-data-store.ts';
import { recordSentHlcs, type SyncUploadOperation, stampPastSentHlcs } from './sent-hlcs.ts';

/**
 * Stamps are compared as strings, so minute and counter must each stay a single digit.
 */
const stamp = (minute: number, counter = 0) => `2025-03-04T05:0${minute}:00.000Z-000${counter}`;

function change(
  id: string,
  hlc: string | undefined,
  op: SyncUploadOperation['op'] = 'patch',
): SyncUploadOperation {
  return { id, op, table: 'folders', opData: hlc === undefined ? {} : { updated_hlc: hlc } };
}

test('what is sent for a row always carries a higher stamp than before', async () => {
  const database = new DatabaseSync(':memory:');
  const store = new SqliteDataStore(() => database);
  async function send(...operations: SyncUploadOperation[]) {
    const sent = await stampPastSentHlcs(store, operations);
    await recordSentHlcs(store, sent);
    return operations.map(({ opData }) => opData.updated_hlc);
  }

  // The second change of a meets the first one's stamp within the batch, before anything is
  // stored; b counts separately.
  expect(await send(change('a', stamp(5)), change('a', stamp(5)), change('b', stamp(5)))).toEqual([
    stamp(5),
    stamp(5, 1),
    stamp(5),
  ]);
  // The clock went back, then forward.
  expect(await send(change('a', stamp(1)))).toEqual([stamp(5, 2)]);
  expect(await send(change('a', stamp(7)))).toEqual([stamp(7)]);
  // Deletions and changes without a stamp are passed over and not recorded, so b stays at minute 5
  // below.
  expect(await send(change('b', stamp(1), 'delete'), change('c', undefined))).toEqual([stamp(1), undefined]);

  await recordSentHlcs(store, new Map([['a', { operation: change('a', ''), hlc: stamp(2) }]]));
  expect(await store.getAll('SELECT row_id, hlc FROM desktop_sync_sent_hlc ORDER BY row_id')).toEqual([
    { row_id: 'a', hlc: stamp(7) },
    { row_id: 'b', hlc: stamp(5) },
  ]);
});
