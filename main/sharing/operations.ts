/*
 * Connects the requests of the `shares` domain to the code that does the work. Handlers that send
 * a note's contents first save typed texts, then load the module needed and call it. Creating,
 * updating and deleting also run through `tracked`, which logs and counts the outcome and tells
 * the windows of a change.
 */
import type { Sender } from '#bridge/server/caller.ts';
import { safeBroadcast, safeSend } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import type { App } from '#main/foundation/app.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import type { FolderShareProgress, ShareFailure } from '#shared/sharing/share-records.ts';
import { ENDED_SHARES_WAIT_MS } from './constants.ts';
import { saveTypedTexts } from './typed-texts.ts';

// Loaded with the first of them: a start has no time for it.
const notes = () => import('./note-shares.ts');
/**
 * A function rather than a shared promise; after the first `import()` the runtime hands out the
 * same loaded module.
 */
const folders = () => import('./folder-shares.ts');

/** What windows and other programs may ask about links. A folder's run has typed texts saved once for all of its notes. */
export function setupShareHandlers(app: Pick<App, 'flushPendingSaves'>): void {
  createDomainHandlers('shares', {
    create: (_caller, noteId, options) =>
      tracked('note', 'create', async () => {
        // Has to finish before `createShare` collects the note, or the link would lack what was
        // typed last. As part of the work, a failure to save is counted too.
        await saveTypedTexts(app);
        return (await notes()).createShare(noteId, options);
      }),
    // Passes on the notes' links alone; folders and the `error` of a failed request come with
    // `listAll`.
    list: async () => (await (await notes()).getMySharesAndFolders()).shares,
    async listAll() {
      // What was deleted without a network isn't to be in the list.
      const { finishEndedShares } = await import('./ended-shares.ts');
      // Runs before the list is fetched, and the time limit keeps a slow network from holding the
      // list back for long.
      await settleWithTimeout(runAccountBackgroundOperation(finishEndedShares), ENDED_SHARES_WAIT_MS);
      return (await notes()).getMySharesAndFolders();
    },
    async collect(_caller, noteId) {
      await saveTypedTexts(app);
      return (await import('./collect-note.ts')).collectNoteData(noteId);
    },
    getByNote: async (_caller, noteId) => (await notes()).getShareByNoteId(noteId),
    update: (_caller, token, options, noteId) =>
      tracked('note', 'update', async () => {
        // Without a note no contents are sent, only visibility and selection, so there is nothing
        // to save.
        if (noteId) await saveTypedTexts(app);
        return (await notes()).updateShare(token, options, noteId);
      }),
    createFolder: ({ sender }, folderId, options) =>
      tracked('folder', 'create', async () => {
        await saveTypedTexts(app);
        return (await folders()).createFolderShare(folderId, options ?? {}, progressTo(sender));
      }),
    getFolderProgress: async (_caller, folderId) => (await folders()).folderShareProgress(folderId),
    // Binds progress to whoever asks now, which can be another window than the one that began the
    // run.
    followFolder: async ({ sender }, folderId) =>
      (await folders()).followFolderShare(folderId, progressTo(sender)),
    getFolder: async (_caller, folderId) => (await folders()).getFolderShareByFolderId(folderId),
    getFolderSelection: async (_caller, folderId) => (await folders()).getFolderShareSelection(folderId),
    deleteFolder: (_caller, token) =>
      tracked('folder', 'delete', async () => (await folders()).deleteFolderShare(token)),
  });
}

/**
 * Keeps hold of the asking sender, so progress goes to that one window and isn't broadcast.
 */
const progressTo = (sender: Sender) => (progress: FolderShareProgress) =>
  void safeSend(sender, 'shares:folderProgress', progress);

async function tracked<Result extends { success: true } | ShareFailure>(
  kind: 'note' | 'folder',
  operation: 'create' | 'update' | 'delete',
  work: () => Promise<Result>,
): Promise<Result> {
  // Serves both ways to fail: an error code in the result and a thrown error.
  const tellOfFailure = (error: unknown) =>
    trackEvent(`${kind}_share_operation_failed`, { operation, error_kind: classifyAnalyticsError(error) });
  try {
    const result = await work();
    console.log(`[ShareHandlers] ${kind} ${operation}:`, result.success ? 'done' : result.error);
    if (result.success) {
      trackEvent(`${kind}_share_operation_completed`, { operation });
      // Sent only after the work has succeeded, so a window that reloads its list finds the change
      // there. The account is null outside an account's operation.
      safeBroadcast('shares:changed', { accountId: getAccountOperationContext()?.accountId ?? null });
    } else tellOfFailure(result.error);
    return result;
  } catch (error) {
    tellOfFailure(error);
    // Thrown on after counting, so the caller still learns of it; no change is announced.
    throw error;
  }
}
