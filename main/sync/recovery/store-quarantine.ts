/*
 * Renames the store's files into a folder of the recovery bundle, following a plan kept in a JSON
 * journal beside that folder. A call takes the plan from the journal, or draws one up from the
 * files that exist, checks it, moves the files and marks the journal completed. The journal is on
 * disk before the first rename, so a later call with the same bundle follows the same plan and
 * skips what has moved. When a step fails, the moves are undone, and the journal is removed only
 * if that worked for each file found in the bundle.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import * as v from 'valibot';
import { readDesktopSyncStoreBackendFingerprint } from '../store/store-meta.ts';
import { type DesktopSyncRecoveryBundle, RECOVERY_FORMAT_VERSION } from './bundle-record.ts';
import { writeJsonFileAtomically } from './durable-files.ts';

/** Moves the notes of another cloud into their bundle. A crash at any moment is made good by the journal. */

/** The database itself last: without its log, what was written last would be gone for whoever opens it in between. */
const SUFFIXES = ['-wal', '-shm', ''];

const journalSchema = v.object({
  formatVersion: v.literal(RECOVERY_FORMAT_VERSION),
  status: v.picklist(['in_progress', 'completed']),
  action: v.literal('quarantined_original_store'),
  startedAt: v.string(),
  movedFiles: v.array(v.object({ originalPath: v.string(), quarantinedPath: v.string() })),
  completedAt: v.optional(v.string()),
});
type RecoveryAction = v.InferOutput<typeof journalSchema>;
export type MovedStoreFile = RecoveryAction['movedFiles'][number];

export const actionJournalPath = ({ directory }: DesktopSyncRecoveryBundle) =>
  path.join(directory, 'recovery-action.json');

/**
 * Null means that no action was begun and a new plan may be made. A file that can't be parsed or
 * doesn't fit the schema is 'invalid' instead, because files may have been moved already.
 */
export function readRecoveryAction(bundle: DesktopSyncRecoveryBundle): RecoveryAction | 'invalid' | null {
  const file = actionJournalPath(bundle);
  if (!existsSync(file)) return null;
  try {
    const result = v.safeParse(journalSchema, JSON.parse(readFileSync(file, 'utf8')));
    return result.success ? result.output : 'invalid';
  } catch {
    return 'invalid';
  }
}

export function quarantineDesktopSyncStore(
  storePath: string,
  bundle: DesktopSyncRecoveryBundle,
): { directory: string; movedFiles: MovedStoreFile[] } {
  const directory = path.join(bundle.directory, 'quarantined-original-store');
  mkdirSync(directory, { recursive: true });
  const journal = readRecoveryAction(bundle);
  if (journal === 'invalid') {
    throw new Error('Desktop sync recovery action journal is corrupt; refusing to move any data');
  }
  const all = SUFFIXES.map((suffix) => ({
    originalPath: storePath + suffix,
    quarantinedPath: path.join(directory, `powersync-store.db${suffix}`),
  }));
  // The plan in the journal comes first. If a crash came after '-wal' was moved, a plan made from
  // the disk would hold only the other two files.
  const movedFiles = journal?.movedFiles ?? all.filter(({ originalPath }) => existsSync(originalPath));
  assertPlanIsSafe(movedFiles, all);
  const result = { directory, movedFiles };
  // A finished action moves nothing again. The strict check runs only if a planned file isn't in
  // the bundle or the store at the old path has a fingerprint.
  if (journal?.status === 'completed') {
    // What stays may lie there again, when the program died right after that: notes of no cloud.
    const isMoved = movedFiles.every(({ quarantinedPath }) => existsSync(quarantinedPath));
    const isUnbound = readDesktopSyncStoreBackendFingerprint(storePath) === null;
    if (!isMoved || !isUnbound) assertPlanCompleted(movedFiles, all);
    return result;
  }

  const action: RecoveryAction = journal ?? {
    formatVersion: RECOVERY_FORMAT_VERSION,
    status: 'in_progress',
    action: 'quarantined_original_store',
    startedAt: new Date().toISOString(),
    movedFiles,
  };
  if (!journal) writeJsonFileAtomically(actionJournalPath(bundle), action);
  try {
    for (const file of movedFiles) moveAside(file);
    // A file that appeared after the plan was made, such as a new '-wal', is found here and leads
    // to the rollback.
    assertPlanCompleted(movedFiles, all);
    const completed = { ...action, status: 'completed', completedAt: new Date().toISOString() };
    writeJsonFileAtomically(actionJournalPath(bundle), completed);
    return result;
  } catch (error) {
    // After an incomplete rollback the journal stays, as the record of which files belong where.
    if (rollBack(movedFiles)) rmSync(actionJournalPath(bundle), { force: true });
    throw error;
  }
}

/**
 * A plan may be a part of the three expected pairs, even an empty one, but may hold no other path
 * and none twice.
 */
function assertPlanIsSafe(plan: readonly MovedStoreFile[], all: readonly MovedStoreFile[]): void {
  const isKnown = plan.every(({ originalPath, quarantinedPath }) =>
    all.some((file) => file.originalPath === originalPath && file.quarantinedPath === quarantinedPath),
  );
  if (isKnown && new Set(plan.map(({ originalPath }) => originalPath)).size === plan.length) return;
  throw new Error('Desktop sync recovery action journal contains an unsafe move plan');
}

function moveAside({ originalPath, quarantinedPath }: MovedStoreFile): void {
  const isThere = existsSync(originalPath);
  const isMoved = existsSync(quarantinedPath);
  if (!isThere && isMoved) return;
  // With both files there, a rename would replace the one in the bundle; with neither, there is
  // nothing to move.
  if (!isThere || isMoved) throw new Error(`Desktop sync recovery move is inconsistent: ${originalPath}`);
  renameSync(originalPath, quarantinedPath);
}

function assertPlanCompleted(plan: readonly MovedStoreFile[], all: readonly MovedStoreFile[]): void {
  for (const { originalPath, quarantinedPath } of plan) {
    if (existsSync(originalPath) || !existsSync(quarantinedPath)) {
      throw new Error(`Desktop sync recovery action is incomplete: ${originalPath}`);
    }
  }
  for (const { originalPath } of all) {
    if (existsSync(originalPath))
      throw new Error(`Desktop sync recovery left an unplanned store file: ${originalPath}`);
  }
}

/** Whether everything is back where it was. */
function rollBack(movedFiles: readonly MovedStoreFile[]): boolean {
  let isComplete = true;
  for (const { originalPath, quarantinedPath } of movedFiles.toReversed()) {
    if (!existsSync(quarantinedPath)) continue;
    // Something lies at the old path again. Both files stay, since moving back would overwrite it.
    if (existsSync(originalPath)) {
      isComplete = false;
      continue;
    }
    try {
      renameSync(quarantinedPath, originalPath);
    } catch (error) {
      console.error('[DesktopSync] Failed to roll back a partial store quarantine:', error);
      isComplete = false;
    }
  }
  return isComplete;
}
