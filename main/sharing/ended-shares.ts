import { safeBroadcast } from '#bridge/server/events.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import type { Core } from '#main/foundation/room.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { FolderContents } from '#main/notes/library/folder-notes.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { ENDED_SHARES_RETRY_MS } from './constants.ts';
import { type EndedShare, endedShares, forgetEndedShares, rememberEndedShares } from './settings.ts';
import { askShares, isRefusal, isUnknownShare, pathPart, remoteId, shareAccount } from './share-cloud.ts';

/**
 * What is deleted isn't to be read on the web any more, also when it was deleted without a network: it is written down
 * until the cloud has confirmed that its page is gone.
 */

/** Deleting waits for nothing of this. */
export function endShares({ noteIds, folderIds }: FolderContents): void {
  const accountId = getAccountOperationContext()?.accountId;
  if (!accountId) return;
  const deletedAt = Date.now();
  rememberEndedShares([
    ...folderIds.map((id) => ({ accountId, kind: 'folder' as const, id, deletedAt })),
    ...noteIds.map((id) => ({ accountId, kind: 'note' as const, id, deletedAt })),
  ]);
  runAccountBackgroundOperation(finishEndedShares).catch((error) =>
    console.error('[ShareService] The links of deleted notes remain for now:', error),
  );
}

const running = new Map<string, Promise<void>>();

/** Those of the running account. One pass at a time; what comes meanwhile is part of it. */
export function finishEndedShares(): Promise<void> {
  const accountId = getAccountOperationContext()?.accountId;
  if (!accountId) return Promise.resolve();
  const pass = running.get(accountId) ?? finish(accountId).finally(() => running.delete(accountId));
  running.set(accountId, pass);
  return pass;
}

/** The same note may have come back, and gone again. */
const keyOf = ({ kind, id, deletedAt }: EndedShare) => `${kind} ${id} ${deletedAt}`;

async function finish(accountId: string): Promise<void> {
  const tried = new Set<string>();
  const done = new Set<string>();
  let hasRemoved = false;
  const untried = () =>
    endedShares().filter((share) => share.accountId === accountId && !tried.has(keyOf(share)));
  try {
    for (let batch = untried(); batch.length > 0; batch = untried()) {
      for (const share of batch) {
        if (!shareAccount() || getAccountOperationContext()?.leaving?.aborted) return;
        const outcome = await end(share);
        if (outcome !== 'refused') done.add(keyOf(share));
        if (outcome === 'removed') hasRemoved = true;
        tried.add(keyOf(share));
      }
    }
  } finally {
    if (done.size > 0) forgetEndedShares((share) => done.has(keyOf(share)));
    // Lists that are open still have them.
    if (hasRemoved) safeBroadcast('shares:changed', { accountId });
  }
}

/** Fails when there is no network: then the others needn't be tried. */
async function end({ kind, id }: EndedShare): Promise<'removed' | 'needless' | 'refused'> {
  // It came back from the trash.
  if (await lives(kind, id)) return 'needless';
  try {
    if (kind === 'note') {
      const note = pathPart(await remoteId('lecture_note', id));
      await askShares('share.delete_by_note', `by-note/${note}`, { method: 'DELETE' });
    } else {
      const folder = pathPart(await remoteId('folder', id));
      const { share } = await askShares('share.get_by_folder', `folder/by-folder/${folder}`);
      const token = isPlainObject(share) ? share.token : null;
      if (typeof token !== 'string') return 'needless';
      await askShares('share.delete_folder', `folder/${pathPart(token)}`, { method: 'DELETE' });
    }
    return 'removed';
  } catch (error) {
    if (isUnknownShare(error)) return 'needless';
    if (isRefusal(error)) return 'refused';
    throw error;
  }
}

async function lives(kind: EndedShare['kind'], id: string): Promise<boolean> {
  const { lectureNotes, folders } = DatabaseService.getInstance();
  return (await (kind === 'note' ? lectureNotes.getLectureNoteById(id) : folders.getFolderById(id))) !== null;
}

/** For pages that were made while their note or folder was being deleted. */
export async function endShareOfDeleted(kind: EndedShare['kind'], id: string): Promise<void> {
  if (await lives(kind, id)) return;
  endShares(kind === 'note' ? { noteIds: [id], folderIds: [] } : { noteIds: [], folderIds: [id] });
}

/** Tries again until nothing is left, whichever account is on screen. */
export function keepEndingShares({ accounts, shutdown }: Pick<Core, 'accounts' | 'shutdown'>): void {
  const tryAgain = () => {
    for (const accountId of new Set(endedShares().map((share) => share.accountId))) {
      // An account that isn't open, or no network: the next time will do.
      accounts.run(accountId, finishEndedShares).catch(() => {});
    }
  };
  const timer = setInterval(tryAgain, ENDED_SHARES_RETRY_MS).unref();
  shutdown.add('sync', () => clearInterval(timer));
  tryAgain();
}
