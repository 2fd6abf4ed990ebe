/*
 * Draws the sidebar button for the space on screen and the menu behind it. The signed-in accounts,
 * the account the screen is drawn for and the active workspace come from hooks, which the parts of
 * the menu ask for themselves, so few props are passed down. Choosing a space starts a navigation
 * or opens a workspace, and the check mark moves once those hooks give new values. Two pieces of
 * state live in the outer component: whether the menu is open, and for which account a workspace
 * is being created.
 */
import { useQuery } from '@tanstack/react-query';
import { Check, CircleUser, Monitor, Plus, RotateCcw, Share2, TriangleAlert } from 'lucide-react';
import { lazy, type ReactNode, Suspense, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import type { AccountSummary } from '#bridge/contract/accounts.ts';
import { type AccountId, ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { openSettingsDialog } from '#renderer/foundation/settings/open-settings.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { appOnly } from '#renderer/foundation/web-build.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { SidebarMenuButton } from '#renderer/kit/sidebar.tsx';
import { sidebarRead } from '#renderer/notes/sidebar-read.ts';
import { accountsRead } from './accounts-read.ts';
import { UsageMenuItem } from './quota/usage-menu-item.tsx';
import { useSignOut } from './sign-in/use-sign-out.ts';
import { WorkspaceIcon } from './workspaces/workspace-icon.tsx';
import { useWorkspaceNavigation } from './workspaces/workspace-navigation.ts';
import { useSignedInAccounts } from './workspaces/workspaces-read.ts';

/**
 * `lazy` expects a module with a default export, so the named one is put under `default`. The
 * import starts when the dialog is first rendered, that is once `creatingFor` is set.
 */
const WorkspaceCreateDialog = lazy(async () => ({
  default: (await import('./workspaces/workspace-create-dialog.tsx')).WorkspaceCreateDialog,
}));

/**
 * Asked once, when the module loads. Without it the menu ends after the device's row: no usage, no
 * shared notes, no sign-in.
 */
const hasCloud = bootstrap.services.has('cloud');
/**
 * Decides only about the entry that creates a workspace; rows of existing memberships are drawn
 * regardless.
 */
const hasWorkspaces = bootstrap.services.has('sync');

/** Which space is on screen, and the way to all others: personal notes, workspaces, and this device. */
export function AccountMenu() {
  const { t } = useTranslation('sidebar');
  const accounts = useSignedInAccounts();
  const shownId = useAccountId();
  const { activeWorkspace, refresh, openNewWorkspace } = useWorkspaceNavigation();
  const [isOpen, setOpen] = useState(false);
  // The account that gets the new workspace; null while the dialog is closed. It is held here and
  // the dialog stands beside the menu, not in it, because the menu's content goes away when an
  // entry is chosen.
  const [creatingFor, setCreatingFor] = useState<string | null>(null);
  // Undefined on the device, and also when the id on screen isn't among the signed-in accounts.
  // The button then has one line, and usage and shared notes are left out.
  const shown = accounts.find(({ id }) => id === shownId);
  // With a workspace "Acme" active this is "Acme". A workspace whose name is null or missing falls
  // through `??` to the text for personal notes, or for this device when no account is shown; an
  // empty name stays empty.
  const name = activeWorkspace?.workspace.name ?? t(shown ? 'accounts.personalNotes' : 'accounts.thisDevice');
  return (
    <>
      <DropdownMenu open={isOpen} onOpenChange={setOpen}>
        <DropdownMenuTrigger asChild>
          <SidebarMenuButton className={shown ? 'h-11' : undefined}>
            {activeWorkspace ? (
              <WorkspaceIcon kind={{ teamName: name }} className={TRIGGER_ICON} />
            ) : shown ? (
              <WorkspaceIcon kind={{ personalEmail: shown.email }} className={TRIGGER_ICON} />
            ) : (
              <CircleUser aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
            )}
            <span className="grid min-w-0 leading-tight">
              <span className="truncate">{name}</span>{' '}
              {shown && <span className="truncate text-muted-foreground text-xs">{shown.email}</span>}
            </span>
          </SidebarMenuButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="start" className="w-72">
          {accounts.map((account) => (
            <AccountSpaces key={account.id} account={account} onCreateWorkspace={setCreatingFor} />
          ))}
          <FailedWorkspaces />
          <DeviceRow hasAccounts={accounts.length > 0} />
          {hasCloud && (
            <>
              <DropdownMenuSeparator />
              {shown && <UsageMenuItem onOpen={() => openSettingsDialog('account')} />}
              {shown && <SharedNotesItem accountId={shown.id} />}
              <SignInItem hasAccounts={accounts.length > 0} />
            </>
          )}
        </DropdownMenuContent>
      </DropdownMenu>
      {creatingFor !== null && (
        <Suspense>
          <WorkspaceCreateDialog
            accountId={creatingFor}
            open
            onOpenChange={(open) => !open && setCreatingFor(null)}
            onCreated={(workspaceId) => {
              // It shows that it is on its way; asking the cloud for all accounts takes its time.
              openNewWorkspace(creatingFor, workspaceId);
              // Opening was asked for first, so the new workspace doesn't wait for this. The
              // promise goes back to the dialog.
              return refresh();
            }}
          />
        </Suspense>
      )}
    </>
  );
}

/**
 * Declared below the component that uses it, which works because it is read on rendering, after
 * the whole module has run.
 */
const TRIGGER_ICON = 'size-7 rounded-md text-xs';

/** One account with the spaces that it has. */
function AccountSpaces({
  account: { id, email, isUnopened },
  onCreateWorkspace,
}: {
  account: AccountSummary;
  /**
   * Only hands the id up: the dialog belongs to `AccountMenu`.
   */
  onCreateWorkspace: (accountId: string) => void;
}) {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  // The memberships of all accounts come in one list, hence the filter by `accountId` below. The
  // check mark compares the account as well as the workspace, so a workspace that two accounts
  // belong to is marked under one of them only.
  const { memberships, activeWorkspace, openWorkspace } = useWorkspaceNavigation();
  const signOut = useSignOut();
  const openPersonalNotes = useOpenPersonalNotes();
  // Personal notes are selected only without an active workspace, since the account's id is the
  // same in both cases.
  const shownId = useAccountId();
  return (
    <div className="not-first:mt-1">
      <DropdownMenuSub>
        <div className="flex h-7 items-center gap-1 pl-2 text-muted-foreground text-xs">
          {/* Only a heading: whoever wants to change to this account goes on to its notes, not into its submenu. */}
          <span className="min-w-0 flex-1 truncate" title={email}>
            {email}
          </span>
          <DropdownMenuSubTrigger
            aria-label={`${email} · ${t('more')}`}
            title={t('more')}
            className="size-6 shrink-0 justify-center p-0 [&>svg]:m-0"
          />
        </div>
        <DropdownMenuSubContent>
          {hasWorkspaces && (
            <DropdownMenuItem onSelect={appOnly(() => onCreateWorkspace(id))}>
              {tCommon('workspaceUx.createWorkspace')}
            </DropdownMenuItem>
          )}
          <DropdownMenuItem onSelect={appOnly(() => signOut(id))}>{t('logout')}</DropdownMenuItem>
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <WorkspaceRow
        name={t('accounts.personalNotes')}
        icon={<WorkspaceIcon kind={{ personalEmail: email }} />}
        selected={shownId === id && !activeWorkspace}
        onSelect={() => openPersonalNotes(id)}
      />
      {isUnopened && (
        <p className="flex items-center gap-1 px-2 pb-1 text-muted-foreground text-xs">
          <TriangleAlert aria-hidden className="size-3" />
          {t('accounts.loadError')}
        </p>
      )}
      {memberships
        .filter(({ accountId }) => accountId === id)
        .map(({ workspace }) => (
          <WorkspaceRow
            key={workspace.id}
            name={workspace.name ?? ''}
            chip={t('workspaces.chip')}
            icon={<WorkspaceIcon kind={{ teamName: workspace.name ?? '' }} />}
            selected={activeWorkspace?.accountId === id && activeWorkspace.workspace.id === workspace.id}
            onSelect={() => openWorkspace(id, workspace.id)}
          />
        ))}
    </div>
  );
}

/**
 * The row shared by personal notes, workspaces and the device. `selected || undefined` leaves
 * `aria-current` out of the other rows instead of writing "false" there.
 */
function WorkspaceRow({
  name,
  chip,
  icon,
  selected,
  onSelect,
}: {
  name: string;
  /**
   * Set for workspaces only. `shrink-2` lets it give way faster than the name when the row is too
   * narrow.
   */
  chip?: string;
  icon: ReactNode;
  selected: boolean;
  onSelect: () => void;
}) {
  const { t } = useTranslation('sidebar');
  return (
    <DropdownMenuItem aria-current={selected || undefined} onSelect={onSelect}>
      {icon}
      <span className="min-w-0 truncate">{name}</span>
      {chip && <span className="min-w-0 shrink-2 truncate text-muted-foreground text-xs">{chip}</span>}
      {selected && <Check aria-label={t('accounts.selected')} className="ml-auto" />}
    </DropdownMenuItem>
  );
}

/**
 * One row for all accounts whose workspaces couldn't be read; a retry asks for them together.
 */
function FailedWorkspaces() {
  const { t } = useTranslation('sidebar');
  const { failedAccountIds, refresh } = useWorkspaceNavigation();
  if (failedAccountIds.length === 0) return null;
  return (
    <DropdownMenuItem
      onSelect={(event) => {
        // Choosing an entry would close the menu. Kept open, it shows the rows that the retry
        // brings, and this one goes once no failed account is left.
        event.preventDefault();
        void refresh();
      }}
    >
      <RotateCcw aria-hidden />
      {t('workspaces.failed')} · {t('accounts.retry')}
    </DropdownMenuItem>
  );
}

/** The notes of nobody's account, as long as there are any or nothing else is on screen. */
function DeviceRow({ hasAccounts }: { hasAccounts: boolean }) {
  const { t } = useTranslation('sidebar');
  const shownId = useAccountId();
  const openPersonalNotes = useOpenPersonalNotes();
  // Null asks for the notes on the device. Without accounts the row is shown in any case, so the
  // answer isn't needed and nothing is read.
  const { data } = useQuery({ ...sidebarRead(null), enabled: hasAccounts });
  // Before the read has answered, the first comparison is `undefined === 0`, so this is false and
  // the row stays. That also keeps `data.folders` from being reached without data. No notes but
  // one folder counts as not empty.
  const isEmpty = data?.notes.length === 0 && data.folders.length === 0;
  // Null and undefined both count as the device; an account's id is a string.
  const isShown = typeof shownId !== 'string';
  // Hidden only when all three hold. An empty device that is on screen keeps its row, or nothing
  // in the menu would be marked.
  if (hasAccounts && !isShown && isEmpty) return null;
  return (
    <WorkspaceRow
      name={t('accounts.thisDevice')}
      icon={<Monitor aria-hidden className="size-[18px]" strokeWidth={1.75} />}
      selected={isShown}
      onSelect={() => openPersonalNotes(null)}
    />
  );
}

/**
 * The id is written into the location, so the place stays tied to this account even if the
 * selected one changes.
 */
function SharedNotesItem({ accountId }: { accountId: string }) {
  const { t } = useTranslation('sidebar');
  const { navigate } = useNavigation();
  return (
    <DropdownMenuItem onSelect={appOnly(() => navigate({ section: 'sharedNotes', accountId }))}>
      <Share2 aria-hidden />
      {t('sharedNotes')}
    </DropdownMenuItem>
  );
}

function SignInItem({ hasAccounts }: { hasAccounts: boolean }) {
  const { t } = useTranslation('sidebar');
  const { openLoginForm } = useUser();
  const { data } = useQuery(accountsRead);
  // False until the accounts have been read; the form then opens without the second argument.
  const hasSignedOutStores = (data?.signedOutStores.length ?? 0) > 0;
  return (
    <DropdownMenuItem
      onSelect={appOnly(() =>
        openLoginForm(undefined, hasSignedOutStores ? { kind: 'signedOutStores' } : undefined),
      )}
    >
      <Plus aria-hidden />
      {t(hasAccounts ? 'accounts.addAccount' : 'loginAndSignup')}
    </DropdownMenuItem>
  );
}

/**
 * Null leads to the notes on the device. Undefined is kept out by the type, because a location
 * without an account means the one that the core has selected, as `AccountNavigationGate` reads
 * it.
 */
function useOpenPersonalNotes(): (accountId: NonNullable<AccountId> | null) => void {
  const { navigate } = useNavigation();
  // `accountId` comes after the spread so that it wins over one in `ROOT_HOME`.
  return appOnly((accountId: string | null) => navigate({ ...ROOT_HOME, accountId }));
}
