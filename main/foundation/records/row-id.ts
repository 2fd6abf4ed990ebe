import { v7 } from 'uuid';

/**
 * A new version-7 UUID, the id of every row that this program makes. Such ids sort by the time they were made.
 * Migrations pass the time (`msecs`) and a number (`seq`, 0 to 2^32 - 1) so that old rows get ids of their own age
 * and order; different pairs always give different ids.
 */
export function createUuidV7(options?: { msecs?: number; seq?: number }): string {
  return v7(options);
}
