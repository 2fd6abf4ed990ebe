/*
 * Draws a pulsing dot, and a labelled form of it that is there only while the wiki's progress says
 * that it is being built.
 */
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { isWikiUpdating, useWikiProgress } from './wiki-reads.ts';

/** Something goes on. */
export function WikiPulseDot({ className }: { className?: string }) {
  // Hidden from screen readers, so whoever uses it alone must say its meaning elsewhere. With
  // reduced motion only the still dot remains.
  return (
    <span aria-hidden className={cn('relative inline-flex size-2 shrink-0', className)}>
      <span className="absolute inset-0 animate-ping rounded-full bg-primary/60 motion-reduce:hidden" />
      <span className="relative size-2 rounded-full bg-primary" />
    </span>
  );
}

/** At the way to the wiki, while it is being built. */
export function WikiUpdatingDot() {
  const { t } = useTranslation('sidebar');
  const progress = useWikiProgress();
  if (!isWikiUpdating(progress)) return null;
  return (
    <span role="status" aria-label={t('wikiUpdating')} className="mr-1 ml-auto flex">
      <WikiPulseDot />
    </span>
  );
}
