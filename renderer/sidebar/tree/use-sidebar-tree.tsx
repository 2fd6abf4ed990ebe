/*
 * Holds what is being named in the trees and carries out the actions on folders and notes. The
 * naming state is one record, so starting one name ends another. The actions are created once and
 * read the current tree, callbacks and state through a ref when they run. Changes to folders go to
 * the data API of the folder's account, after which the tree is read again; failures are logged
 * and shown as a toast. The caller has to draw the returned dialogs, since deleting a folder waits
 * for an answer from one of them.
 */
import { type ReactNode, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { flushAllPendingSaves } from '#renderer/documents/pending-saves.ts';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { randomFolderHue } from '#renderer/notes/folder-color.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import {
  canonicalNoteNodeId,
  type FolderNode,
  findFolderPathIds,
  findNodeById,
  type NoteNode,
  walkTree,
} from '#renderer/notes/tree-model.ts';
import { useNoteRowActions } from '../note-actions/note-row-actions.tsx';
import { useAddNote } from '../note-actions/use-add-note.ts';
import { useLeaveDeletedNotes } from '../note-actions/use-leave-deleted-notes.ts';
import type { FolderPlace, SidebarTreeController } from './tree-controller.tsx';

type State = Pick<
  SidebarTreeController,
  'renamingFolderId' | 'renamingNoteId' | 'addingFolderParentId' | 'newFolderName' | 'newFolderHue'
>;

/** Nothing is being named. */
const AT_REST: State = {
  renamingFolderId: null,
  renamingNoteId: null,
  addingFolderParentId: null,
  newFolderName: '',
  newFolderHue: null,
};

