/*
 * Draws the sidebar group that lists an account's workspaces, followed by the channels that belong
 * to no workspace. Memberships come from the workspace navigation and channel trees from the
 * sidebar; both are narrowed to what belongs here and drawn through the same row layout. A
 * workspace row only navigates, while a channel row can also unfold its folders and notes in
 * place. What is unfolded is kept in the sidebar's shared set of expanded ids, not here. Menus and
 * the dialog load on demand, and a change made through them leads to both lists being read again.
 */
import { ChevronRight, Ellipsis, Plus } from 'lucide-react';
import { lazy, type ReactNode, Suspense, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useChannelDisplayName } from '#renderer/accounts/channel-names.ts';
import { WorkspaceIcon } from '#renderer/accounts/workspaces/workspace-icon.tsx';
import { useWorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import {
  SidebarGroup,
  SidebarGroupLabel,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
} from '#renderer/kit/sidebar.tsx';
import type { TeamspaceTree } from '#renderer/notes/account-notes.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar, useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import { accountTreeNodeId, type SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { useSidebarTreeOverId } from './tree/drag-and-drop.tsx';
import { useSidebarTreeController } from './tree/tree-controller.tsx';
import { TreeList } from './tree/tree-list.tsx';
import { listTreeRows } from './tree/tree-rows.ts';
import { useTreeKeys } from './tree/use-tree-keys.ts';

/**
 * `lazy` wants a module with a default export, so the named one is wrapped. Loading starts at the
 * first render, which therefore needs a `Suspense` above it: `Row` has one for its menu, and the
 * dialog has its own.
 */
const TeamspaceActions = lazy(async () => ({
  default: (await import('#renderer/accounts/teamspace-actions.tsx')).TeamspaceActions,
}));
const WorkspaceActions = lazy(async () => ({
  default: (await import('#renderer/accounts/workspaces/workspace-actions.tsx')).WorkspaceActions,
}));
const WorkspaceCreateDialog = lazy(async () => ({
  default: (await import('#renderer/accounts/workspaces/workspace-create-dialog.tsx')).WorkspaceCreateDialog,
}));

/**
 * Hidden by opacity alone, so the button can still take the keyboard's focus and then shows
 * itself. The `card` variants answer to the `group/card` class on the item in `Row`; the last one
 * keeps the button in view while its state is open, even when the pointer has left the row.
 */
const ON_ROW =
  'absolute top-0 right-0.5 size-7 text-muted-foreground opacity-0 focus-visible:opacity-100 group-focus-within/card:opacity-100 group-hover/card:opacity-100 data-[state=open]:opacity-100';

/** Beside the personal notes: the account's workspaces, and channels from before there were any. */
export function TeamspaceSection() {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  // Undefined becomes null here, so that the one strict check below covers both ways of having no
  // account.
  const accountId = useSidebarPart((sidebar) => sidebar.accountId) ?? null;
  const trees = useSidebarPart(({ teamspaceTrees }) => teamspaceTrees);
  const refreshTreeData = useSidebarPart((sidebar) => sidebar.refreshTreeData);
  const { memberships, refresh, openWorkspace, openNewWorkspace } = useWorkspaceNavigation();
  // All hooks stand above the early return, because React needs the same hook calls at every
  // render.
  const [isCreating, setCreating] = useState(false);
  // Memberships can be those of several accounts; only the ones of the account shown are wanted.
  const own = memberships.filter((membership) => membership.accountId === accountId);
  const loose = trees.filter(({ space }) => space.workspace_id === null);
  // The way to a first workspace is in the account's menu.
  if (accountId === null || own.length + loose.length === 0) return null;

  // One after the other: the trees are read once the memberships are in, and not at all if reading
  // those fails. The promise lets the caller wait for both.
  const readAgain = async () => {
    await refresh();
    await refreshTreeData();
  };
  return (
    <SidebarGroup>
      <SidebarGroupLabel className="group/card pr-0.5">
        <h2 className="flex-1">{t('workspaces.title')}</h2>
        <IconButton
          label={tCommon('workspaceUx.createWorkspace')}
          className="size-7 text-muted-foreground opacity-0 focus-visible:opacity-100 group-hover/card:opacity-100"
          onClick={appOnly(() => setCreating(true))}
        >
          <Plus aria-hidden />
        </IconButton>
      </SidebarGroupLabel>
      <SidebarMenu>
        {own.map((membership) => {
          const { id, name } = membership.workspace;
          return (
            <Row
              key={id}
              icon={<WorkspaceIcon kind={{ teamName: name ?? '' }} />}
              name={name ?? ''}
              onOpen={() => openWorkspace(accountId, id)}
            >
              <WorkspaceActions membership={membership} onChanged={readAgain}>
                <IconButton label={`${name} ${t('more')}`} className={ON_ROW}>
                  <Ellipsis aria-hidden />
                </IconButton>
              </WorkspaceActions>
            </Row>
          );
        })}
        {loose.map((tree) => (
          <LooseChannel key={tree.space.id} tree={tree} accountId={accountId} />
        ))}
      </SidebarMenu>
      {isCreating && (
        <Suspense>
          <WorkspaceCreateDialog
            accountId={accountId}
            open
            onOpenChange={setCreating}
            onCreated={(workspaceId) => {
              // The way to the new workspace is taken before the lists are read again, so it
              // doesn't wait for them. The dialog gets the promise of the reading.
              openNewWorkspace(accountId, workspaceId);
              return readAgain();
            }}
          />
        </Suspense>
      )}
    </SidebarGroup>
  );
}

/** With what is in it, once it is opened. */
function LooseChannel({ tree: { space, nodes }, accountId }: { tree: TeamspaceTree; accountId: string }) {
  const { t } = useTranslation('sidebar');
  const { navigate } = useNavigation();
  const { expandedFolderIds, toggleFolderExpanded } = useSidebar();
  const name = useChannelDisplayName()(space);
  // The `space-` prefix marks the id as a channel's, since it goes into the same set of expanded
  // ids as those of folders.
  const rowId = accountTreeNodeId(accountId, `space-${space.id}`);
  const isOpen = expandedFolderIds.has(rowId);
  return (
    <>
      <Row
        icon={
          <button
            type="button"
            aria-label={t(isOpen ? 'collapseFolder' : 'expandFolder', { name })}
            aria-expanded={isOpen}
            className="grid size-5 place-items-center rounded-sm text-muted-foreground outline-none hover:bg-foreground/8 focus-visible:ring-2 focus-visible:ring-ring"
            onClick={() => toggleFolderExpanded(rowId)}
          >
            <ChevronRight
              aria-hidden
              className={cn('size-3.5 transition-transform duration-150', isOpen && 'rotate-90')}
            />
          </button>
        }
        name={name}
        onOpen={() => navigate({ section: 'teamspace', spaceId: space.id, folderPathIds: [], accountId })}
      >
        <TeamspaceActions space={space} card className="absolute top-0 right-0.5" />
      </Row>
      {isOpen && nodes.length > 0 && <ChannelRows name={name} nodes={nodes} />}
    </>
  );
}

/**
 * A component of its own, so that its hooks run and its rows are listed only while the channel is
 * open and has something in it.
 */
function ChannelRows({ name, nodes }: { name: string; nodes: readonly SidebarTreeNode[] }) {
  const { expandedFolderIds } = useSidebar();
  const { addingFolderParentId } = useSidebarTreeController();
  const { selectedNoteId } = useNote();
  const overId = useSidebarTreeOverId();
  // The target under the pointer changes often during a drag; the memo keeps that from listing the
  // rows again.
  const rows = useMemo(
    () => listTreeRows(nodes, expandedFolderIds, addingFolderParentId),
    [nodes, expandedFolderIds, addingFolderParentId],
  );
  // The keys move within this channel's rows alone. `TreeList` must get the same rows, or the tab
  // stop could name a row that isn't drawn.
  const { tabStopId, selectedRowId, keyHandlers } = useTreeKeys(rows, selectedNoteId);
  return (
    <li className="pl-4" {...keyHandlers}>
      <TreeList
        rows={rows}
        label={name}
        overId={overId}
        tabStopId={tabStopId}
        selectedRowId={selectedRowId}
      />
    </li>
  );
}

/**
 * The icon lies over the main button instead of in it, because a button can't hold another button.
 * Clicks pass through a plain icon to the row, while an icon that is itself a button takes them.
 * The `Suspense` around the actions lets the row show before its menu has loaded.
 */
function Row({
  icon,
  name,
  onOpen,
  children,
}: {
  icon: ReactNode;
  name: string;
  onOpen: () => void;
  /** What can be done with it. */
  children: ReactNode;
}) {
  return (
    <SidebarMenuItem className="group/card">
      <span className="pointer-events-none absolute top-1 left-1.5 grid size-5 place-items-center [&>button]:pointer-events-auto">
        {icon}
      </span>
      <SidebarMenuButton className="h-7 pl-8" onClick={onOpen}>
        <span className="sidebar-title-fade flex-1">{name}</span>
      </SidebarMenuButton>
      <Suspense>{children}</Suspense>
    </SidebarMenuItem>
  );
}
