import * as v from 'valibot';

/** Of a bundle's manifest, and of the journal of what was moved into it. */
export const RECOVERY_FORMAT_VERSION = 1;

export const bundleSchema = v.object({
  directory: v.string(),
  manifestPath: v.string(),
  appDatabaseBackupPath: v.string(),
  storeDatabaseBackupPath: v.nullable(v.string()),
  claimSnapshotPath: v.string(),
});
/** All paths are absolute; without a store of the profile there is no copy of it. */
export type DesktopSyncRecoveryBundle = v.InferOutput<typeof bundleSchema>;