/** What folders and notes can do, in the sidebar's trees and on a folder's page, with the dialogs that some of it needs. */
export function useSidebarTree({
  onFolderDeleted,
  onNoteAdded,
}: {
  /**
   * Called after a successful deletion, with the folder as it was before.
   */
  onFolderDeleted?: (folder: FolderNode) => void;
  onNoteAdded?: ((noteId: string) => void) | undefined;
} = {}): { controller: SidebarTreeController; dialogs: ReactNode } {
  const { t } = useTranslation('sidebar');
  const sidebar = useSidebar();
  const { navigate } = useNavigation();
  const addNote = useAddNote();
  const noteActions = useNoteRowActions();
  const leaveDeletedNotes = useLeaveDeletedNotes();
  const { confirm, confirmDialog } = useConfirmDialog();
  const [state, setState] = useState(AT_REST);
  // A ref and not state: a second call in the same tick, before any render, must already see it.
  const isCreatingFolder = useRef(false);

  const now = {
    t,
    sidebar,
    navigate,
    addNote,
    noteActions,
    leaveDeletedNotes,
    confirm,
    state,
    onFolderDeleted,
    onNoteAdded,
  };
  // Written at each render, so an action that runs later, or goes on after an await, can read the
  // values of the last render and not of the first.
  const latest = useRef(now);
  latest.current = now;

  // Made once, over what is latest: rows aren't drawn again because another row's action was.
  const actions = useMemo(() => {
    // Looks through the account's own tree and those of the teamspaces together, so the actions
    // needn't know which one a row stands in.
    const findNode = (nodeId: string) => {
      const { treeData, teamspaceTrees } = latest.current.sidebar;
      return findNodeById(
        [...treeData, ...teamspaceTrees.flatMap((tree) => tree.nodes)],
        canonicalNoteNodeId(nodeId),
      );
    };
    const findFolder = (nodeId: string): FolderNode | null => {
      const node = findNode(nodeId);
      return node?.type === 'folder' ? node : null;
    };
    const findNote = (nodeId: string): NoteNode | null => {
      const node = findNode(nodeId);
      return node?.type === 'note' ? node : null;
    };
    /** Absent in a tree of the account that the core has selected. */
    const accountOf = (node: FolderNode | null) =>
      node?.accountId === undefined ? latest.current.sidebar.accountId : node.accountId;

    const updateFolder = async (nodeId: string, changes: { name?: string; color_hue?: number | null }) => {
      const folder = findFolder(nodeId);
      if (!folder) return;
      const { sidebar, t } = latest.current;
      try {
        const updated = await getAccountDataApi(accountOf(folder)).folders.update(folder.originalId, changes);
        // A falsy answer counts as a failure too, and takes the same way through the catch as a
        // rejected call.
        if (!updated) throw new Error('The folder is gone');
        await sidebar.refreshTreeData();
        // A change of colour alone carries no name and isn't reported as a renaming.
        if (changes.name) void trackProductEvent('folder_renamed', { folder_id: folder.originalId });
      } catch (error) {
        console.error(`Failed to change folder ${folder.originalId}:`, error);
        showErrorToast(t('updateFolderError'));
      }
    };

    const deleteFolder = async (nodeId: string) => {
      // Kept through the question and the deletion: the id, the name and the notes below come from
      // the folder as it was when the action began.
      const folder = findFolder(nodeId);
      if (!folder) return;
      const { sidebar, t, confirm, leaveDeletedNotes } = latest.current;
      const isWanted = await confirm({
        title: t('deleteFolderConfirmTitle'),
        description: t('deleteFolderConfirmDescription'),
        confirmLabel: t('delete'),
        variant: 'destructive',
        confirmText: folder.name,
      });
      if (!isWanted) return;
      // Settled before the awaits that follow, so the deletion and the leaving of its notes use
      // the same account even if another is selected meanwhile.
      const accountId = accountOf(folder);
      try {
        // What was written and drawn a moment ago goes into the trash with its note.
        await flushAllPendingSaves();
        // Runs only after the pending saves went through; if flushing them rejects, the folder
        // isn't deleted.
        const isDeleted = await getAccountDataApi(accountId).folders.delete(folder.originalId);
        if (!isDeleted) throw new Error('Failed to delete folder');
        // Taken from the folder found earlier, not from a tree that was read after the deletion.
        const notes = [...walkTree(folder.children)].filter((node) => node.type === 'note');
        leaveDeletedNotes(
          notes.map((note) => note.originalId),
          accountId,
        );
        void trackProductEvent('folder_deleted', { folder_id: folder.originalId });
        // Read from the ref again, as the callback may have changed during the awaits.
        latest.current.onFolderDeleted?.(folder);
      } catch (error) {
        console.error(t('deleteFolderError'), error);
        showErrorToast(t('deleteFolderError'));
      }
      // Also after a failure: part of what was in it may be gone.
      await sidebar.refreshTreeData();
    };

    const createFolder = async (place: FolderPlace | null) => {
      const { sidebar, state, t } = latest.current;
      // Stops a second creation while one is running, and a late call after the field was closed.
      if (isCreatingFolder.current || state.addingFolderParentId === null) return;
      const name = state.newFolderName.trim();
      // A name of blanks alone is trimmed to nothing: the field closes and no folder is created.
      if (!name) return setState(AT_REST);
      // Null and 'root' both mean the top level: `parent_id` becomes null, and the account is the
      // selected one.
      const parent = place === null || place === 'root' ? null : findFolder(place);
      isCreatingFolder.current = true;
      try {
        await getAccountDataApi(accountOf(parent)).folders.create({
          name,
          parent_id: parent?.originalId ?? null,
          color_hue: state.newFolderHue,
        });
        // Awaited before the field closes, so the typed name isn't taken away ahead of the
        // refresh.
        await sidebar.refreshTreeData();
        if (parent) sidebar.setFolderExpanded(parent.id, true);
        // By now something else may be being named.
        setState((current) =>
          current.addingFolderParentId === state.addingFolderParentId ? AT_REST : current,
        );
      } catch (error) {
        // The field stays, with the name in it.
        console.error('Failed to create a folder:', error);
        showErrorToast(t('createFolderError'));
      } finally {
        isCreatingFolder.current = false;
      }
    };

    /** What was typed for a new folder isn't lost when something else is named in its stead. */
    const startNaming = (next: Partial<State>) => {
      const { addingFolderParentId } = latest.current.state;
      if (addingFolderParentId !== null) {
        // Asked for the same place again, the open field stays as it is, with its text and colour.
        if (next.addingFolderParentId === addingFolderParentId) return;
        // Must come before the setState below. It reads the typed name before its first await, and
        // for a blank name it puts the state to rest itself, which the later call then overrides.
        // Example: with 'Math' typed at 'root', renaming a note creates Math and opens the note's
        // field. When the creation ends, `addingFolderParentId` is null and no longer 'root', so
        // that field stays open.
        void createFolder(addingFolderParentId);
      }
      // Starting from AT_REST clears the other fields, so two rows are never named at once.
      setState({ ...AT_REST, ...next });
    };

    const addNoteToFolder = async (nodeId: string) => {
      const folder = findFolder(nodeId);
      if (!folder) return;
      const { sidebar, addNote } = latest.current;
      // Opened first, without waiting for the note, so that it appears in an open folder.
      sidebar.setFolderExpanded(nodeId, true);
      const note = await addNote({ folderId: folder.originalId });
      // Left out when `addNote` gives no note back.
      if (note) latest.current.onNoteAdded?.(note.id);
    };

    return {
      onStartFolderRename: (nodeId: string) => startNaming({ renamingFolderId: nodeId }),
      onStartNoteRename: (nodeId: string) => startNaming({ renamingNoteId: nodeId }),
      onRenamingComplete: () => setState(AT_REST),
      onFolderUpdate: (nodeId: string, name: string) => void updateFolder(nodeId, { name }),
      onFolderDelete: (nodeId: string) => void deleteFolder(nodeId),
      onSetFolderColor: (nodeId: string, hue: number | null) => void updateFolder(nodeId, { color_hue: hue }),
      // The colour is picked when the field opens and kept in the state, so the folder is created
      // with that same one.
      onAddFolderToFolder: (parent: FolderPlace) =>
        startNaming({ addingFolderParentId: parent, newFolderHue: randomFolderHue() }),
      // Builds on the state at that moment, so quick typing can't bring back an older record.
      onNewFolderNameChange: (newFolderName: string) =>
        setState((current) => ({ ...current, newFolderName })),
      onCreateFolder: (parent: FolderPlace | null) => void createFolder(parent),
      onCancelAddFolder: () => setState(AT_REST),
      onAddNoteToFolder: (nodeId: string) => void addNoteToFolder(nodeId),
      // The same id may lead to two kinds of page: the account's own tree is tried first, then
      // each teamspace's, and where the path is found decides the section. Without a path nothing
      // happens.
      onOpenFolder: (nodeId: string) => {
        const { sidebar, navigate } = latest.current;
        const folderPathIds = findFolderPathIds(sidebar.treeData, nodeId);
        if (folderPathIds) return navigate({ section: 'home', folderPathIds });
        for (const { space, nodes } of sidebar.teamspaceTrees) {
          const path = findFolderPathIds(nodes, nodeId);
          if (path) return navigate({ section: 'teamspace', spaceId: space.id, folderPathIds: path });
        }
      },
      onNoteUpdate: async (nodeId: string, title: string) => {
        const note = findNote(nodeId);
        // Awaited and not caught, so the row that waits for it also learns of a failure.
        if (note) await latest.current.noteActions.renameNote(note, title);
      },
      onNoteDelete: (nodeId: string) => {
        const note = findNote(nodeId);
        // The row's node id only serves to find the note; the deletion takes the note's own id and
        // account.
        if (note) latest.current.noteActions.deleteNote(note.originalId, note.accountId);
      },
      onChangeDate: (noteId: string, lectureDate: string, accountId?: string | null) =>
        latest.current.noteActions.changeDate(noteId, lectureDate, accountId),
    } satisfies Partial<SidebarTreeController>;
  }, []);

  // The controller is a new object at each render, but the functions from `actions` stay the same
  // ones. SidebarTreeControllerProvider compares field by field, and relies on this to keep the
  // rows from being drawn again.
  return {
    controller: { ...state, ...actions, onShareNote: noteActions.shareNote },
    dialogs: (
      <>
        {noteActions.dialogs}
        {confirmDialog}
      </>
    ),
  };
}
