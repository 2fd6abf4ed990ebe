/*
 * Shows the channel with the given id: its top level, or the folder that the path of ids leads to.
 * `TeamspaceView` finds the channel among the sidebar's trees and handles the case that it isn't
 * there. `Teamspace` resolves the path within that tree and picks the page, with the recording
 * controls laid over either one. Opening a folder calls `go`, which navigates with a new path; the
 * path is never kept as state here.
 */
import { Users } from 'lucide-react';
import { lazy, Suspense, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useChannelDisplayName } from '#renderer/accounts/channel-names.ts';
import { TeamspaceActions } from '#renderer/accounts/teamspace-actions.tsx';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import type { TeamspaceTree } from '#renderer/notes/account-notes.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { FolderPageContainer } from '../folder-page.tsx';
import { HomeNoteList } from '../home-note-list.tsx';
import { Page } from '../page.tsx';
import { type FolderPath, useFolderPath } from '../use-folder-path.ts';
import { useWorkspaceMove, WorkspaceMoveBar } from './workspace-move-bar.tsx';

/**
 * `lazy` expects a module with a default export, and this one exports by name, so the import is
 * wrapped. The code of the controls is loaded when they are first drawn.
 */
const NewRecordingControls = lazy(async () => ({
  default: (await import('#renderer/recording/controls/new-recording-controls.tsx')).NewRecordingControls,
}));

/** The last rows can be scrolled above the recording controls. */
const BOTTOM_SPACE_PX = 200;

/** A channel with its notes, or one of its folders. */
export function TeamspaceView({ spaceId, folderPathIds }: { spaceId: string; folderPathIds: string[] }) {
  const { t } = useTranslation('sidebar');
  const { teamspaceTrees, isLoading } = useSidebar();
  const tree = teamspaceTrees.find(({ space }) => space.id === spaceId);
  // The key gives each channel an instance of its own, so state such as `isMoving` isn't carried
  // from one channel to the next. Loading is looked at only when the tree is absent, so a channel
  // already at hand stays on screen during a reload.
  if (tree) return <Teamspace key={spaceId} tree={tree} folderPathIds={folderPathIds} />;
  // Whoever was taken out of a channel finds this where it was.
  return isLoading ? null : (
    <p role="status" className="grid h-full place-content-center p-8 text-muted-foreground">
      {t('teamspaceNotFoundError')}
    </p>
  );
}

function Teamspace({ tree, folderPathIds }: { tree: TeamspaceTree; folderPathIds: string[] }) {
  const { navigate } = useNavigation();
  const name = useChannelDisplayName()(tree.space);
  const spaceId = tree.space.id;
  const go = (path: string[]) => navigate({ section: 'teamspace', spaceId, folderPathIds: path });
  // The third argument resolves the path in this channel's tree. Without it the hook would fall
  // back to the personal notes.
  const place = useFolderPath(folderPathIds, go, tree.nodes);
  // Null stands for the channel's top level, where the path leads to no folder.
  const folderId = place.folder?.originalId ?? null;
  // Stays the same object while both ids do, so that the controls don't get a new destination with
  // every render.
  const destination = useMemo(() => ({ spaceId, folderId }), [spaceId, folderId]);
  return (
    <div className="relative h-full">
      {/* Over the page's end, but the keyboard comes to them before all of the notes. */}
      <div className="pointer-events-none absolute inset-x-0 bottom-0 z-10 bg-linear-to-t from-35% from-background to-transparent">
        <Suspense>
          <NewRecordingControls destination={destination} />
        </Suspense>
      </div>
      {place.folder ? (
        <FolderPageContainer
          {...place}
          // What is being named in one folder isn't in the next.
          key={place.folder.id}
          folder={place.folder}
          onNavigate={go}
          breadcrumbRootLabel={name}
        />
      ) : (
        <TeamspaceRootPage {...place} tree={tree} name={name} />
      )}
    </div>
  );
}

/**
 * The summary counts what this page lists, so a note inside a folder isn't part of `noteCount`.
 */
function TeamspaceRootPage({
  tree,
  name,
  folders,
  notes,
  onOpenFolder,
}: { tree: TeamspaceTree; name: string } & Pick<FolderPath, 'folders' | 'notes' | 'onOpenFolder'>) {
  const { t } = useTranslation('emptyState');
  // Concerns the whole workspace, not just this channel. Its `content` also steers the list below:
  // at 'nothing' the bar already says that the workspace is empty, so the list doesn't say it
  // again.
  const move = useWorkspaceMove(tree.space);
  const memberCount = tree.space.members.length;
  return (
    <Page bottomSpace={BOTTOM_SPACE_PX}>
      <header className="flex items-start gap-4">
        <div className="min-w-0 flex-1">
          <h1 className="flex items-center gap-2 font-semibold text-xl leading-8">
            <Users className="size-5 shrink-0 text-muted-foreground" aria-hidden />
            <span className="wrap-break-word min-w-0">{name}</span>
          </h1>
          <p className="mt-0.5 text-muted-foreground text-sm tabular-nums">
            {t('teamspaceSummary', { folderCount: folders.length, noteCount: notes.length, memberCount })}
          </p>
        </div>
        <div className="flex shrink-0 items-center gap-0.5">
          <TeamspaceActions space={tree.space} toolbar />
        </div>
      </header>
      <WorkspaceMoveBar {...move} />
      <HomeNoteList
        folders={folders}
        notes={notes}
        onOpenFolder={onOpenFolder}
        folderLayout="grid"
        showEmpty={move.content !== 'nothing'}
        enableDnd
      />
    </Page>
  );
}
