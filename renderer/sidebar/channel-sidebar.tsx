import { Users } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { useTranslation } from 'react-i18next';
import { useWorkspaceNavigation } from '#renderer/accounts/workspace-navigation.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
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

const TeamspaceActions = lazy(async () => ({
  default: (await import('#renderer/accounts/teamspace-actions.tsx')).TeamspaceActions,
}));

/** The sidebar inside a team workspace: its channels instead of the personal notes. */
export function WorkspaceChannelSidebar() {
  const { t } = useTranslation('common');
  const { t: tSidebar } = useTranslation('sidebar');
  const { activeWorkspace } = useWorkspaceNavigation();
  const { isLoading } = useSidebar();
  const { navigate } = useNavigation();
  const { channels, current, addNote, chooser } = useChannelNotes();
  if (!activeWorkspace) return null;

  const { accountId } = activeWorkspace;
  return (
    <Sidebar>
      <SidebarPinnedButtons
        accountId={accountId}
        onAddNote={addNote}
        isAddNoteDisabled={channels.length === 0}
      />
      <SidebarContent>
        <SidebarGroup>
          <SidebarGroupLabel asChild>
            <h2>{t('workspaceUx.channels')}</h2>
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
                    <span className="sidebar-title-fade flex-1">{channel.name}</span>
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
