/*
 * Draws the heading rows above the folders and above the notes. Neither holds any state: clicks go
 * out through the callbacks, and whether the notes are expanded comes back in as a prop. Both rows
 * share one set of classes, which also makes the buttons inside them appear.
 */
import { ChevronRight, Plus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { HEADER_BUTTON, NoteListOptionsButton } from './options-button.tsx';

/**
 * The group must be called `header`: HEADER_BUTTON is transparent until `group-hover/header`
 * matches, so under another name pointing at the row would no longer show its buttons.
 */
const HEADER = 'group/header flex h-8 items-center gap-1 pr-1 pl-2 font-medium text-muted-foreground text-xs';

export function FolderSectionHeader({
  onAddFolder,
  className,
}: {
  onAddFolder: () => void;
  className?: string;
}) {
  const { t } = useTranslation('sidebar');
  return (
    <div data-sidebar="group-header" className={cn(HEADER, className)}>
      <h2 className="flex-1">{t('foldersSection')}</h2>
      <button
        type="button"
        aria-label={t('addFolder')}
        title={t('addFolder')}
        className={HEADER_BUTTON}
        onClick={onAddFolder}
      >
        <Plus className="size-4" aria-hidden />
      </button>
    </div>
  );
}

export function NoteSectionHeader({
  expanded,
  onToggle,
  className,
}: {
  /**
   * Turns the chevron and picks the label, which names what a click will do: 'collapseNotes' while
   * this is true.
   */
  expanded: boolean;
  onToggle: () => void;
  className?: string;
}) {
  const { t } = useTranslation('sidebar');
  return (
    <div data-sidebar="group-header" className={cn(HEADER, 'pl-1', className)}>
      <button
        type="button"
        aria-expanded={expanded}
        aria-label={t(expanded ? 'collapseNotes' : 'expandNotes')}
        className="flex h-6 min-w-0 flex-1 items-center rounded-sm px-1 text-left outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
        onClick={onToggle}
      >
        <span className="title-fade pr-2">{t('notesSection')}</span>
        <ChevronRight
          aria-hidden
          className={cn('size-3.5 shrink-0 transition-transform duration-150', expanded && 'rotate-90')}
        />
      </button>
      <NoteListOptionsButton hasSort />
    </div>
  );
}
