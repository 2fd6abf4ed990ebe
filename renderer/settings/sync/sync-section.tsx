/*
 * Shows how the sync of the account on screen stands and offers the actions that fit. The status
 * from useDesktopSync and the account from useShownAccount are reduced to one presentation, which
 * picks the icon, tone, texts, details and buttons. Buttons pass the name of an action to act, and
 * the set of running actions disables them meanwhile. Where and when the data moves is decided
 * behind useDesktopSync; this code only displays and asks.
 */
import { useQuery } from '@tanstack/react-query';
import {
  CircleCheck,
  Clock,
  Cloud,
  CloudOff,
  CloudUpload,
  LoaderCircle,
  type LucideIcon,
  RefreshCw,
  Trash2,
  TriangleAlert,
  UserRound,
} from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { DesktopSyncStatus } from '#bridge/contract/desktop-sync.ts';
import { accountsRead } from '#renderer/accounts/accounts-read.ts';
import { useRelativeTime } from '#renderer/foundation/language/use-relative-time.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { ConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { Progress } from '#renderer/kit/progress.tsx';
import { SignInButton } from '../account/sign-in-button.tsx';
import type { SectionProps } from '../sections.ts';
import {
  deriveSyncProgress,
  deriveSyncView,
  SYNC_LOOKS,
  type SyncPresentation,
  type SyncTone,
  type SyncView,
  syncSubtitle,
  syncsPersonalNotes,
  syncTitle,
} from './sync-view.ts';
import { UnappliedWrites } from './unapplied-writes.tsx';
import { useDesktopSync } from './use-desktop-sync.ts';

/**
 * Serves both the round icon and the pill of the hero card, so the two share a tone.
 */
const TONE_CLASSES: Readonly<Record<SyncTone, string>> = {
  success: 'bg-success/12 text-success',
  active: 'bg-primary/12 text-primary',
  warning: 'bg-warning/12 text-warning',
  muted: 'bg-muted text-muted-foreground',
};

/**
 * HeroCard turns whichever icon is LoaderCircle, so choosing it here also makes the icon spin. The
 * Record type demands an entry for each presentation.
 */
const HERO_ICONS: Readonly<Record<SyncPresentation, LucideIcon>> = {
  signedOut: Cloud,
  never: Cloud,
  deletePending: CloudOff,
  paused: CloudOff,
  blocked: CloudOff,
  claiming: LoaderCircle,
  syncing: LoaderCircle,
  deleting: LoaderCircle,
  reconnecting: RefreshCw,
  stalled: TriangleAlert,
  upToDate: CircleCheck,
};

/** Where there is something to tell about the traffic with the cloud. */
const WITH_DETAILS: ReadonlySet<SyncPresentation> = new Set([
  'syncing',
  'upToDate',
  'reconnecting',
  'stalled',
]);

