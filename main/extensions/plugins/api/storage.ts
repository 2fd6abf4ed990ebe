/*
 * Keeps JSON values per plugin in the plugin_storage table. Each query is bound to the pluginId,
 * so equal keys of two plugins don't meet. Keys arrive unchecked and go through parseKey before
 * they reach a query, and values are turned into JSON on writing and parsed on reading. Writing
 * also holds the plugin to its quota.
 */
import * as v from 'valibot';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, write } from '#main/database/store/sql.ts';

/** What a plugin keeps on this device, by keys of its own. */

const keySchema = v.pipe(v.string(), v.minLength(1), v.maxLength(256));
/**
 * Counted in string length, not bytes: a million letters "é" pass here but weigh two million bytes
 * in the quota.
 */
const MOST_VALUE_LETTERS = 1_000_000;
/** Of all values together. */
export const MOST_STORED_BYTES = 50_000_000;
/** What each value takes besides: its key, and its place in the table. */
const ROW_BYTES = 256;

const parseKey = (key: unknown) => v.parse(keySchema, key);

interface StoredValue {
  key: string;
  value_json: string;
}

/**
 * Undefined means that there is no such key; a stored null comes back as null.
 */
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
  // JSON.stringify gives undefined for undefined itself or a function, which can't be stored.
  if (text === undefined || text.length > MOST_VALUE_LETTERS) {
    throw new Error(`A stored value has to be JSON of at most ${MOST_VALUE_LETTERS} letters`);
  }
  const name = parseKey(key);
  // A value goes in if it, its 256 extra bytes and the plugin's other rows stay within the quota.
  // With 49,999,000 taken by others, 700 bytes fit (49,999,956) and 800 don't (50,000,056).
  // Failing that, it may still replace a value at least as large. The key's old row is left out of
  // the sum, since it is about to be replaced.
  const bytes = Buffer.byteLength(text);
  // In one statement, since others may be written at the same time. Whoever has too much may still store less.
  const { rowsAffected } = await write(
    store,
    sql`INSERT INTO plugin_storage (plugin_id, key, value_json) SELECT ${pluginId}, ${name}, ${text}
      WHERE ${bytes + ROW_BYTES} + (SELECT total(octet_length(value_json) + ${ROW_BYTES}) FROM plugin_storage
          WHERE plugin_id = ${pluginId} AND key <> ${name}) <= ${MOST_STORED_BYTES}
        OR ${bytes} <= (SELECT octet_length(value_json) FROM plugin_storage
          WHERE plugin_id = ${pluginId} AND key = ${name})
      ON CONFLICT (plugin_id, key) DO UPDATE SET value_json = excluded.value_json`,
  );
  // No row changed means that neither condition held; an earlier value under the key is still
  // there.
  if (rowsAffected === 0) throw new Error(`A plugin may store at most ${MOST_STORED_BYTES / 1_000_000} MB`);
}

/**
 * Deleting a key that isn't there succeeds quietly.
 */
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
