/*
 * Answers the folder requests of windows, mostly by handing them straight to the folder
 * repository. Creating a folder also reports an event once the row exists. Deleting runs in a
 * fixed order: list the contents, delete, then pass the list to endShares, whatever the deletion
 * returned.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { DatabaseService } from '../database-service.ts';
import { collectFolderContents } from './folder-notes.ts';
import type { LectureNoteNeeds } from './note-operations.ts';
import { deleteFolderSafely } from './safe-delete.ts';

/** What windows may ask about folders. */
export function setupFolderHandlers({ endShares }: Pick<LectureNoteNeeds, 'endShares'>): void {
  const { folders } = DatabaseService.getInstance();
  createDomainHandlers('folders', {
    getTree: () => folders.getFolderTree(settingsStorage.get('settings', 'language')),
    create: async (_caller, folder) => {
      const created = await folders.createFolder(folder);
      const { id: folder_id, parent_id } = created;
      // Taken from the created row, not from the request: createFolder turns an empty parent_id
      // into null, so is_root agrees with what was stored.
      trackEvent('folder_created', { folder_id, parent_id, is_root: parent_id === null });
      return created;
    },
    getById: (_caller, id) => folders.getFolderById(id),
    update: (_caller, id, updates) => folders.updateFolder(id, updates),
    delete: async (_caller, id) => {
      // Afterwards nothing tells what was in it.
      const contents = await collectFolderContents(id);
      const isDeleted = await deleteFolderSafely(id, { fileDisposition: 'trash' });
      // Some of it may be gone although the folder isn't; what still lives keeps its page.
      endShares(contents);
      return isDeleted;
    },
    // A refused move answers null here, while the same change sent through update can reject with
    // a reason.
    move: (_caller, id, newParentId) => folders.moveFolder(id, newParentId),
    nameExists: (_caller, name, parentId, excludedId) =>
      folders.isFolderNameExists(name, parentId, excludedId),
    getPath: (_caller, id) => folders.getFolderPath(id),
    getChildren: (_caller, parentId) => folders.getChildFolders(parentId),
  });
}
