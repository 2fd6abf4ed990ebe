/*
 * Shows the release notes in a dialog, one article for each version. Each opening asks the core
 * for the notes again, while those from an earlier opening stay in view. An entry's text is first
 * chosen by language, then parsed into sections with badges, and what fits no section is drawn as
 * Markdown below them.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { ReleaseNotesEntry } from '#bridge/contract/update.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { Markdown } from '#renderer/kit/markdown.tsx';
import { localizedReleaseNotes, parseReleaseNotes, type ReleaseNotesKind } from './release-notes.ts';

export function WhatsNewDialog({
  open,
  onOpenChange,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}) {
  const { t } = useTranslation('common');
  // Null means that no answer has come yet and shows the loading text; an empty list shows that
  // there are no notes to be had.
  const [entries, setEntries] = useState<ReleaseNotesEntry[] | null>(null);
  useEffect(() => {
    if (!open) return;
    // Belongs to this run of the effect: an answer that comes after closing or unmounting is
    // dropped.
    let isGone = false;
    api.update
      .getReleaseNotes()
      .then((answer) => !isGone && setEntries(answer))
      .catch((error) => {
        console.error('[AppUpdate] Could not read the release notes:', error);
        // A failed refresh keeps the notes already read. Only when there are none does null become
        // an empty list, which ends the loading text.
        if (!isGone) setEntries((known) => known ?? []);
      });
    return () => {
      isGone = true;
    };
  }, [open]);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        aria-describedby={undefined}
        // It may open by itself: no button should look as if it had been chosen.
        onOpenAutoFocus={(event) => {
          // With the default stopped, the dialog itself has to take the focus, so that keys reach
          // it and not the page behind.
          event.preventDefault();
          (event.currentTarget as HTMLElement).focus();
        }}
      >
        <DialogHeader>
          <DialogTitle>{t('whatsNewTitle')}</DialogTitle>
        </DialogHeader>
        {entries?.length ? (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
          <div tabIndex={0} className="-mx-6 grid max-h-[55vh] gap-6 overflow-y-auto px-6 outline-none">
            {entries.map((entry) => (
              <ReleaseEntry key={entry.version} entry={entry} />
            ))}
          </div>
        ) : (
          <p role="status" className="text-muted-foreground text-sm">
            {t(entries ? 'whatsNewUnavailable' : 'whatsNewLoading')}
          </p>
        )}
      </DialogContent>
    </Dialog>
  );
}

/**
 * `satisfies` makes a new kind in the parser a type error here until it has a label and a colour.
 */
const KINDS = {
  added: { label: 'whatsNewAdded', color: 'bg-success/12 text-success' },
  improved: { label: 'whatsNewImproved', color: 'bg-primary/12 text-primary' },
  fixed: { label: 'whatsNewFixed', color: 'bg-warning/12 text-warning' },
} as const satisfies Record<ReleaseNotesKind, unknown>;

export function ReleaseEntry({ entry }: { entry: ReleaseNotesEntry }) {
  const { t } = useTranslation('common');
  const { currentLanguage } = useLanguage();
  // The parser knows English headings only. A translated body headed "### Behoben" therefore gets
  // no badge and appears whole as Markdown.
  const { sections, extraMarkdown } = parseReleaseNotes(localizedReleaseNotes(entry, currentLanguage));
  const date = readableDate(entry.date, currentLanguage);
  return (
    <article className="grid gap-3 text-sm">
      <h3 className="flex flex-wrap items-baseline gap-x-2 font-semibold">
        {t('whatsNewVersionTitle', { version: entry.version })}
        {date && <span className="font-normal text-muted-foreground text-xs">{date}</span>}
      </h3>
      {sections.map(({ kind, items }) => (
        <section key={kind} className="grid gap-1.5">
          <Badge variant="secondary" className={KINDS[kind].color}>
            {t(KINDS[kind].label)}
          </Badge>
          <ul className="grid list-disc gap-1 pl-5 marker:text-muted-foreground">
            {items.map((item, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a published list doesn't change
              <li key={index} className="select-text">
                {item}
              </li>
            ))}
          </ul>
        </section>
      ))}
      {extraMarkdown && <Markdown content={extraMarkdown} className="text-muted-foreground" />}
    </article>
  );
}

/** "2026-03-05" is a day, not the moment at which it began in Greenwich. */
function readableDate(text: string, language: string): string | undefined {
  // A bare date is read as UTC midnight, which five hours west of it is still the evening of March
  // 4. With "T00:00" added it is read as local time and stays March 5.
  const date = new Date(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00` : text);
  // Text that is no date gives undefined, and the heading then goes without one instead of showing
  // "Invalid Date".
  if (Number.isNaN(date.getTime())) return undefined;
  return date.toLocaleDateString(language, { year: 'numeric', month: 'long', day: 'numeric' });
}
