/*
 * Draws the menu of a workspace and remembers which dialog its entries have opened. An entry sets
 * mode, which mounts WorkspaceManager, and closing sets it back to null, so each opening starts
 * with fresh state. The prompts dialog has a flag of its own, as it isn't one of the manager's
 * modes. Whether the account owns the workspace decides which entries show and whether the last
 * one deletes or leaves.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { appOnly, requestAppDownload, webBootstrap } from '#renderer/foundation/web-build.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { isOwnerAmong } from './member-rows.tsx';
import {
  WorkspaceManager,
  type WorkspaceManagerMode,
  type WorkspaceManagerProps,
} from './workspace-manager.tsx';
import { WorkspacePromptDialog } from './workspace-prompt-dialog.tsx';

/** The menu of a workspace, opened by the button inside, with the dialogs that its entries lead to. */
export function WorkspaceActions({
  membership,
  onChanged,
  onChannelCreated,
  children,
}: Pick<WorkspaceManagerProps, 'membership' | 'onChanged'> & {
  onChannelCreated?: (channelId: string) => void;
  /**
   * Becomes the trigger itself through asChild, so it has to be a single element that takes the
   * props given to it.
   */
  children: ReactNode;
}) {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  const [mode, setMode] = useState<WorkspaceManagerMode | null>(null);
  // Showing the dialog also needs isOwner, so it goes away if the account loses the ownership
  // meanwhile.
  const [showsPrompts, setShowsPrompts] = useState(false);
  const { accountId, workspace } = membership;
  const isOwner = isOwnerAmong(workspace.members, accountId);
  // Gives back a handler, so choose('rename') in the markup opens nothing yet. On the web
  // 'members' sets the mode, and the other modes ask for the app's download.
  const choose = (next: WorkspaceManagerMode) => () => {
    // On the web one can only look.
    if (webBootstrap() && next !== 'members') requestAppDownload();
    else setMode(next);
  };
  return (
    <>
      <DropdownMenu modal={false}>
        <DropdownMenuTrigger asChild>{children}</DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="min-w-48">
          <DropdownMenuItem onSelect={choose('create')}>{tCommon('workspaceUx.addChannel')}</DropdownMenuItem>
          <DropdownMenuItem onSelect={choose('members')}>{t('workspaces.members')}</DropdownMenuItem>
          <DropdownMenuSeparator />
          {isOwner && (
            <>
              <DropdownMenuItem onSelect={appOnly(() => setShowsPrompts(true))}>
                {tCommon('workspacePrompts.title')}
              </DropdownMenuItem>
              <DropdownMenuItem onSelect={choose('rename')}>{t('rename')}</DropdownMenuItem>
              <DropdownMenuSeparator />
            </>
          )}
          <DropdownMenuItem variant="destructive" onSelect={choose(isOwner ? 'delete' : 'leave')}>
            {t(isOwner ? 'workspaces.delete' : 'workspaces.leave')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      {mode && (
        <WorkspaceManager
          membership={membership}
          mode={mode}
          onClose={() => setMode(null)}
          onChanged={onChanged}
          onCreated={onChannelCreated}
        />
      )}
      {showsPrompts && isOwner && (
        <WorkspacePromptDialog membership={membership} onClose={() => setShowsPrompts(false)} />
      )}
    </>
  );
}
