/** The last version of the catalogue, which most starts don't load. */
export const LATEST_MIGRATION_VERSION = 41;
