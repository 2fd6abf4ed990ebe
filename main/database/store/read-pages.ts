import { setImmediate as letOthersWork } from 'node:timers/promises';
import type { DataStore } from './data-store.ts';
import { readAll, type SqlFragment, sql } from './sql.ts';

/** Rows with long texts lie far apart in the file: so many take some milliseconds. */
const PAGE = 2000;

/**
 * For rows between long texts, and columns behind one, such as the times of changes: all of the text is gone through for
 * each.
 */
export const BEHIND_TEXTS = 200;

/**
 * Reads very many rows without holding up the core: others have their turn after every page. `select` ends with its
 * conditions, and names the column `id`.
 */
export async function* readPages<Row extends { id: string }>(
  store: DataStore,
  select: SqlFragment,
  pageSize: number = PAGE,
): AsyncGenerator<Row[]> {
  let last = '';
  for (;;) {
    const rows = await readAll<Row>(store, sql`${select} AND id > ${last} ORDER BY id LIMIT ${pageSize}`);
    yield rows;
    const end = rows.at(-1);
    if (!end || rows.length < pageSize) return;
    last = end.id;
    await letOthersWork();
  }
}
