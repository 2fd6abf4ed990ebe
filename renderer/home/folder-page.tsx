/*
 * Puts a folder's page together from breadcrumb, header, an input for a new subfolder, the list of
 * contents and the dialogs. One controller from `useSidebarTree` serves both the header and the
 * input, so an action begun in the header can open the input below it. Sharing comes from a
 * separate hook and is merged into the header's copy of the controller.
 */
import { useTranslation } from 'react-i18next';
import type { FolderNode, NoteNode } from '#renderer/notes/tree-model.ts';
import { useFolderShareUrl, useShareFolder } from '#renderer/sharing/share-folder.tsx';
import { FolderColorDot } from '#renderer/sidebar/folders/folder-color-dot.tsx';
import { InlineInput } from '#renderer/sidebar/rows/inline-input.tsx';
import type { SidebarTreeController } from '#renderer/sidebar/tree/tree-controller.tsx';
import { useSidebarTree } from '#renderer/sidebar/tree/use-sidebar-tree.tsx';
import { FolderPageHeader } from './folder-page-header.tsx';
import { HomeBreadcrumb } from './home-breadcrumb.tsx';
import { HomeNoteList } from './home-note-list.tsx';
import { Page } from './page.tsx';

/** One folder: the way to it, what can be done with it, and what is in it. */
export function FolderPageContainer({
  chain,
  folder,
  folders,
  notes,
  onNavigate,
  onOpenFolder,
  onLectureNoteCreated,
  breadcrumbRootLabel,
}: {
  /** From the top of the notes down to the folder. */
  chain: readonly FolderNode[];
  /**
   * Expected to be the last member of `chain`, since leaving the folder after its deletion drops
   * just that member.
   */
  folder: FolderNode;
  /**
   * What the folder holds directly is passed in; the lengths of both lists also become the counts
   * in the header.
   */
  folders: readonly FolderNode[];
  notes: readonly NoteNode[];
  /** To another path of folders; an empty one is the top. */
  onNavigate: (folderPathIds: string[]) => void;
  onOpenFolder: (folder: FolderNode) => void;
  onLectureNoteCreated?: ((noteId: string) => void) | undefined;
  breadcrumbRootLabel?: string;
}) {
  const { controller, dialogs } = useSidebarTree({
    // Goes to the parent once the folder is gone: from a chain with the ids a, b, c to ['a', 'b'],
    // and from a folder at the top level to [], which is the top.
    onFolderDeleted: () => onNavigate(chain.slice(0, -1).map(({ id }) => id)),
    onNoteAdded: onLectureNoteCreated,
  });
  // The opener can be missing. Then the spread below adds nothing, and the controller's own
  // `onShareFolder`, if it has one, stays in force.
  const { openShareFolderDialog, ShareFolderDialogElement } = useShareFolder();
  const shareUrl = useFolderShareUrl(folder.accountId, folder.originalId);
  return (
    <Page bar={<HomeBreadcrumb chain={chain} onNavigate={onNavigate} rootLabel={breadcrumbRootLabel} />}>
      <FolderPageHeader
        folder={folder}
        folderCount={folders.length}
        noteCount={notes.length}
        controller={{
          ...controller,
          ...(openShareFolderDialog && {
            // The header calls this with `folder.id`, but the handler ignores the argument and
            // shares by `originalId`, the same id that the share link is asked for.
            onShareFolder: () => openShareFolderDialog(folder.originalId, folder.name),
          }),
        }}
        shareUrl={shareUrl}
      />
      {controller.addingFolderParentId === folder.id && (
        <NewSubfolder folder={folder} controller={controller} />
      )}
      <HomeNoteList
        folders={folders}
        notes={notes}
        onOpenFolder={onOpenFolder}
        folderLayout="grid"
        showEmpty
        enableDnd
      />
      {dialogs}
      {ShareFolderDialogElement}
    </Page>
  );
}

/**
 * Holds no text itself: the name and the colour being chosen live in the controller, and
 * submitting only tells it which folder is the parent.
 */
function NewSubfolder({ folder, controller }: { folder: FolderNode; controller: SidebarTreeController }) {
  const { t } = useTranslation('sidebar');
  return (
    <div className="flex h-11 items-center gap-2 rounded-lg border bg-card px-3">
      <FolderColorDot hue={controller.newFolderHue} />
      <InlineInput
        value={controller.newFolderName}
        onChange={controller.onNewFolderNameChange}
        onSubmit={() => controller.onCreateFolder(folder.id)}
        onCancel={controller.onCancelAddFolder}
        placeholder={t('enterFolderName')}
      />
    </div>
  );
}
