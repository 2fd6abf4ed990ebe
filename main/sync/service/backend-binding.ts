/*
 * Compares the fingerprint of the expected cloud with those noted in the claim and in the store.
 * If they agree, the caller goes on. If not, a recovery bundle is made first and then an error is
 * thrown that carries the mismatch and either the bundle or the reason why there is none.
 */
import path from 'node:path';
import { isDamage } from '#main/database/copies/damage.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import { finishRestore } from '#main/database/start/backups.ts';
import { isPristineClaim } from '../claim/claim-state.ts';
import {
  createDesktopSyncRecoveryBundle,
  DesktopSyncRecoveryRequiredError,
} from '../recovery/recovery-bundle.ts';
import { DesktopSyncBackendMismatchError } from '../store/backend-mismatch.ts';
import { readDesktopSyncStoreBackendFingerprint } from '../store/store-meta.ts';
import { getErrorMessage } from '../upload/sync-errors.ts';
import type { SyncProfile } from './profile.ts';

/** Stops before the engine sees notes of another cloud, and has copies made of all that is there. */
export async function assertBackendBindingIsSafe(
  { claims, options }: SyncProfile,
  backendFingerprint: string,
): Promise<void> {
  const { storePath, appVersion } = options;
  const claim = claims.read();
  // A copy may wait to take the place of damaged notes.
  finishRestore(storePath);
  // Read only after a waiting restore is finished, so that the fingerprint is that of the notes
  // which will be opened.
  let ofStore: string | null;
  try {
    ofStore = readDesktopSyncStoreBackendFingerprint(storePath);
  } catch (error) {
    // Whoever opens them helps, and looks again.
    if (isDamage(error)) return;
    throw error;
  }
  const mismatch = findMismatch(backendFingerprint, claim, ofStore);
  if (!mismatch) return;
  const { dbPath: appDbPath } = getDatabasePaths();
  const request = { appDbPath, appVersion, claim, dbLocation: path.dirname(storePath), mismatch, storePath };
  let outcome: ConstructorParameters<typeof DesktopSyncRecoveryRequiredError>[1];
  try {
    outcome = { bundle: await createDesktopSyncRecoveryBundle(request) };
  } catch (error) {
    // A failed copy doesn't let the caller go on: the same error is thrown, with the message in
    // place of the bundle.
    console.error('[DesktopSync] The notes of another cloud could not be copied:', error);
    outcome = { backupError: getErrorMessage(error) };
  }
  throw new DesktopSyncRecoveryRequiredError(mismatch, outcome);
}

/**
 * The claim is looked at before the store, and null there means that no cloud was noted. With
 * claim 'A', store 'B' and expected 'A', the result is a 'store' mismatch.
 */
function findMismatch(
  expected: string,
  claim: Parameters<typeof isPristineClaim>[0],
  ofStore: string | null,
): DesktopSyncBackendMismatchError | null {
  const ofClaim = claim.backendFingerprint;
  if (ofClaim !== null && ofClaim !== expected)
    return new DesktopSyncBackendMismatchError('claim', expected, ofClaim);
  if (ofStore !== null && ofStore !== expected)
    return new DesktopSyncBackendMismatchError('store', expected, ofStore);
  // Without any fingerprint only a pristine claim may pass. Otherwise nobody can tell which cloud
  // the notes belong to.
  const isUnknown = ofClaim === null && ofStore === null && !isPristineClaim(claim);
  return isUnknown ? new DesktopSyncBackendMismatchError('legacy_unbound', expected, null) : null;
}
