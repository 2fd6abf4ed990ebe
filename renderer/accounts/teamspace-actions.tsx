/*
 * Offers the actions on a team space as toolbar buttons, a drop-down and a right-click menu, which
 * share one `actions` object. An action either starts its work directly or sets `pending`, which
 * opens one of the dialogs drawn at the end. Changes made here go through `run`: it locks the
 * buttons, performs the operation, reloads the tree and turns an error into a toast. The menu
 * entries are written once and take their components from `surface`.
 */
import { Ellipsis, FilePlus, FolderPlus, Users } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from '#renderer/kit/context-menu.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '#renderer/kit/dropdown-menu.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { MENU_SURFACES, type MenuSurface } from '#renderer/kit/menu-surface.ts';
import { NameDialog } from '#renderer/kit/name-dialog.tsx';
import { randomFolderHue } from '#renderer/notes/folder-color.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useCreateNote } from '#renderer/notes/use-create-note.ts';
import { channelRemovalTexts } from '#shared/accounts/workspace-texts.ts';
import type { Teamspace } from '#shared/notes/folder.ts';
import { useChannelDisplayName } from './channel-names.ts';
import { teamspaceErrorToast } from './teamspace-errors.ts';
import { isTeamspaceOwner, TeamspaceMembersDialog, useLeaveChannelPage } from './teamspace-members.tsx';

/**
 * All are required, though a menu uses only one of `onDelete` and `onLeave`, depending on
 * `isOwner`.
 */
interface SpaceActions {
  onAddNote: () => void;
  onAddFolder: () => void;
  onMembers: () => void;
  onRename: () => void;
  onDelete: () => void;
  onLeave: () => void;
}

type SpaceMenuProps = SpaceActions & { surface: MenuSurface; isOwner: boolean };

/** What can be done with a team space, for a context menu or a drop-down. */
export function SpaceMenuItems(props: SpaceMenuProps) {
  const { t } = useTranslation('sidebar');
  // An entry works only inside its own kind of menu, so a drop-down item can't simply be reused in
  // a context menu.
  const { Item, Separator } = MENU_SURFACES[props.surface];
  return (
    <>
      <Item onSelect={props.onAddNote}>{t('addNote')}</Item>
      <Item onSelect={props.onAddFolder}>{t('addFolder')}</Item>
      <Separator />
      <Item onSelect={props.onMembers}>{t('teamspaceMembers')}</Item>
      <ManagingItems {...props} separates />
    </>
  );
}

/** The owner names and deletes a space; others can leave it. */
function ManagingItems({
  surface,
  isOwner,
  onRename,
  onDelete,
  onLeave,
  separates,
}: Pick<SpaceMenuProps, 'surface' | 'isOwner' | 'onRename' | 'onDelete' | 'onLeave'> & {
  /** Also where only one entry is left. */
  separates: boolean;
}) {
  const { t } = useTranslation('sidebar');
  const { Item, Separator } = MENU_SURFACES[surface];
  // An owner sees rename, a separator and delete. Others see only the entry for leaving: in the
  // full menu a separator sets it off from the entries above, while next to the toolbar it is the
  // sole entry and needs none.
  return (
    <>
      {isOwner && <Item onSelect={onRename}>{t('rename')}</Item>}
      {(isOwner || separates) && <Separator />}
      <Item variant="destructive" onSelect={isOwner ? onDelete : onLeave}>
        {t(isOwner ? 'delete' : 'teamspaceLeave')}
      </Item>
    </>
  );
}

/** Opens where the row around it is clicked with the right button. */
function RowContextMenu({ children }: { children: ReactNode }) {
  const trigger = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    // The trigger is hidden and can't be clicked itself, so the listener sits on its parent
    // element. `TeamspaceActions` adds no element of its own around it, which means that a card
    // has to place that component directly inside the row.
    const row = trigger.current?.parentElement;
    const open = (event: MouseEvent) => {
      // The event dispatched below bubbles up to the row and arrives here again. Without this
      // check each one would dispatch the next, without end.
      if (event.target === trigger.current) return;
      // Keeps the browser's own menu from opening for the original click.
      event.preventDefault();
      // The position is copied so that the menu opens at the pointer. The new event has to bubble,
      // because React listens at its root and not at the span.
      const { clientX, clientY } = event;
      trigger.current?.dispatchEvent(
        new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY }),
      );
    };
    row?.addEventListener('contextmenu', open);
    return () => row?.removeEventListener('contextmenu', open);
  }, []);
  return (
    <ContextMenu>
      <ContextMenuTrigger ref={trigger} className="hidden" />
      <ContextMenuContent className="min-w-44">{children}</ContextMenuContent>
    </ContextMenu>
  );
}

