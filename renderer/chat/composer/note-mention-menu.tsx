/*
 * Draws the notes that match a mention as a listbox above the field. It keeps no choice of its
 * own: the caller supplies the matches, the active index and the ids of the options, and learns of
 * a pick through onSelect. The rows are kept out of the tab order, and the active one is scrolled
 * into sight whenever the index changes.
 */
import { FileText } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { FLOATING_SURFACE } from '#renderer/kit/overlay-styles.ts';
import type { NotePathEntry } from '#renderer/notes/note-search.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';

/** The notes that what was typed may mean. The keyboard stays in the text. */
export function NoteMentionMenu({
  matches,
  activeIndex,
  optionId,
  onSelect,
}: {
  matches: readonly NotePathEntry[];
  /**
   * A place in matches. One outside the list marks no row.
   */
  activeIndex: number;
  /**
   * The caller makes the ids, so an element outside this menu can refer to the same option.
   */
  optionId: (index: number) => string;
  onSelect: (entry: NotePathEntry) => void;
}) {
  const { t } = useTranslation(['chat', 'modal']);
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the active row comes into sight
  useEffect(() => {
    // The active row is found by its attribute, which saves a ref for each row. "nearest" moves
    // the list only if the row is partly or wholly out of sight, and an empty list has nothing to
    // find.
    list.current?.querySelector('[data-note-mention-active="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [activeIndex]);
  return (
    <div
      ref={list}
      role="listbox"
      aria-label={t('attachNotes')}
      className={cn(
        'absolute bottom-full left-0 z-20 mb-2 max-h-64 w-full max-w-96 overflow-y-auto p-1',
        FLOATING_SURFACE,
      )}
    >
      {matches.length === 0 && (
        <p className="px-2 py-1.5 text-muted-foreground text-sm">{t('attachNoNotes')}</p>
      )}
      {matches.map((entry, index) => (
        <button
          key={entry.node.id}
          type="button"
          role="option"
          id={optionId(index)}
          aria-selected={index === activeIndex}
          tabIndex={-1}
          data-note-mention-active={index === activeIndex}
          onMouseDown={(event) => {
            // Pressing the mouse would take the focus out of the text, so that default is
            // prevented. The note is chosen at the press already and not at the click that
            // follows.
            event.preventDefault();
            onSelect(entry);
          }}
          className={cn(
            'flex w-full items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm',
            index === activeIndex && 'bg-accent text-accent-foreground',
          )}
        >
          <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          <span className="min-w-0 flex-1 truncate">
            {getNoteDisplayName(entry.node.name, t('modal:titleDefault'))}
          </span>
          {entry.folderSegments.length > 0 && (
            <span className="max-w-[45%] truncate text-muted-foreground text-xs">
              {entry.folderSegments.join('/')}
            </span>
          )}
        </button>
      ))}
    </div>
  );
}
