import { Ellipsis, Plus, Users } from 'lucide-react';
import { lazy, type ReactNode, Suspense, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useChannelDisplayName } from '#renderer/accounts/channel-names.ts';
import { WorkspaceIcon } from '#renderer/accounts/workspaces/workspace-icon.tsx';
import { useWorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import {
  SidebarGroup,
  SidebarGroupLabel,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
} from '#renderer/kit/sidebar.tsx';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';

const TeamspaceActions = lazy(async () => ({
  default: (await import('#renderer/accounts/teamspace-actions.tsx')).TeamspaceActions,
}));
const WorkspaceActions = lazy(async () => ({
  default: (await import('#renderer/accounts/workspaces/workspace-actions.tsx')).WorkspaceActions,
}));
const WorkspaceCreateDialog = lazy(async () => ({
  default: (await import('#renderer/accounts/workspaces/workspace-create-dialog.tsx')).WorkspaceCreateDialog,
}));

const ON_ROW =
  'absolute top-0 right-0.5 size-7 text-muted-foreground opacity-0 focus-visible:opacity-100 group-focus-within/card:opacity-100 group-hover/card:opacity-100 data-[state=open]:opacity-100';

/** Beside the personal notes: the account's workspaces, and channels from before there were any. */
export function TeamspaceSection() {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  const accountId = useSidebarPart((sidebar) => sidebar.accountId) ?? null;
  const trees = useSidebarPart(({ teamspaceTrees }) => teamspaceTrees);
  const refreshTreeData = useSidebarPart((sidebar) => sidebar.refreshTreeData);
  const { memberships, refresh, openWorkspace, openNewWorkspace } = useWorkspaceNavigation();
  const { navigate } = useNavigation();
  const nameOf = useChannelDisplayName();
  const [isCreating, setCreating] = useState(false);
  const own = memberships.filter((membership) => membership.accountId === accountId);
  const loose = trees.flatMap(({ space }) => (space.workspace_id === null ? [space] : []));
  // The way to a first workspace is in the account's menu.
  if (accountId === null || own.length + loose.length === 0) return null;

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
        {loose.map((space) => (
          <Row
            key={space.id}
            icon={<Users aria-hidden className="text-muted-foreground" strokeWidth={1.75} />}
            name={nameOf(space)}
            onOpen={() => navigate({ section: 'teamspace', spaceId: space.id, folderPathIds: [], accountId })}
          >
            <TeamspaceActions space={space} card className="absolute top-0 right-0.5" />
          </Row>
        ))}
      </SidebarMenu>
      {isCreating && (
        <Suspense>
          <WorkspaceCreateDialog
            accountId={accountId}
            open
            onOpenChange={setCreating}
            onCreated={async (workspaceId) => {
              await readAgain();
              openNewWorkspace(accountId, workspaceId);
            }}
          />
        </Suspense>
      )}
    </SidebarGroup>
  );
}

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
      <SidebarMenuButton className="h-7" onClick={onOpen}>
        {icon}
        <span className="sidebar-title-fade flex-1">{name}</span>
      </SidebarMenuButton>
      <Suspense>{children}</Suspense>
    </SidebarMenuItem>
  );
}
