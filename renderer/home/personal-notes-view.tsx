/*
 * Shows the account's own notes, either at the top level or inside a folder. The path comes from
 * the caller and changes go back through onNavigate, so this view keeps no place of its own.
 * useFolderPath turns the path into a folder and its contents: with a folder, the whole view is
 * handed to FolderPageContainer; without one, a page with a heading, actions and the list is
 * drawn. Only the dialog for a new folder has state here.
 */
import { FolderPlus, Lock, NotebookText } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { PrivateNoteActions } from '#renderer/recording/private-note-actions.tsx';
import { AddFolderDialog } from './add-folder-dialog.tsx';
import { FolderPageContainer } from './folder-page.tsx';
import { HomeBreadcrumb } from './home-breadcrumb.tsx';
import { HomeNoteList } from './home-note-list.tsx';
import { Page } from './page.tsx';
import { useFolderPath } from './use-folder-path.ts';

/** The notes that belong to the account itself, and to no team space. */
export function PersonalNotesView({
  folderPathIds,
  onNavigate,
}: {
  /**
   * Empty at the top level.
   */
  folderPathIds: readonly string[];
  onNavigate: (folderPathIds: string[]) => void;
}) {
  const { t } = useTranslation('sidebar');
  const { t: tEmpty } = useTranslation('emptyState');
  const { t: tCommon } = useTranslation('common');
  const { accountId } = useSidebar();
  // Kept above the branch for an open folder, as all hooks here are: React needs them called in
  // the same order whether or not the early return is taken.
  const [isAddingFolder, setAddingFolder] = useState(false);
  // Used for the section's label, the heading and the root of the breadcrumb, so that the place
  // has one name at every depth.
  const name = t('accounts.myNotes');
  // Spread whole into the folder page below. There folder is passed once more after the spread,
  // because only place.folder itself has been checked to be present.
  const place = useFolderPath(folderPathIds, onNavigate);
  const { folders, notes, onOpenFolder } = place;
  // The dialog for a new folder isn't part of this branch; it belongs to the top level alone.
  if (place.folder) {
    return (
      <section aria-label={name} className="h-full">
        <FolderPageContainer
          {...place}
          // What is being named in one folder isn't in the next.
          key={place.folder.id}
          folder={place.folder}
          onNavigate={onNavigate}
          breadcrumbRootLabel={name}
        />
      </section>
    );
  }
  // At the top level the breadcrumb has an empty chain and shows just its root. The summary counts
  // the same two arrays that the list receives: 3 folders and 12 notes there give a folderCount of
  // 3 and a noteCount of 12.
  return (
    <section aria-label={name} className="h-full">
      <Page bar={<HomeBreadcrumb chain={[]} onNavigate={onNavigate} rootLabel={name} />}>
        <header className="flex flex-wrap items-start gap-4">
          <div className="min-w-0 flex-1">
            <h1 className="flex items-center gap-2 font-semibold text-xl leading-8">
              <NotebookText className="size-5 text-muted-foreground" aria-hidden />
              {name}
            </h1>
            <p className="mt-0.5 text-muted-foreground text-sm tabular-nums">
              {tEmpty('folderSummary', { folderCount: folders.length, noteCount: notes.length })}
            </p>
          </div>
          <div className="flex items-center gap-2">
            <PrivateNoteActions accountId={accountId} folderId={null} />
            <IconButton
              label={t('addFolder')}
              variant="outline"
              size="icon"
              onClick={() => setAddingFolder(true)}
            >
              <FolderPlus aria-hidden />
            </IconButton>
          </div>
        </header>
        <p className="flex items-center gap-2 text-muted-foreground text-sm">
          <Lock className="size-4 shrink-0" aria-hidden />
          {tCommon('workspaceUx.privateNotesDescription')}
        </p>
        <HomeNoteList
          folders={folders}
          notes={notes}
          onOpenFolder={onOpenFolder}
          folderLayout="grid"
          showEmpty
          enableDnd
        />
      </Page>
      <AddFolderDialog open={isAddingFolder} onClose={() => setAddingFolder(false)} />
    </section>
  );
}