/** How the notes of the account on screen get to its other devices, and how to begin, pause and end that. */
export function SyncSection({ onClose }: SectionProps) {
  const { t } = useTranslation('common');
  const { status, running, act } = useDesktopSync();
  const account = useShownAccount();
  const [isConfirming, setConfirming] = useState(false);
  // Undefined means that the accounts aren't read yet, so nothing is drawn; null means that nobody
  // is signed in and goes on to the signed-out view.
  if (!status || account === undefined) return null;

  const view = deriveSyncView(status, account !== null);
  // A deletion begun here shows at once, without waiting for the status to report it. Since the
  // details and their buttons depend on this value, they disappear for as long as it runs.
  const presentation = running.has('disconnectAndDelete') ? 'deleting' : view.presentation;
  // Any running action blocks the buttons below. The hero card gets a narrower flag: with only
  // claimLocalData running, this is true while the card's retry stays usable.
  const isBusy = running.size > 0;
  const showsDetails = WITH_DETAILS.has(presentation);
  // Each button belongs to certain presentations: claiming and deleting offer none of the start,
  // retry or delete buttons below the card. The first deletion asks for confirmation, whereas the
  // one offered under deletePending repeats it directly. The dialog is mounted outside those
  // conditions, so it doesn't vanish when the presentation changes while it is open.
  return (
    <div className="grid grid-cols-1 gap-4 text-sm">
      <p className="text-muted-foreground">{t('syncPageSubtitle')}</p>
      <HeroCard
        status={status}
        view={{ ...view, presentation }}
        // Setting up sync may wait minutes for its next try by itself.
        isBusy={[...running].some((action) => action !== 'claimLocalData')}
        onRetry={() => act('connect')}
      />
      {status.unappliedWriteCount !== undefined && status.unappliedWriteCount > 0 && (
        <section className="grid justify-items-start gap-1 rounded-xl border bg-card p-4">
          <h4 className="font-medium">{t('syncExcludedChanges', { count: status.unappliedWriteCount })}</h4>
          <p className="text-muted-foreground text-xs">{t('syncExcludedChangesDescription')}</p>
          <UnappliedWrites canSendAgain={syncsPersonalNotes(status)} />
        </section>
      )}
      {showsDetails && <DetailsCard status={status} view={view} email={account?.email} />}
      {showsDetails && syncsPersonalNotes(status) && (
        <div className="grid justify-items-start gap-1.5">
          <Button variant="outline" size="sm" disabled={isBusy} onClick={() => act('pausePersonalSync')}>
            {t('syncPausePersonalAction')}
          </Button>
          <p className="text-muted-foreground text-xs">{t('syncPausePersonalDescription')}</p>
        </div>
      )}
      {presentation === 'signedOut' && <SignInButton onClose={onClose} />}
      {presentation === 'never' && (
        <Button className="justify-self-start" disabled={isBusy} onClick={() => act('claimLocalData')}>
          {t('syncStartAction')}
        </Button>
      )}
      {/* What stopped it may be over: Orvo was updated, or the right account is signed in. */}
      {(presentation === 'paused' || presentation === 'blocked') && (
        <RetryButton disabled={isBusy} onClick={() => act('claimLocalData')} />
      )}
      {presentation === 'deletePending' && (
        <Button
          variant="destructive"
          className="justify-self-start"
          disabled={isBusy}
          onClick={() => act('disconnectAndDelete')}
        >
          <Trash2 aria-hidden />
          {t('syncRetryDelete')}
        </Button>
      )}
      {showsDetails && (
        <Button
          variant="outline"
          size="sm"
          className="justify-self-start text-destructive hover:text-destructive"
          disabled={isBusy}
          onClick={() => setConfirming(true)}
        >
          <Trash2 aria-hidden />
          {t('syncDisconnectDeleteAction')}
        </Button>
      )}
      <ConfirmDialog
        open={isConfirming}
        onOpenChange={setConfirming}
        title={t('syncDisconnectDeleteTitle')}
        description={t('syncDisconnectDeleteDescription')}
        confirmLabel={t('syncDisconnectDeleteConfirm')}
        variant="destructive"
        onConfirm={() => act('disconnectAndDelete')}
      />
    </div>
  );
}

/** Null where the notes on screen are nobody's who is signed in: the device's own never sync. */
function useShownAccount() {
  // May be undefined, null or an id, and the lines below treat the first two differently.
  const shownId = useAccountId();
  const { data } = useQuery(accountsRead);
  // Keeps "not known yet" apart from "nobody", so the signed-out view doesn't flash up while the
  // accounts load.
  if (!data) return undefined;
  // Only undefined falls back to the selected account. With ?? a null would do so too, and notes
  // that belong to no account would show that account's sync.
  const id = shownId === undefined ? data.selectedAccountId : shownId;
  // An account without a session counts as signed out, even if its notes are on screen.
  return data.accounts.find((account) => account.id === id && account.hasSession) ?? null;
}

