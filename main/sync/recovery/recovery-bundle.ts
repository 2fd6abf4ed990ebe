/*
 * Copies the app database, the store's database if there is one, and the claim into a new folder,
 * checks the databases, and writes a manifest with digests of the copies. A state file for each
 * store remembers the last bundle together with a signature of its sources, so a later call with
 * nothing changed gets that bundle back. Once a recovery has left a journal for the bundle, a
 * changed signature no longer rules it out: it is taken up again if it fits the situation and is
 * whole, and errors are thrown where that can't be verified.
 */
import { hash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import * as v from 'valibot';
import type { DesktopSyncClaimState } from '#bridge/contract/desktop-sync.ts';
import type { DesktopSyncBackendMismatchError } from '../store/backend-mismatch.ts';
import { bundleSchema, type DesktopSyncRecoveryBundle, RECOVERY_FORMAT_VERSION } from './bundle-record.ts';
import {
  backupAndVerifySqlite,
  sha256File,
  verifySqliteBackup,
  writeJsonFileAtomically,
} from './durable-files.ts';
import { actionJournalPath, readRecoveryAction } from './store-quarantine.ts';

/**
 * Copies of all that a profile holds, made before notes of another cloud are put aside. Nothing here ever deletes one; the
 * user may, once he has all that he needs.
 */

const RECOVERY_STATE_FILENAME = 'desktop-sync-recovery.json';

export interface RecoveryRequest {
  /** The device's own notes. */
  readonly appDbPath: string;
  /**
   * Only noted in the manifest. It is no part of the signature, so another version of the app
   * alone makes no new bundle.
   */
  readonly appVersion: string;
  readonly claim: DesktopSyncClaimState;
  /** The folder of all stores. */
  readonly dbLocation: string;
  readonly mismatch: DesktopSyncBackendMismatchError;
  /**
   * There may be no file here yet; the bundle then has null in place of a store copy.
   */
  readonly storePath: string;
}

/**
 * The signature is that of the sources when the bundle was made, not of the copies.
 */
const stateSchema = v.object({ signature: v.string(), bundle: bundleSchema });
type RecoveryState = v.InferOutput<typeof stateSchema>;

/** Opening stops here: the user decides what becomes of the other cloud's notes. */
export class DesktopSyncRecoveryRequiredError extends Error {
  override readonly name = 'DesktopSyncRecoveryRequiredError';
  readonly code: string;
  readonly mismatch: DesktopSyncBackendMismatchError;
  /** Null when it could not be made; `backupError` tells why. */
  readonly bundle: DesktopSyncRecoveryBundle | null;
  readonly backupError: string | null;

  constructor(
    mismatch: DesktopSyncBackendMismatchError,
    outcome: { bundle: DesktopSyncRecoveryBundle } | { backupError: string },
  ) {
    super(mismatch.message);
    this.code = mismatch.code;
    this.mismatch = mismatch;
    this.bundle = 'bundle' in outcome ? outcome.bundle : null;
    this.backupError = 'backupError' in outcome ? outcome.backupError : null;
  }
}

export async function createDesktopSyncRecoveryBundle(
  request: RecoveryRequest,
): Promise<DesktopSyncRecoveryBundle> {
  const { appDbPath, appVersion, claim, dbLocation, mismatch, storePath } = request;
  if (!existsSync(appDbPath)) throw new Error(`Local database does not exist: ${appDbPath}`);
  // Taken before anything is copied. If a source is written to meanwhile, the next call finds
  // another signature and makes new copies rather than rely on these.
  const signature = createRecoverySignature(request);
  const earlier = await readReusableRecoveryState(request, signature);
  if (earlier) return earlier.bundle;

  const createdAt = new Date().toISOString();
  // Colons can't stand in file names on Windows: a time of `10:20:30.123Z` becomes
  // `10-20-30-123Z`. The random part keeps bundles apart that have the same millisecond and
  // signature.
  const names = [createdAt.replace(/[:.]/g, '-'), signature.slice(0, 8), randomUUID().slice(0, 8)];
  const backups = path.join(dbLocation, 'backups');
  const directory = path.join(backups, `desktop-sync-recovery.${names.join('.')}`);
  const bundle = {
    directory,
    manifestPath: path.join(directory, 'manifest.json'),
    appDatabaseBackupPath: path.join(directory, 'lecture_notes.db'),
    storeDatabaseBackupPath: existsSync(storePath) ? path.join(directory, 'powersync-store.db') : null,
    claimSnapshotPath: path.join(directory, 'sync-claim.json'),
  };
  mkdirSync(backups, { recursive: true });
  // Not recursive, and outside the `try`: if the folder exists already this throws, and the
  // cleanup below can't delete a folder that this call hasn't made.
  mkdirSync(directory);
  try {
    const { appDatabaseBackupPath, storeDatabaseBackupPath, claimSnapshotPath } = bundle;
    await backupAndVerifySqlite(appDbPath, appDatabaseBackupPath);
    if (storeDatabaseBackupPath) await backupAndVerifySqlite(storePath, storeDatabaseBackupPath);
    writeFileSync(claimSnapshotPath, JSON.stringify(claim), { mode: 0o600 });
    // The digest is of the copy, since the source may go on changing. `ok` can be a constant here,
    // because `backupAndVerifySqlite` has thrown if a copy failed its check.
    const copy = async (sourcePath: string, backupPath: string) => ({
      sourcePath,
      backupPath,
      integrityCheck: 'ok',
      sha256: await sha256File(backupPath),
    });
    const manifest = {
      formatVersion: RECOVERY_FORMAT_VERSION,
      sourceSignature: signature,
      createdAt,
      appVersion,
      reason: mismatch.source,
      expectedBackendFingerprint: mismatch.expectedFingerprint,
      observedBackendFingerprint: mismatch.observedFingerprint,
      backupWasNonDestructive: true,
      appDatabase: await copy(appDbPath, appDatabaseBackupPath),
      powerSyncDatabase: storeDatabaseBackupPath && (await copy(storePath, storeDatabaseBackupPath)),
      claimSnapshotPath,
      claimSnapshotSha256: await sha256File(claimSnapshotPath),
    };
    writeFileSync(bundle.manifestPath, JSON.stringify(manifest, null, 2), { mode: 0o600 });
    // Comes last, when all that it points to is written. After a crash before this line, an
    // earlier state still holds, and the unfinished folder is named by none.
    writeJsonFileAtomically(stateFile(dbLocation, storePath), { signature, bundle } satisfies RecoveryState);
    return bundle;
  } catch (error) {
    // A failed attempt takes its half-made folder with it. `force` keeps a folder that is already
    // gone from hiding the first error.
    rmSync(directory, { recursive: true, force: true });
    throw error;
  }
}

/** Several accounts may wait for their recovery at once, so each has a state of its own. */
function stateFile(dbLocation: string, storePath: string): string {
  const { name, ext } = path.parse(RECOVERY_STATE_FILENAME);
  // Hashing gives a short name of fixed length whatever the store is called:
  // `desktop-sync-recovery.`, 16 hex digits, `.json`.
  return path.join(dbLocation, `${name}.${hash('sha256', path.basename(storePath)).slice(0, 16)}${ext}`);
}

/** Changes with whatever the copies would hold. */
function createRecoverySignature({ appDbPath, storePath, claim, mismatch }: RecoveryRequest): string {
  // Size and time stand for the content, so that large databases needn't be read. A missing file
  // gives null, and so does an empty log: it holds no changes, and its coming or going must not
  // look like one.
  const signatureOf = (file: string, isLog = false) => {
    const stats = statSync(file, { throwIfNoEntry: false });
    if (!stats || (isLog && stats.size === 0)) return null;
    return { path: file, size: stats.size, modifiedAtMs: stats.mtimeMs };
  };
  const { source, expectedFingerprint: expected, observedFingerprint: observed } = mismatch;
  const situation = {
    appDatabase: signatureOf(appDbPath),
    appDatabaseWal: signatureOf(`${appDbPath}-wal`, true),
    storeDatabase: signatureOf(storePath),
    storeDatabaseWal: signatureOf(`${storePath}-wal`, true),
    claim,
    mismatch: { source, expected, observed },
  };
  // The text is hashed, so the order of keys counts too, also within `claim`. The same values in
  // another order would lead to a new bundle.
  return hash('sha256', JSON.stringify(situation));
}

/**
 * Null means that a new bundle is to be made. It throws where a recovery has begun whose bundle
 * can't be relied on, since new copies would then be made of sources that may already have been
 * moved.
 */
async function readReusableRecoveryState(
  request: RecoveryRequest,
  signature: string,
): Promise<RecoveryState | null> {
  const state = readState(stateFile(request.dbLocation, request.storePath));
  if (!state) return null;
  const hasJournal = existsSync(actionJournalPath(state.bundle));
  const { matches, isReadable, isValid } = await inspectRecoveryState(state, request);
  const interrupted = (problem: string) =>
    new Error(`Desktop sync recovery was interrupted and its ${problem}`);
  // Has to be asked before `matches`, which is false as well when the manifest or the claim can't
  // be read. Otherwise a recovery that was begun would fall through to the last line and be
  // treated as if there were none.
  if (hasJournal && !isReadable) throw interrupted('recovery context can no longer be verified');
  if (hasJournal && matches) {
    if (!isValid) throw interrupted('safety backups can no longer be verified');
    if (readRecoveryAction(state.bundle) === 'invalid') throw interrupted('action journal is corrupt');
    // What was moved has changed the signature; the recovery goes on with its own copies.
    return state;
  }
  // Here the sources must be as they were when copied. One more write to a database changes its
  // size or time, thereby the signature, and the answer is null.
  return state.signature === signature && isValid ? state : null;
}

/**
 * A file that is missing, is no JSON or has another shape counts as no state, and doesn't stop a
 * new bundle from being made.
 */
function readState(file: string): RecoveryState | null {
  try {
    const result = v.safeParse(stateSchema, JSON.parse(readFileSync(file, 'utf8')));
    return result.success ? result.output : null;
  } catch {
    return null;
  }
}

/** Whether a stored bundle is about this situation, and still whole. */
async function inspectRecoveryState({ signature, bundle }: RecoveryState, request: RecoveryRequest) {
  const { appDbPath, storePath, claim, mismatch } = request;
  const { appDatabaseBackupPath, storeDatabaseBackupPath, claimSnapshotPath } = bundle;
  // biome-ignore lint/suspicious/noExplicitAny: the comparisons below are the check
  let manifest: any;
  let snapshot: unknown;
  try {
    manifest = JSON.parse(readFileSync(bundle.manifestPath, 'utf8'));
    snapshot = JSON.parse(readFileSync(claimSnapshotPath, 'utf8'));
  } catch {
    return { matches: false, isReadable: false, isValid: false };
  }
  // Leaves out the signature on purpose, as a recovery under way changes the sources. A manifest
  // without a store copy fits any store path.
  const matches =
    manifest.reason === mismatch.source &&
    manifest.expectedBackendFingerprint === mismatch.expectedFingerprint &&
    manifest.observedBackendFingerprint === mismatch.observedFingerprint &&
    manifest.appDatabase?.sourcePath === appDbPath &&
    (!manifest.powerSyncDatabase || manifest.powerSyncDatabase.sourcePath === storePath) &&
    JSON.stringify(snapshot) === JSON.stringify(claim);
  // Whether manifest and state speak of the same bundle. Without a store copy the manifest yields
  // undefined and the state null, hence the `?? null`.
  const isConsistent =
    manifest.formatVersion === RECOVERY_FORMAT_VERSION &&
    manifest.sourceSignature === signature &&
    manifest.backupWasNonDestructive === true &&
    manifest.appDatabase?.backupPath === appDatabaseBackupPath &&
    manifest.claimSnapshotPath === claimSnapshotPath &&
    (manifest.powerSyncDatabase?.backupPath ?? null) === storeDatabaseBackupPath;
  if (!isConsistent) return { matches, isReadable: true, isValid: false };
  try {
    const files: [string | null, string | undefined][] = [
      [appDatabaseBackupPath, manifest.appDatabase.sha256],
      [storeDatabaseBackupPath, manifest.powerSyncDatabase?.sha256],
      [claimSnapshotPath, manifest.claimSnapshotSha256],
    ];
    // Without a store copy the pair is null and undefined, which passes; a digest that has no file
    // to go with it doesn't.
    const areSame = await Promise.all(
      files.map(async ([file, digest]) =>
        file === null ? digest === undefined : (await sha256File(file)) === digest,
      ),
    );
    if (areSame.includes(false)) return { matches, isReadable: true, isValid: false };
    // Throws for a damaged database. The `catch` makes that `isValid: false`, just as for a copy
    // that can't be read any more.
    verifySqliteBackup(appDatabaseBackupPath);
    if (storeDatabaseBackupPath) verifySqliteBackup(storeDatabaseBackupPath);
    return { matches, isReadable: true, isValid: true };
  } catch {
    return { matches, isReadable: true, isValid: false };
  }
}
