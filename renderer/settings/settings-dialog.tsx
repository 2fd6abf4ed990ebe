/*
 * Draws the settings dialog: the list of sections at the left, the chosen one at the right. Which
 * section shows and whether the dialog is open belong to the caller; clicks go up through the
 * callbacks and come back as props. The entries come from `SECTIONS`, less the one for sync while
 * this device doesn't sync. Much of the rest steers the keyboard focus, which goes to the current
 * entry on opening and on leaving a field with Escape.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isEditableTarget } from '#renderer/foundation/keyboard/editable-target.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { useAppUpdate } from '#renderer/updates/app-update-provider.tsx';
import { SettingsUpdateBanner } from './about/update-banner.tsx';
import { SECTIONS, type SettingsSection } from './sections.ts';

export interface SettingsDialogProps {
  open: boolean;
  /** The id of the one that shows. */
  section: string;
  /**
   * Gets the id of the chosen entry. Nothing changes on screen until the caller passes it back as
   * `section`.
   */
  onSectionChange(section: string): void;
  onOpenChange(open: boolean): void;
}

/** All choices, with the list of their sections at the left. */
export function SettingsDialog({ open, section, onSectionChange, onOpenChange }: SettingsDialogProps) {
  const { t } = useTranslation('common');
  const syncEnabled = useSyncEnabled(open);
  const list = useRef<HTMLElement>(null);
  // Until the status is known for the first time the sync entry is missing, as `useSyncEnabled`
  // starts with false.
  const visible = SECTIONS.filter(({ needsSync }) => !needsSync || syncEnabled);
  const titled = visible.find(({ id }) => id === section) ?? visible[0];
  const Content = SECTIONS.find(({ id }) => id === section)?.Content;
  // Finds the entry by the `aria-current` that `SectionEntry` sets. The answer is false when no
  // listed entry is the current one, so that callers can leave the focus to others.
  const focusSection = () => {
    const current = list.current?.querySelector<HTMLElement>('[aria-current]');
    current?.focus();
    return current !== null && current !== undefined;
  };

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        aria-describedby={undefined}
        // All of a low or much enlarged window.
        className="flex h-[max(70%,min(100%-2rem,440px))] max-h-[620px] max-w-[672px] gap-0 overflow-hidden p-0"
        onEscapeKeyDown={(event) => {
          const { target } = event;
          // Outside a field, Escape closes the dialog as usual.
          if (!isEditableTarget(target)) return;
          event.preventDefault();
          // The key leaves the field, which may use it too; pressed again it closes the dialog.
          setTimeout(() => {
            // Checked after the field's own handlers have run: if one of them has moved the focus
            // already, it stays there. Otherwise the list entry gets it, and as that is no field,
            // the next Escape closes.
            if (document.activeElement === target) focusSection();
          });
        }}
        onOpenAutoFocus={(event) => {
          // The dialog would otherwise focus an element of its own choice. That remains the way
          // when no entry is current.
          if (focusSection()) event.preventDefault();
        }}
      >
        <nav
          ref={list}
          aria-label={t('settings')}
          className="flex w-48 max-w-[42%] shrink-0 flex-col gap-0.5 overflow-y-auto border-r bg-sidebar p-2"
        >
          <DialogTitle className="px-2 pt-2 pb-3">{t('settings')}</DialogTitle>
          {visible.map((entry) => (
            <SectionEntry
              key={entry.id}
              entry={entry}
              isCurrent={entry.id === section}
              onSelect={() => onSectionChange(entry.id)}
            />
          ))}
        </nav>
        {/* Another section begins at its top. */}
        <div
          key={section}
          className="min-w-0 flex-1 overflow-y-auto px-6 [scrollbar-gutter:stable] pt-5 pb-6"
        >
          <h3 className="flex items-center gap-2 pr-8 pb-2 font-semibold text-base">
            {titled && t(titled.labelKey)}
            {titled?.isBeta && <Badge variant="secondary">{t('beta')}</Badge>}
          </h3>
          <SettingsUpdateBanner />
          {Content && <Content onClose={() => onOpenChange(false)} />}
        </div>
      </DialogContent>
    </Dialog>
  );
}

/**
 * One entry of the list. Its `aria-current` is more than a hint for screen readers: `focusSection`
 * looks for it.
 */
function SectionEntry({
  entry: { id, icon: Icon, labelKey },
  isCurrent,
  onSelect,
}: {
  entry: SettingsSection;
  isCurrent: boolean;
  onSelect: () => void;
}) {
  const { t } = useTranslation('common');
  // Read for the dot beside the `about` entry, which shows once an update is ready.
  const { state } = useAppUpdate();
  return (
    <button
      type="button"
      aria-current={isCurrent ? 'page' : undefined}
      onClick={onSelect}
      className={cn(
        'flex items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring',
        isCurrent ? 'bg-foreground/10 font-medium' : 'hover:bg-foreground/5',
      )}
    >
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" strokeWidth={1.75} />
      <span className="min-w-0 flex-1">{t(labelKey)}</span>
      {id === 'about' && state.status === 'ready' && (
        <span className="size-2 shrink-0 rounded-full bg-primary" />
      )}
    </button>
  );
}

/** Whether this device is set up to sync, asked each time that the dialog opens. */
function useSyncEnabled(open: boolean): boolean {
  const { desktopSync } = useAccountDataApi();
  // Keeps the last answer while the dialog is closed and while a new one is awaited, so the entry
  // doesn't flicker at each opening.
  const [isEnabled, setIsEnabled] = useState(false);
  useEffect(() => {
    if (!open) return;
    // Set once the dialog closes or the account's API changes, so a late answer to an old question
    // is dropped.
    let isGone = false;
    const take = (enabled: boolean) => {
      if (!isGone) setIsEnabled(enabled);
    };
    // The second handler takes only a failed question. It counts as not syncing, which hides the
    // entry.
    desktopSync.getStatus().then(
      ({ enabled }) => take(enabled),
      (error) => {
        console.error('[Settings] Could not tell whether Orvo syncs:', error);
        take(false);
      },
    );
    return () => {
      isGone = true;
    };
  }, [open, desktopSync]);
  return isEnabled;
}