function HeroCard({
  status,
  view,
  isBusy,
  onRetry,
}: {
  status: DesktopSyncStatus;
  view: SyncView;
  isBusy: boolean;
  onRetry: () => void;
}) {
  const { t } = useTranslation('common');
  const { presentation } = view;
  const { tone, pill } = SYNC_LOOKS[presentation];
  const Icon = HERO_ICONS[presentation];
  // The status may carry no error at all; the empty object then leaves both undefined.
  const { download, upload } = status.dataFlowError ?? {};
  // An upload error shows in any presentation, a download error alone only when stalled. With
  // both, the download's text is shown. The retry button depends on upload alone, so a stalled
  // download shows its text without one.
  const trouble = presentation === 'stalled' || upload ? (download ?? upload) : undefined;
  // deriveSyncProgress decides which bars there are, possibly none. With 30 done of 120 the bar
  // gets 25, so each total has to be above zero.
  return (
    <section className="grid gap-3 rounded-xl border bg-card p-4">
      <div className="flex items-center gap-3">
        <span className={cn('grid size-10 shrink-0 place-items-center rounded-full', TONE_CLASSES[tone])}>
          <Icon aria-hidden className={cn('size-5', Icon === LoaderCircle && 'animate-spin')} />
        </span>
        <div role="status" className="min-w-0 flex-1">
          <h4 className="font-medium">{t(syncTitle(status, presentation))}</h4>
          <p className="text-muted-foreground text-xs">{t(syncSubtitle(status, presentation, view))}</p>
        </div>
        {pill && (
          <span className={cn('shrink-0 rounded-full px-2 py-0.5 font-medium text-xs', TONE_CLASSES[tone])}>
            {t(pill)}
          </span>
        )}
      </div>
      {trouble && (
        <div className="grid justify-items-start gap-2">
          <p className="w-full select-text rounded-md bg-muted px-3 py-2 text-muted-foreground text-xs">
            {trouble}
          </p>
          {upload && <RetryButton disabled={isBusy} onClick={onRetry} />}
        </div>
      )}
      {deriveSyncProgress(status, view).map(({ labelKey, done, total }) => (
        <div key={labelKey} className="grid gap-1 text-xs">
          <div className="flex justify-between gap-4">
            <span>{t(labelKey)}</span>
            <span className="text-muted-foreground tabular-nums">
              {t('syncProgressCount', { done, total })}
            </span>
          </div>
          <Progress className="h-1" value={(done / total) * 100} label={t(labelKey)} />
        </div>
      ))}
    </section>
  );
}

/**
 * Shared by the hero card, where it reconnects, and by the paused and blocked states, where it
 * claims the local data again; the caller decides through onClick.
 */
function RetryButton({ disabled, onClick }: { disabled: boolean; onClick: () => void }) {
  const { t } = useTranslation('common');
  return (
    <Button variant="outline" size="sm" className="justify-self-start" disabled={disabled} onClick={onClick}>
      <RefreshCw aria-hidden />
      {t('syncRetry')}
    </Button>
  );
}

function DetailsCard({
  status,
  view,
  email,
}: {
  status: DesktopSyncStatus;
  view: SyncView;
  email?: string | null;
}) {
  const { t } = useTranslation('common');
  // Keeps the first 19 characters, date to seconds, and puts a space for the T: a time ending in
  // T08:15:30.250Z ends in 08:15:30 instead. Without a last sync the hook gets undefined.
  const syncedAt = useRelativeTime(status.lastSyncedAt?.slice(0, 19).replace('T', ' '));
  const { pendingUploads } = view;
  // A missing relative time reads as never synced, and zero pending uploads as none. The account
  // row is left out when there is no email.
  return (
    <dl className="divide-y rounded-xl border bg-card px-4">
      <DetailRow icon={Clock} label={t('syncLastSynced')}>
        {syncedAt ?? t('syncLastSyncedNever')}
      </DetailRow>
      <DetailRow icon={CloudUpload} label={t('syncPendingUploads')}>
        {pendingUploads > 0 ? t('syncPendingUploadsCount', { count: pendingUploads }) : t('syncNone')}
      </DetailRow>
      {email && (
        <DetailRow icon={UserRound} label={t('syncAccount')}>
          {email}
        </DetailRow>
      )}
    </dl>
  );
}

function DetailRow({
  icon: Icon,
  label,
  children,
}: {
  /**
   * Renamed to Icon when it is taken apart, because JSX treats a lower-case tag as an HTML element
   * and not as a component.
   */
  icon: LucideIcon;
  label: string;
  children: ReactNode;
}) {
  // The value takes at most 60% of the row and is cut off beyond that, so a long email can't push
  // the label out.
  return (
    <div className="flex items-center justify-between gap-4 py-2.5">
      <dt className="flex items-center gap-2 text-muted-foreground">
        <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
        {label}
      </dt>
      <dd className="max-w-[60%] truncate">{children}</dd>
    </div>
  );
}