/** The menu of a team space, with the dialogs that it opens. */
export function TeamspaceActions({
  space,
  toolbar = false,
  card = false,
  className,
}: {
  space: Teamspace;
  /** Shows what is done most as buttons of their own. */
  toolbar?: boolean;
  /** Its button is seen only while its row is pointed at, and the row has the same menu for a right click. */
  card?: boolean;
  className?: string;
}) {
  const { t } = useTranslation('sidebar');
  const lookup = useTextLookup('sidebar');
  const { accountId, refreshTreeData } = useSidebar();
  const { user } = useUser();
  const { createNote } = useCreateNote(accountId);
  const { confirm, confirmDialog } = useConfirmDialog();
  // The name as shown, for the button's label and the confirmation. The rename dialog starts from
  // the stored `space.name` instead.
  const name = useChannelDisplayName()(space);
  // One value for three dialogs, so no two of them are open at once.
  const [pending, setPending] = useState<'folder' | 'rename' | 'members' | null>(null);
  const [isBusy, setBusy] = useState(false);
  const client = getAccountDataApi(accountId);
  // When the sidebar names no account, the signed-in user is the one who acts. This id decides the
  // ownership and is also the member who is removed on leaving.
  const actorId = accountId ?? user?.id;
  const isOwner = isTeamspaceOwner(space, actorId);
  const leavePage = useLeaveChannelPage(space);

  /** Answers whether it went well; what went wrong is told here. */
  const run = async (operation: () => Promise<unknown>): Promise<boolean> => {
    // The operation and the reload share one `try`: true means that both are done, and the buttons
    // stay locked until the tree has been reloaded.
    setBusy(true);
    try {
      await operation();
      await refreshTreeData();
      return true;
    } catch (error) {
      // The error ends here and callers get false, so they can stop without handling it a second
      // time.
      teamspaceErrorToast(lookup, error);
      return false;
    } finally {
      setBusy(false);
    }
  };
  // Serves both `onDelete` and `onLeave`, and `isOwner` tells them apart: an owner deletes the
  // space for good, anyone else removes only their own membership. Nothing is sent before the
  // confirmation.
  const remove = async () => {
    // Without an id there is no member to remove, so not even the question is asked.
    if (!actorId) return;
    const texts = channelRemovalTexts(isOwner, name, lookup);
    const isWanted = await confirm({
      title: texts.title,
      description: texts.description,
      confirmLabel: texts.confirm,
      variant: 'destructive',
    });
    if (!isWanted) return;
    const isDone = await run(() =>
      isOwner ? client.teamspaces.delete(space.id) : client.teamspaces.removeMember(space.id, actorId),
    );
    // Comes last, so that after an error the user stays on the page of a space that may still be
    // there.
    if (isDone) leavePage();
  };
  const actions = {
    onAddNote: appOnly(() => run(() => createNote({ title: null, spaceId: space.id }))),
    onAddFolder: appOnly(() => setPending('folder')),
    // The only action without `appOnly` around it.
    onMembers: () => setPending('members'),
    onRename: appOnly(() => setPending('rename')),
    onDelete: appOnly(remove),
    onLeave: appOnly(remove),
  };
  // The members dialog gets this as `onOpenChange` and its argument is ignored. That dialog is
  // opened through `pending` alone, so a change it reports is taken as closing.
  const close = () => setPending(null);
  const button = { disabled: isBusy, className: 'size-7 text-muted-foreground' };

  // With the toolbar the drop-down keeps only the managing entries, since adding and the members
  // already have buttons there. A folder added here gets no parent, only the id of the space, so
  // it starts at the top level. Both name dialogs hand the result of `run` back to `NameDialog`.
  return (
    <>
      {toolbar && (
        <>
          <IconButton label={t('addNote')} {...button} onClick={actions.onAddNote}>
            <FilePlus aria-hidden />
          </IconButton>
          <IconButton label={t('addFolder')} {...button} onClick={actions.onAddFolder}>
            <FolderPlus aria-hidden />
          </IconButton>
          <span aria-hidden className="mx-1 h-4 w-px bg-border" />
          <IconButton label={t('teamspaceMembers')} {...button} onClick={actions.onMembers}>
            <Users aria-hidden />
          </IconButton>
        </>
      )}
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="icon"
            aria-label={`${name} ${t('more')}`}
            title={t('more')}
            disabled={isBusy}
            className={cn(
              'size-7 text-muted-foreground',
              card &&
                'opacity-0 focus-visible:opacity-100 group-focus-within/card:opacity-100 group-hover/card:opacity-100 data-[state=open]:opacity-100',
              className,
            )}
          >
            <Ellipsis aria-hidden />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="min-w-44">
          {toolbar ? (
            <ManagingItems surface="dropdown" isOwner={isOwner} {...actions} separates={false} />
          ) : (
            <SpaceMenuItems surface="dropdown" isOwner={isOwner} {...actions} />
          )}
        </DropdownMenuContent>
      </DropdownMenu>
      {card && (
        <RowContextMenu>
          <SpaceMenuItems surface="context" isOwner={isOwner} {...actions} />
        </RowContextMenu>
      )}
      <NameDialog
        open={pending === 'folder'}
        onClose={close}
        title={t('addFolder')}
        label={t('workspaces.name')}
        onSubmit={(folderName) =>
          run(() =>
            client.folders.create({
              name: folderName,
              parent_id: null,
              color_hue: randomFolderHue(),
              channel_id: space.id,
            }),
          )
        }
      />
      <NameDialog
        open={pending === 'rename'}
        onClose={close}
        title={t('rename')}
        label={t('workspaces.name')}
        initialName={space.name}
        onSubmit={(newName) => run(() => client.teamspaces.rename(space.id, newName))}
      />
      <TeamspaceMembersDialog spaceId={space.id} open={pending === 'members'} onOpenChange={close} />
      {confirmDialog}
    </>
  );
}
