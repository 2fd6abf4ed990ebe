import * as v from 'valibot';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, write } from '#main/database/store/sql.ts';

/** What a plugin keeps on this device, by keys of its own. */

const keySchema = v.pipe(v.string(), v.minLength(1), v.maxLength(256));
const MOST_VALUE_LETTERS = 1_000_000;

const parseKey = (key: unknown) => v.parse(keySchema, key);

interface StoredValue {
  key: string;
  value_json: string;
}

export async function getStorageValue(store: DataStore, pluginId: string, key: unknown): Promise<unknown> {
  const row = await readFirst<StoredValue>(
    store,
    sql`SELECT key, value_json FROM plugin_storage WHERE plugin_id = ${pluginId} AND key = ${parseKey(key)}`,
  );
  return row ? JSON.parse(row.value_json) : undefined;
}

export async function setStorageValue(
  store: DataStore,
  pluginId: string,
  key: unknown,
  value: unknown,
): Promise<void> {
  const text = JSON.stringify(value);
  if (text === undefined || text.length > MOST_VALUE_LETTERS) {
    throw new Error(`A stored value has to be JSON of at most ${MOST_VALUE_LETTERS} letters`);
  }
  await write(
    store,
    sql`INSERT INTO plugin_storage (plugin_id, key, value_json) VALUES (${pluginId}, ${parseKey(key)}, ${text})
      ON CONFLICT (plugin_id, key) DO UPDATE SET value_json = excluded.value_json`,
  );
}

export async function deleteStorageValue(store: DataStore, pluginId: string, key: unknown): Promise<void> {
  await write(
    store,
    sql`DELETE FROM plugin_storage WHERE plugin_id = ${pluginId} AND key = ${parseKey(key)}`,
  );
}

export async function listStorage(store: DataStore, pluginId: string): Promise<Record<string, unknown>> {
  const rows = await readAll<StoredValue>(
    store,
    sql`SELECT key, value_json FROM plugin_storage WHERE plugin_id = ${pluginId} ORDER BY key`,
  );
  return Object.fromEntries(rows.map(({ key, value_json }) => [key, JSON.parse(value_json)]));
}
