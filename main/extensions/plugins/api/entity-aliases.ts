/*
 * Gives rows small numbers for plugins and turns the numbers back into ids. ofAll looks up the
 * numbers that exist and hands out new ones in a transaction, and resolve goes the other way. Both
 * rely on the stored key, which holds the account beside the id, so each call has to run in the
 * context of the account whose rows it means.
 */
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, write } from '#main/database/store/sql.ts';

export type AliasedEntity = 'folder' | 'lecture_note' | 'note_component';

/**
 * Plugins know notes, their parts and folders by small numbers. A number belongs to a row of one account for good, and
 * names nothing in any other account.
 */
export class EntityAliases {
  readonly #store: DataStore;

  /** The device's: numbers count over all accounts. */
  constructor(store: DataStore) {
    this.#store = store;
  }

  async of(type: AliasedEntity, id: string): Promise<number> {
    return (await this.ofAll(type, [id])).get(id) as number;
  }

  /** New ones in one step: ten thousand single writes take seconds. */
  async ofAll(type: AliasedEntity, ids: readonly string[]): Promise<Map<string, number>> {
    // Repeated ids fall together here, so that the sizes can be compared below and no id gets two
    // numbers.
    const keys = new Map([...new Set(ids)].map((id) => [storedKey(id), id]));
    const aliases = await this.#find(this.#store, type, keys);
    if (aliases.size === keys.size) return aliases;
    return this.#store.writeTransaction(async (transaction) => {
      // Looked up again inside the transaction, since another call may have numbered some of these
      // ids after the first look.
      const known = await this.#find(transaction, type, keys);
      // The highest number is taken per type and not per account. If it is 7, two new ids get 8
      // and 9; in an empty table the first gets 1.
      const last = await readFirst<{ alias: number }>(
        transaction,
        sql`SELECT coalesce(max(integer_alias), 0) AS alias FROM plugin_entity_id_aliases WHERE entity_type = ${type}`,
      );
      let alias = last?.alias ?? 0;
      for (const [key, id] of keys) {
        if (known.has(id)) continue;
        known.set(id, ++alias);
        await write(
          transaction,
          sql`INSERT INTO plugin_entity_id_aliases (entity_type, entity_uuid, integer_alias)
            VALUES (${type}, ${key}, ${alias})`,
        );
      }
      return known;
    });
  }

  async #find(
    store: DataStore,
    type: AliasedEntity,
    keys: ReadonlyMap<string, string>,
  ): Promise<Map<string, number>> {
    // The keys go in as one JSON parameter, however many there are, so the statement stays clear
    // of SQLite's limit on parameters.
    const rows = await readAll<{ key: string; alias: number }>(
      store,
      sql`SELECT entity_uuid AS key, integer_alias AS alias FROM plugin_entity_id_aliases
        WHERE entity_type = ${type} AND entity_uuid IN (SELECT value FROM json_each(${JSON.stringify([...keys.keys()])}))`,
    );
    return new Map(rows.map(({ key, alias }) => [keys.get(key) as string, alias]));
  }

  /** Fails when the number stands for nothing in this account. */
  async resolve(type: AliasedEntity, alias: number): Promise<string> {
    const row = await readFirst<{ key: string }>(
      this.#store,
      sql`SELECT entity_uuid AS key FROM plugin_entity_id_aliases
        WHERE entity_type = ${type} AND integer_alias = ${alias}`,
    );
    // A number that belongs to another account fails with the same error as one that was never
    // given out.
    const id = row && idOf(row.key);
    if (!id) throw new Error(`Plugin ${type} alias ${alias} does not resolve to an entity`);
    return id;
  }

  async resolveOptional(type: AliasedEntity, alias: number | null | undefined): Promise<string | null> {
    return alias === null || alias === undefined ? null : this.resolve(type, alias);
  }
}

/** Null is the device's own store. */
const currentAccount = () => getAccountOperationContext()?.accountId ?? null;

/**
 * For account "a" and id "n1" this is ["a","n1"], and without an account [null,"n1"]. The text is
 * compared as it stands in the database, so another order or spacing would lose the numbers
 * already given.
 */
const storedKey = (id: string) => JSON.stringify([currentAccount(), id]);

/**
 * Keys that aren't such an array name no account, so they resolve to nothing.
 */
function idOf(key: string): string | null {
  if (!key.startsWith('[')) return null;
  const [accountId, id] = JSON.parse(key);
  return accountId === currentAccount() ? id : null;
}
