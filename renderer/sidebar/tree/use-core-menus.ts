/*
 * Listens for choices made in the native menus and passes them on to the tree's controller. A
 * choice names a note or folder by its stored id, so it is first looked up in the sidebar's tree,
 * and the controller then gets the id of the node. A choice whose target is no longer there does
 * nothing.
 */
import { useEffect, useEffectEvent } from 'react';
import { api } from '#bridge/client/window.ts';
import type { FolderAction, NoteAction } from '#bridge/contract/context-menu.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { findNativeNoteActionTarget, walkTree } from '#renderer/notes/tree-model.ts';
import type { SidebarTreeController } from './tree-controller.tsx';

/** Does what was chosen in the menus that the core opens for notes and folders. */
export function useCoreMenus(controller: SidebarTreeController): void {
  const { treeData } = useSidebar();

  const onNoteAction = useEffectEvent((choice: NoteAction) => {
    const note = findNativeNoteActionTarget(treeData, choice);
    if (!note) return;
    // Spread as the last argument, so a note without the field makes the call with two arguments
    // instead of an explicit undefined.
    const account = 'accountId' in note ? [note.accountId] : [];
    const { lecture_date: date } = note.originalData;
    if (choice.action === 'rename') controller.onStartNoteRename(note.id);
    if (choice.action === 'share') controller.onShareNote?.(note.originalId, note.name, ...account);
    if (choice.action === 'changeDate' && date) controller.onChangeDate(note.originalId, date, ...account);
    if (choice.action === 'delete') controller.onNoteDelete(note.id);
  });

  const onFolderAction = useEffectEvent(({ action, folderId, accountId }: FolderAction) => {
    // Both ids must match exactly: a folder without an `accountId` is found only by a choice
    // without one.
    const folder = [...walkTree(treeData)].find(
      (node) => node.type === 'folder' && node.originalId === folderId && node.accountId === accountId,
    );
    if (!folder) return;
    if (action === 'rename') controller.onStartFolderRename(folder.id);
    if (action === 'addNote') controller.onAddNoteToFolder(folder.id);
    if (action === 'delete') controller.onFolderDelete(folder.id);
  });

  // Subscribed once per mount. The effect events still see the latest tree and controller, so
  // neither has to be a dependency.
  useEffect(() => {
    const stops = [
      api.contextMenu.onNoteAction((choice) => onNoteAction(choice)),
      api.contextMenu.onFolderAction((choice) => onFolderAction(choice)),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
}
