/*
 * Offers the sole member of a workspace to move what it holds into the personal notes.
 * `useWorkspaceMove` works out from the sidebar's trees whether there is anything to offer and
 * runs the move; `WorkspaceMoveBar` draws what the hook returns. The confirm dialog travels along
 * as a node and has to be rendered, because `moveAll` waits for its answer.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { workspaceMoveErrorText } from '#shared/accounts/space-errors.ts';
import type { Teamspace } from '#shared/notes/folder.ts';

interface WorkspaceMove {
  /** What a workspace holds that has no other member; null where there are others, who need it. */
  content: 'something' | 'nothing' | null;
  isMoving: boolean;
  moveAll: () => Promise<void>;
  confirmDialog: ReactNode;
}

/** The way back of a workspace that nobody joined: into its owner's personal notes. */
export function useWorkspaceMove({ workspace_id: workspaceId }: Teamspace): WorkspaceMove {
  const { t } = useTranslation('sidebar');
  const lookup = useTextLookup('sidebar');
  const { accountId, teamspaceTrees, refreshTreeData } = useSidebar();
  const { confirm, confirmDialog } = useConfirmDialog();
  const [isMoving, setMoving] = useState(false);
  // The null check matters: without it, a channel outside any workspace would be grouped with all
  // others that have none.
  const trees = teamspaceTrees.filter(
    ({ space }) => workspaceId !== null && space.workspace_id === workspaceId,
  );
  // `every` holds for an empty list, hence the check of the length. One shared channel is enough
  // to say no: with the members [me] in one and [me, you] in another, this is false.
  const isAlone =
    trees.length > 0 &&
    trees.every(({ space }) => space.members.every(({ user_id }) => user_id === accountId));
  // A folder is a node as well, so even an empty one counts as content.
  const hasContent = trees.some(({ nodes }) => nodes.length > 0);

  const moveAll = async () => {
    if (workspaceId === null) return;
    const { workspaces } = getAccountDataApi(accountId);
    try {
      // Asked first because the question shows the name. Null ends the move quietly, before any
      // dialog.
      const name = await workspaces.moveFolderName(workspaceId);
      if (name === null) return;
      const isWanted = await confirm({
        title: t('workspaceMoveConfirmTitle'),
        description: t('workspaceMoveConfirmDescription', { name }),
        confirmLabel: t('workspaceMoveAction'),
      });
      if (!isWanted) return;
      // Set only after a yes, so the button shows no spinner while the question is open. After an
      // early return, `finally` sets false again, which changes nothing.
      setMoving(true);
      const { folderName, moved } = await workspaces.moveToPersonal(
        workspaceId,
        t('workspaces.defaultChannel'),
      );
      await refreshTreeData();
      showSuccessToast(t('workspaceMoveDone', { name: folderName, count: moved }));
    } catch (error) {
      console.error('[WorkspaceMove] Nothing was moved:', error);
      showErrorToast(workspaceMoveErrorText(String(error), lookup));
    } finally {
      setMoving(false);
    }
  };
  const content = isAlone ? (hasContent ? 'something' : 'nothing') : null;
  return { content, isMoving, moveAll, confirmDialog };
}

export function WorkspaceMoveBar({ content, isMoving, moveAll, confirmDialog }: WorkspaceMove) {
  const { t } = useTranslation('sidebar');
  // The dialog is rendered without the bar too, so that a question still has its place if another
  // member turns up while it is open.
  if (content === null) return confirmDialog;
  return (
    <div className="flex flex-wrap items-center gap-3 rounded-lg border bg-card px-4 py-3 text-sm">
      <p className="min-w-0 flex-1 text-muted-foreground">
        {t(content === 'something' ? 'workspaceMoveNotice' : 'workspaceEmptyNotice')}
      </p>
      {content === 'something' && (
        <Button variant="outline" size="sm" disabled={isMoving} onClick={moveAll}>
          {isMoving && <Spinner />}
          {t('workspaceMoveAction')}
        </Button>
      )}
      {confirmDialog}
    </div>
  );
}
