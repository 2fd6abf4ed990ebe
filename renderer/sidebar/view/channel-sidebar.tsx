/*
 * Shows a workspace's channels as a navigation list, with pinned buttons above and the shared
 * footer below. The sidebar provider's trees are narrowed to the joined channels, and that one
 * list feeds the navigation, the lookup of the open channel and the dialog for a new note. Adding
 * a note goes straight to the open channel, or through the dialog if none is open. Clicking a
 * channel only navigates; the highlight follows from the active channel that the workspace
 * navigation then reports.
 */
import { Users } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useWorkspaceNavigation, type WorkspaceMembership } from '../../accounts/workspace-navigation.ts';
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../../kit/dialog.tsx';
import { useNavigation } from '../../shell/navigation/navigation-provider.tsx';
import type { TeamspaceTree } from '../account-notes.ts';
import { useSidebar } from '../sidebar-provider.tsx';
import { SidebarPinnedButtons } from './pinned-buttons.tsx';
import { SidebarActions } from './sidebar-actions.tsx';
import {
  Sidebar,
  SidebarContent,
  SidebarGroup,
  SidebarGroupLabel,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
} from './sidebar-kit.tsx';
import { useAddNote } from './use-add-note.ts';

/** The workspace's channels that the account has joined. */
function channelsOf({ accountId, workspace }: WorkspaceMembership, trees: readonly TeamspaceTree[]) {
  // The trees can belong to several accounts, so the account is matched first and the workspace
  // after it. The member check is separate: a space can be in the workspace without this account
  // being in it. A deleted or archived space is dropped even if the account is still a member.
  return trees
    .filter((tree) => tree.accountId === accountId)
    .map((tree) => tree.space)
    .filter(
      (space) =>
        space.workspace_id === workspace.id &&
        !space.deleted_at &&
        !space.archived_at &&
        space.members.some((member) => member.user_id === accountId),
    );
}

/** The sidebar inside a team workspace: its channels instead of the personal notes. */
export function WorkspaceChannelSidebar() {
  const { t } = useTranslation('common');
  const { t: tSidebar } = useTranslation('sidebar');
  const { activeWorkspace, activeChannel } = useWorkspaceNavigation();
  const { teamspaceTrees, isLoading } = useSidebar();
  const { currentLocation, navigate } = useNavigation();
  const addNote = useAddNote();
  const [isChoosing, setIsChoosing] = useState(false);
  // This has to stay below the hooks: React needs them called in the same order whether or not a
  // workspace is active.
  if (!activeWorkspace) return null;

  const { accountId } = activeWorkspace;
  const channels = channelsOf(activeWorkspace, teamspaceTrees);
  // Looked up in the filtered list, not taken from `activeChannel` directly: an active channel
  // that was archived or left gives undefined, so no row is highlighted and a new note asks for
  // its channel.
  const current = channels.find((channel) => channel.id === activeChannel?.id);
  // An empty list disables adding, as the dialog would have nothing to offer. The same emptiness
  // shows the status line, which tells a list still loading from one that is really empty.
  return (
    <Sidebar>
      <SidebarPinnedButtons
        onOpenSearch={() => undefined}
        onShowPlugins={() => navigate({ section: 'plugins', accountId })}
        onShowChat={() => navigate({ section: 'chat', accountId })}
        onShowWiki={() => navigate({ section: 'wiki', accountId })}
        onAddNote={() => (current ? void addNote({ spaceId: current.id }) : setIsChoosing(true))}
        isAddNoteDisabled={channels.length === 0}
        isPluginsActive={currentLocation.section === 'plugins'}
        isChatActive={currentLocation.section === 'chat'}
        isWikiActive={false}
      />
      <SidebarContent>
        <SidebarGroup>
          <SidebarGroupLabel asChild>
            <h2>{t('workspaceUx.channels')}</h2>
          </SidebarGroupLabel>
          <nav aria-label={t('workspaceUx.channels')}>
            <SidebarMenu>
              {channels.map(({ id, name }) => (
                <SidebarMenuItem key={id}>
                  <SidebarMenuButton
                    className="h-7"
                    isActive={id === current?.id}
                    aria-current={id === current?.id ? 'page' : undefined}
                    onClick={() =>
                      navigate({ section: 'teamspace', spaceId: id, folderPathIds: [], accountId })
                    }
                  >
                    <Users aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
                    <span className="sidebar-title-fade flex-1">{name}</span>
                  </SidebarMenuButton>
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

      <Dialog open={isChoosing} onOpenChange={setIsChoosing}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>{tSidebar('addNote')}</DialogTitle>
            <DialogDescription>{t('workspaceUx.chooseNoteChannel')}</DialogDescription>
          </DialogHeader>
          <div className="-mx-2 max-h-72 overflow-y-auto">
            {channels.map(({ id, name }) => (
              <SidebarMenuButton
                key={id}
                onClick={() => {
                  // The dialog closes before the note exists. The promise can be dropped because
                  // `addNote` catches a failure itself and shows a toast, and it ignores a second
                  // call while the first is running.
                  setIsChoosing(false);
                  void addNote({ spaceId: id });
                }}
              >
                <Users aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
                <span className="truncate">{name}</span>
              </SidebarMenuButton>
            ))}
          </div>
        </DialogContent>
      </Dialog>
    </Sidebar>
  );
}
