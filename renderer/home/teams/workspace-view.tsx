/*
 * Fills the window while a workspace has no channel to show. It draws a spinner while the answer
 * is still open, a notice when there is no active workspace, or a button to add a channel.
 * Everything but the open state of the create dialog comes from the workspace navigation and the
 * sidebar, and both are read again when that dialog reports a change.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { WorkspaceManager } from '#renderer/accounts/workspaces/workspace-manager.tsx';
import { useWorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { joinedChannels } from '#renderer/notes/channels.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';

/** A workspace without a channel to open; with one, the window goes on there at once. */
export function WorkspaceView() {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  const { activeWorkspace, awaitingWorkspace, readyAccountIds, refresh, openCreatedChannel } =
    useWorkspaceNavigation();
  const { accountId, teamspaceTrees, isLoading, refreshTreeData } = useSidebar();
  const [isCreating, setCreating] = useState(false);

  const hasChannel =
    activeWorkspace &&
    joinedChannels(
      { accountId: activeWorkspace.accountId, workspaceId: activeWorkspace.workspace.id },
      teamspaceTrees,
    ).length > 0;
  // An account that isn't among the ready ones counts as still being read, even if the sidebar has
  // finished loading.
  const isReading = isLoading || !readyAccountIds.includes(accountId ?? '');
  // A workspace with a channel gets the spinner, as this page has nothing to offer it. `isReading`
  // matters only without an active workspace: it keeps "unavailable" from showing too early.
  const isWaiting = hasChannel || awaitingWorkspace || (!activeWorkspace && isReading);
  return (
    <section
      aria-label={activeWorkspace?.workspace.name ?? t('workspaces.title')}
      className="grid h-full place-content-center justify-items-center gap-4 p-8 text-center text-muted-foreground"
    >
      {isWaiting ? (
        <>
          <Spinner className="size-6" />
          <p>{t('workspaces.loading')}</p>
        </>
      ) : !activeWorkspace ? (
        <p>{t('workspaces.unavailable')}</p>
      ) : (
        <>
          <p>{t('workspaces.noTeams')}</p>
          <Button onClick={appOnly(() => setCreating(true))}>{tCommon('workspaceUx.addChannel')}</Button>
        </>
      )}
      {isCreating && activeWorkspace && (
        <WorkspaceManager
          membership={activeWorkspace}
          mode="create"
          onClose={() => setCreating(false)}
          onChanged={async () => {
            // One after the other: the trees are read only once the workspaces are, and not at all
            // if that fails.
            await refresh();
            await refreshTreeData();
          }}
          onCreated={(channelId) =>
            openCreatedChannel(activeWorkspace.accountId, activeWorkspace.workspace.id, channelId)
          }
        />
      )}
    </section>
  );
}
