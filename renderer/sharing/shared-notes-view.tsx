/*
 * Lists the notes and folders that the user shares by link, and lets them open or copy a link or
 * change a note's visibility. `useMyShares` supplies the entries and carries out the change. One
 * visibility dialog serves the whole list: a row's menu reports its share upwards, the view
 * remembers it and opens the dialog, and the answer goes to `changeVisibility` with the remembered
 * share.
 */
import { Ellipsis, Folder, Globe, Link, Lock } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import type { ShareInfo, ShareVisibility } from '#shared/sharing/share-records.ts';
import { type SharedEntry, useMyShares } from './use-my-shares.ts';
import { VisibilityDialog } from './visibility-dialog.tsx';

/** Everything that the user shares by link. */
export function SharedNotesView() {
  const { t } = useTranslation('share');
  const { t: tModal } = useTranslation('modal');
  const { entries, hasFailed, changeVisibility } = useMyShares();
  // Not reset when the dialog closes. Kept apart from `isDialogOpen`, it lets the dialog go on
  // showing the same title and visibility while it closes, instead of dropping to the defaults.
  const [changing, setChanging] = useState<ShareInfo | null>(null);
  const [isDialogOpen, setDialogOpen] = useState(false);
  // Missing entries mean that loading goes on. An empty list has two meanings, and `hasFailed`
  // tells them apart: an error, or nothing shared yet. The kind is part of a row's key, so a note
  // and a folder with equal tokens wouldn't clash.
  return (
    <div className="h-full overflow-y-auto [scrollbar-gutter:stable_both-edges]">
      <div className="mx-auto flex max-w-3xl flex-col gap-5 px-6 pt-10 pb-12">
        <header>
          <h1 className="font-semibold text-xl">{t('myShares.title')}</h1>
          <p className="mt-1 text-muted-foreground text-sm">{t('myShares.subtitle')}</p>
        </header>
        {!entries && (
          <p className="flex items-center gap-2 text-muted-foreground text-sm" role="status">
            <Spinner className="size-4" />
            {t('myShares.loading')}
          </p>
        )}
        {entries?.length === 0 && (
          <div className="py-12 text-center">
            <p className="font-medium text-sm">
              {t(hasFailed ? 'myShares.loadError' : 'myShares.emptyTitle')}
            </p>
            {!hasFailed && (
              <p className="mt-1 text-muted-foreground text-sm">{t('myShares.emptyDescription')}</p>
            )}
          </div>
        )}
        {entries && entries.length > 0 && (
          <ul className="-mx-3">
            {entries.map((entry) => (
              <li key={`${entry.kind} ${entry.token}`}>
                <SharedRow
                  entry={entry}
                  onChangeVisibility={(share) => {
                    // React applies both updates in one render, so the dialog opens with this
                    // share and not with the one before.
                    setChanging(share);
                    setDialogOpen(true);
                  }}
                />
              </li>
            ))}
          </ul>
        )}
      </div>
      <VisibilityDialog
        open={isDialogOpen}
        noteTitle={changing?.noteTitle || tModal('titleDefault')}
        visibility={changing?.visibility ?? 'unlisted'}
        onOpenChange={setDialogOpen}
        onApply={(visibility) => {
          // The dialog closes at once and doesn't wait for the change, whose promise is left to
          // run.
          setDialogOpen(false);
          if (changing) void changeVisibility(changing, visibility);
        }}
      />
    </div>
  );
}

function SharedRow({
  entry,
  onChangeVisibility,
}: {
  entry: SharedEntry;
  /**
   * Takes a note's share, never a folder's: the row passes it on only when the entry's kind isn't
   * folder.
   */
  onChangeVisibility: (share: ShareInfo) => void;
}) {
  const { t } = useTranslation('share');
  const { t: tModal } = useTranslation('modal');
  const { currentLanguage } = useLanguage();
  // As a constant it also narrows the type of `entry`, so that `folderName` and `noteCount` can be
  // read for folders and `noteTitle` for notes.
  const isFolder = entry.kind === 'folder';
  // `||` and not `??`, so an empty note title gets the default as well. A folder's name is shown
  // as it is.
  const title = isFolder ? entry.folderName : entry.noteTitle || tModal('titleDefault');
  const createdAt = Date.parse(entry.createdAt);
  // `Date.parse` gives NaN for text it can't read, and formatting NaN would throw a RangeError and
  // take the list down with it. Such an entry simply shows no date.
  const date = Number.isNaN(createdAt)
    ? ''
    : new Intl.DateTimeFormat(currentLanguage, { dateStyle: 'medium' }).format(createdAt);
  // The failure is caught here because nothing waits for the promise of a click handler; it would
  // otherwise go unhandled and the user would see nothing happen.
  const open = () =>
    api.app.openExternal(entry.shareUrl).catch((error) => {
      console.error('Failed to open shared note:', error);
      showErrorToast(t('myShares.openFailed'));
    });
  return (
    <div className="flex items-center rounded-lg pr-2 hover:bg-foreground/5">
      <button
        type="button"
        onClick={open}
        className="min-w-0 flex-1 rounded-lg px-3 py-2.5 text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        <span className="flex items-center gap-2 text-sm">
          {isFolder && <Folder aria-hidden className="size-4 shrink-0 text-muted-foreground" />}
          <span className="truncate font-medium">{title}</span>
          <VisibilityIcon visibility={entry.visibility} />
          <span className="sr-only">{t(`myShares.${entry.visibility}`)}</span>
        </span>
        <span className="mt-0.5 block text-muted-foreground text-xs">
          {isFolder && `${t('myShares.noteCount', { count: entry.noteCount })} · `}
          {date}
        </span>
      </button>
      <MoreMenu url={entry.shareUrl} onVisibility={isFolder ? undefined : () => onChangeVisibility(entry)} />
    </div>
  );
}

/** Nothing for the usual link. */
function VisibilityIcon({ visibility }: { visibility: ShareVisibility }) {
  // The icons are decoration, hidden from screen readers. The row names the visibility in hidden
  // text beside them, for unlisted links too, where null leads to no icon.
  const Icon = { public: Globe, private: Lock, unlisted: null }[visibility];
  return Icon && <Icon aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />;
}

/**
 * An undefined `onVisibility` leaves the entry for visibility out, as happens for folders; copying
 * the link is offered either way.
 */
function MoreMenu({ url, onVisibility }: { url: string; onVisibility: (() => void) | undefined }) {
  const { t } = useTranslation('share');
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(url);
      // Told by a toast after the write has succeeded, as the menu has no copied state of its own.
      showSuccessToast(t('myShares.copied'));
    } catch (error) {
      console.error('Failed to copy share link:', error);
      showErrorToast(t('myShares.copyFailed'));
    }
  };
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon-sm" aria-label={t('myShares.moreActions')}>
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={copy}>
          <Link aria-hidden />
          {t('myShares.copyLink')}
        </DropdownMenuItem>
        {onVisibility && (
          <DropdownMenuItem onSelect={onVisibility}>
            <Globe aria-hidden />
            {t('myShares.visibility')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
