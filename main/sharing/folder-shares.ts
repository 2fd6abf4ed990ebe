import { setTimeout as sleep } from 'node:timers/promises';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { FolderShareStructure } from '#shared/notes/folder.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { computeFolderShareContentHash } from '#shared/sharing/content-hash.ts';
import {
  DEFAULT_SHARE_SELECTION,
  type FolderShareInfo,
  type FolderShareProgress,
  type FolderShareResult,
  type FoundShare,
  SHARE_AUTH_ERROR,
  SHARE_COMPONENT_KEYS,
  type ShareComponentSelection,
  type ShareFailure,
} from '#shared/sharing/share-records.ts';
import { FOLDER_PAGE_RETRY_DELAYS_MS, LOOKUPS_AT_ONCE } from './constants.ts';
import { endShareOfDeleted } from './ended-shares.ts';
import { createShare, getShareByNoteId, type ShareOptions, updateShare } from './note-shares.ts';
import {
  askShares,
  isRefusal,
  isUnknownShare,
  pathPart,
  remoteId,
  shareAccount,
  shareFailure,
} from './share-cloud.ts';

/** Folders behind one link: the cloud has the tree, and each note a page of its own that belongs to it. */

type OnProgress = (progress: FolderShareProgress) => void;

interface Run {
  readonly result: Promise<FolderShareResult>;
  readonly listeners: Set<OnProgress>;
  progress: FolderShareProgress;
}

/** By account and folder. A run goes on when the dialog that began it is closed. */
const runs = new Map<string, Run>();
const keyOf = (folderId: string) => JSON.stringify([getAccountOperationContext()?.accountId, folderId]);

/** Whoever asks while the folder is being shared hears of that run; there is never a second. */
export function createFolderShare(
  folderId: string,
  options: ShareOptions,
  onProgress: OnProgress,
): Promise<FolderShareResult> {
  const running = followFolderShare(folderId, onProgress);
  if (running) return running;
  const listeners = new Set([onProgress]);
  const tell: OnProgress = (progress) => {
    run.progress = progress;
    for (const listener of listeners) listener(progress);
  };
  const key = keyOf(folderId);
  // It begins in the next turn, when it can be found.
  const result = Promise.resolve()
    .then(() => shareFolder(folderId, options, tell))
    .finally(() => runs.delete(key));
  const run: Run = {
    result,
    listeners,
    progress: { rootFolderId: folderId, totalNotes: 0, processedNotes: 0 },
  };
  runs.set(key, run);
  return result;
}

export function folderShareProgress(folderId: string): FolderShareProgress | null {
  return runs.get(keyOf(folderId))?.progress ?? null;
}

/** Null when the folder isn't being shared now. */
export function followFolderShare(
  folderId: string,
  onProgress: OnProgress,
): Promise<FolderShareResult> | null {
  const run = runs.get(keyOf(folderId));
  if (!run) return null;
  run.listeners.add(onProgress);
  return run.result;
}

async function shareFolder(
  rootFolderId: string,
  { visibility = 'unlisted', selectedComponents = DEFAULT_SHARE_SELECTION }: ShareOptions,
  tell: OnProgress,
): Promise<FolderShareResult> {
  if (!shareAccount()) return { success: false, error: SHARE_AUTH_ERROR };
  const found = await DatabaseService.getInstance().folders.collectFolderShareStructure(rootFolderId);
  if (!found) return { success: false, error: 'folder_not_found' };
  const { structure, totalNoteCount: totalNotes } = found;
  if (totalNotes === 0) return { success: false, error: 'no_data_to_share' };

  let folderShareToken: string;
  try {
    const { folderToken } = await askShares('share.create_folder', 'folder/create', {
      method: 'POST',
      body: {
        folderId: await remoteId('folder', rootFolderId),
        folderName: structure.rootFolderName,
        visibility,
        structure,
      },
    });
    if (typeof folderToken !== 'string') throw new Error('network_error');
    folderShareToken = folderToken;
  } catch (error) {
    return folderFailure(error);
  }

  const accountId = getAccountOperationContext()?.accountId;
  const report = (processedNotes: number, title?: { currentNoteTitle: string }) =>
    tell({
      rootFolderId,
      totalNotes,
      processedNotes,
      ...title,
      ...(accountId !== undefined && { accountId }),
    });
  const noteHashes: { noteId: string; hash: string }[] = [];
  const failedNoteIds: string[] = [];
  const skippedNoteIds: string[] = [];
  for (const [index, note] of structure.nodes.flatMap(({ notes }) => notes).entries()) {
    // Who signs out waits for this. The notes that are left come when the folder is shared again.
    if (getAccountOperationContext()?.leaving?.aborted) return { success: false, error: SHARE_AUTH_ERROR };
    report(index, { currentNoteTitle: note.title?.trim() || 'New note' });
    const shared = await createShare(
      note.noteId,
      { visibility, selectedComponents },
      { folderShareToken, folderPath: pathOf(structure, note.noteId) },
    ).catch(shareFailure);
    if (shared.success) {
      note.noteToken = shared.shareToken;
      noteHashes.push({ noteId: note.noteId, hash: shared.contentHash });
    } else {
      const isEmpty =
        shared.error === 'no_data_to_share' && (await emptyPage(note.noteId, selectedComponents));
      (isEmpty ? skippedNoteIds : failedNoteIds).push(note.noteId);
    }
  }
  report(totalNotes);

  const contentHash = computeFolderShareContentHash({ structure, noteHashes });
  const folderShareUrl = await finishPage(folderShareToken, { structure, contentHash });
  await endShareOfDeleted('folder', rootFolderId);
  return {
    success: true,
    folderShareToken,
    ...(folderShareUrl && { folderShareUrl }),
    visibility,
    totalNotes,
    sharedNotes: noteHashes.length,
    ...(failedNoteIds.length > 0 && { failedNoteIds }),
    ...(skippedNoteIds.length > 0 && { skippedNoteIds }),
  };
}

