/*
 * Decides which sidebar fills the left column. `chooseSidebarFace` weighs the location, the
 * account, the team space trees and the workspaces, and its answer leads to a notice, the personal
 * notes, the wiki or the channels of the active workspace. The notice can read the workspaces
 * again, and the choice is made anew with each render.
 */
import { useTranslation } from 'react-i18next';
import { useWorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { Sidebar } from '#renderer/kit/sidebar.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { WorkspaceChannelSidebar } from './channel-sidebar.tsx';
import { SidebarActions } from './entries/sidebar-actions.tsx';
import { LectureSidebar } from './lecture-sidebar.tsx';
import { chooseSidebarFace, type SidebarFace } from './sidebar-face.ts';
import { WikiSidebar } from './wiki-sidebar.tsx';

/** The left column of the main window: the sidebar of the account whose notes are provided around it. */
export function AccountSidebarContent() {
  const { accountId, teamspaceTrees } = useSidebar();
  const { currentLocation } = useNavigation();
  const workspaces = useWorkspaceNavigation();
  const face = chooseSidebarFace(currentLocation, accountId ?? null, teamspaceTrees, workspaces);
  if (face.kind === 'placeholder') return <WorkspacePlaceholder notice={face.notice} />;
  if (face.kind === 'personal') return <LectureSidebar />;
  if (face.kind === 'wiki') return <WikiSidebar />;
  // The other faces have returned by now. Should there be no active workspace all the same, the
  // channel sidebar draws nothing.
  const { activeWorkspace } = workspaces;
  // Made anew for each workspace, so that nothing that is open there stays open here.
  return <WorkspaceChannelSidebar key={`${activeWorkspace?.accountId}:${activeWorkspace?.workspace.id}`} />;
}

/**
 * Loading is a quiet status without a button; every other notice is an alert with a retry. Only
 * 'unavailable' has its text in the common namespace. The others build their key, so 'loading'
 * reads `workspaces.loading`.
 */
function WorkspacePlaceholder({ notice }: Pick<SidebarFace & { kind: 'placeholder' }, 'notice'>) {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  // A refresh that fails is only logged, and the notice stays for another try.
  const { refresh } = useWorkspaceNavigation();
  const isLoading = notice === 'loading';
  return (
    <Sidebar>
      <div className="grid gap-3 p-4 text-sm">
        <p role={isLoading ? 'status' : 'alert'} className="text-muted-foreground">
          {notice === 'unavailable' ? tCommon('workspaceUx.workspaceUnavailable') : t(`workspaces.${notice}`)}
        </p>
        {!isLoading && (
          <Button
            variant="outline"
            size="sm"
            onClick={() => refresh().catch((error) => console.error('Failed to read the workspaces:', error))}
          >
            {t('accounts.retry')}
          </Button>
        )}
      </div>
      <div className="flex-1" />
      <SidebarActions />
    </Sidebar>
  );
}
