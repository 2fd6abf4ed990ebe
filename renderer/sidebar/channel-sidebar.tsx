/*
 * Lists the channels of the active workspace between the pinned buttons and the foot of the
 * sidebar. `useChannelNotes` gives the channels, the current one and the way to add a note;
 * `useWorkspaceNavigation` gives the workspace and its refresh. A click on a row only navigates,
 * and the highlight follows from the current channel that comes back. The menus are loaded apart
 * from the list, so the channel names needn't wait for them.
 */
import { Ellipsis, Users } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { useTranslation } from 'react-i18next';
import { useChannelDisplayName } from '#renderer/accounts/channel-names.ts';
import { useWorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import {
  Sidebar,
  SidebarContent,
  SidebarGroup,
  SidebarGroupLabel,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
} from '#renderer/kit/sidebar.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { SidebarPinnedButtons } from './entries/pinned-buttons.tsx';
import { SidebarActions } from './entries/sidebar-actions.tsx';
import { useChannelNotes } from './use-channel-notes.tsx';

/**
 * `lazy` wants a default export, so the named one is wrapped as such. The import starts when the
 * first channel row is drawn.
 */
const TeamspaceActions = lazy(async () => ({
  default: (await import('#renderer/accounts/teamspace-actions.tsx')).TeamspaceActions,
}));

/**
 * Imported when the heading is first drawn. Its own Suspense boundary keeps the heading's text on
 * screen meanwhile; the button inside the menu appears together with it.
 */
const WorkspaceActions = lazy(async () => ({
  default: (await import('#renderer/accounts/workspaces/workspace-actions.tsx')).WorkspaceActions,
}));

/** The sidebar inside a team workspace: its channels instead of the personal notes. */
export function WorkspaceChannelSidebar() {
  const { t } = useTranslation('common');
  const { t: tSidebar } = useTranslation('sidebar');
  const { activeWorkspace, refresh, openCreatedChannel } = useWorkspaceNavigation();
  const { isLoading, refreshTreeData } = useSidebar();
  const { navigate } = useNavigation();
  // `current` has to be one of the objects in `channels`: the rows compare by identity, so an
  // equal copy would highlight none of them.
  const { channels, current, addNote, chooser } = useChannelNotes();
  const nameOf = useChannelDisplayName();
  // Every hook has run by here, so leaving early doesn't change their order. Without a workspace
  // there is no account to navigate in and no membership to manage.
  if (!activeWorkspace) return null;

  // Goes with the pinned buttons, a created channel and each navigation, so that they all stay in
  // the account of this workspace.
  const { accountId } = activeWorkspace;
  // While the list is empty, adding a note is disabled, and `isLoading` decides whether the line
  // below speaks of loading or of no channels.
  return (
    <Sidebar>
      <SidebarPinnedButtons
        accountId={accountId}
        onAddNote={addNote}
        isAddNoteDisabled={channels.length === 0}
      />
      <SidebarContent>
        <SidebarGroup>
          <SidebarGroupLabel className="pr-0.5">
            <h2 className="flex-1">{t('workspaceUx.channels')}</h2>
            <Suspense>
              <WorkspaceActions
                membership={activeWorkspace}
                onChanged={async () => {
                  // The workspaces are read before the trees. If the first read fails, the second
                  // isn't started, and the rejection goes back to the caller of `onChanged`.
                  await refresh();
                  await refreshTreeData();
                }}
                onChannelCreated={(channelId) =>
                  openCreatedChannel(accountId, activeWorkspace.workspace.id, channelId)
                }
              >
                <IconButton label={t('workspaceUx.manageWorkspace')} className="size-7">
                  <Ellipsis aria-hidden />
                </IconButton>
              </WorkspaceActions>
            </Suspense>
          </SidebarGroupLabel>
          <nav aria-label={t('workspaceUx.channels')}>
            <SidebarMenu>
              {channels.map((channel) => (
                <SidebarMenuItem key={channel.id} className="group/card">
                  <SidebarMenuButton
                    className="h-7"
                    isActive={channel === current}
                    aria-current={channel === current ? 'page' : undefined}
                    onClick={() =>
                      navigate({
                        section: 'teamspace',
                        spaceId: channel.id,
                        folderPathIds: [],
                        accountId,
                      })
                    }
                  >
                    <Users aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
                    <span className="sidebar-title-fade flex-1">{nameOf(channel)}</span>
                  </SidebarMenuButton>
                  <Suspense>
                    <TeamspaceActions space={channel} card className="absolute top-0 right-0.5" />
                  </Suspense>
                </SidebarMenuItem>
              ))}
            </SidebarMenu>
          </nav>
          {channels.length === 0 && (
            <p role="status" className="px-2 py-1 text-muted-foreground text-sm">
              {isLoading ? tSidebar('workspaces.loading') : t('workspaceUx.noChannels')}
            </p>
          )}
        </SidebarGroup>
      </SidebarContent>
      <SidebarActions />
      {chooser}
    </Sidebar>
  );
}