/** A note that holds nothing of what is chosen now may have a page from before, which still shows the rest. */
async function emptyPage(noteId: string, selectedComponents: ShareComponentSelection): Promise<boolean> {
  const { share, error } = await getShareByNoteId(noteId);
  if (error !== undefined) return false;
  return !share || (await updateShare(share.token, { selectedComponents }, noteId)).success;
}

/** The names of the folders from the shared one down to the note's. */
function pathOf({ nodes }: FolderShareStructure['structure'], noteId: string): string[] {
  const path: string[] = [];
  let node = nodes.find(({ notes }) => notes.some((note) => note.noteId === noteId));
  while (node) {
    path.unshift(node.name);
    const parent: string | null = node.parentFolderId;
    node = nodes.find(({ folderId }) => folderId === parent);
  }
  return path;
}

/** Only now the folder's page leads to its notes. Without an answer the folder is shared all the same. */
async function finishPage(token: string, body: object): Promise<string | null> {
  for (const delay of [...FOLDER_PAGE_RETRY_DELAYS_MS, null]) {
    try {
      const { folderUrl } = await askShares('share.update_folder', `folder/${pathPart(token)}`, {
        method: 'PUT',
        body,
      });
      return typeof folderUrl === 'string' ? folderUrl : null;
    } catch (error) {
      console.error('[FolderShareService] The page of a folder could not be finished:', error);
      const signal = getAccountOperationContext()?.leaving;
      if (delay === null || signal?.aborted) return null;
      await sleep(delay, undefined, signal && { signal }).catch(() => {});
    }
  }
  return null;
}

function folderFailure(error: unknown): ShareFailure {
  return isRefusal(error) ? shareFailure(error) : { success: false, error: 'network_error' };
}

export async function getFolderShareByFolderId(folderId: string): Promise<FoundShare<FolderShareInfo>> {
  if (!shareAccount()) return { exists: false, share: null };
  try {
    const id = pathPart(await remoteId('folder', folderId));
    const { exists, share } = await askShares('share.get_by_folder', `folder/by-folder/${id}`);
    if (exists !== true || !isPlainObject(share)) return { exists: false, share: null };
    const { token, contentHash, updatedAt, ...rest } = share;
    const info = {
      ...rest,
      folderShareToken: token,
      folderId: String(share.folderId),
      ...(contentHash != null && { contentHash }),
      ...(updatedAt != null && { updatedAt }),
    };
    return { exists: true, share: info as unknown as FolderShareInfo };
  } catch (error) {
    return { exists: false, share: null, error: folderFailure(error).error };
  }
}

/**
 * The parts that the pages of a folder's notes show, so that sharing it again puts out nothing that was left out. Null
 * when no note has a page. Fails when the cloud can't be asked.
 */
export async function getFolderShareSelection(folderId: string): Promise<ShareComponentSelection | null> {
  const found = await DatabaseService.getInstance().folders.collectFolderShareStructure(folderId);
  const notes = found?.structure.nodes.flatMap((node) => node.notes) ?? [];
  const shown = new Set<string>();
  let hasPages = false;
  for (let start = 0; start < notes.length; start += LOOKUPS_AT_ONCE) {
    const answers = await Promise.all(
      notes.slice(start, start + LOOKUPS_AT_ONCE).map(({ noteId }) => getShareByNoteId(noteId)),
    );
    for (const { share, error } of answers) {
      if (error) throw new Error(error);
      if (share) hasPages = true;
      for (const key of SHARE_COMPONENT_KEYS) if (share?.selectedComponents[key]) shown.add(key);
    }
    if (shown.size === SHARE_COMPONENT_KEYS.length) break;
  }
  if (!hasPages) return null;
  const keys = SHARE_COMPONENT_KEYS.map((key) => [key, shown.has(key)]);
  return Object.fromEntries(keys) as ShareComponentSelection;
}

export async function deleteFolderShare(token: string): Promise<{ success: true } | ShareFailure> {
  if (!shareAccount()) return { success: false, error: SHARE_AUTH_ERROR };
  try {
    await askShares('share.delete_folder', `folder/${pathPart(token)}`, { method: 'DELETE' });
    return { success: true };
  } catch (error) {
    // Another device was there first.
    return isUnknownShare(error) ? { success: true } : folderFailure(error);
  }
}
