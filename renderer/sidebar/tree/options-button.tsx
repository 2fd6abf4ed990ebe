/*
 * Draws a header button and opens the native menu behind it. A click sends the current list
 * settings and the button's place over the bridge, then waits for a choice. The choice goes either
 * into the shared sidebar settings or to the clean-up dialog, which is drawn beside the button.
 */
import { SlidersHorizontal } from 'lucide-react';
import type { MouseEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useEmptyNotesCleanupDialog } from '../note-actions/empty-notes-cleanup.tsx';

/** Seen while the header is pointed at, or the keyboard is on it. */
export const HEADER_BUTTON =
  'grid size-6 shrink-0 place-items-center rounded-sm opacity-0 outline-none hover:bg-foreground/8 hover:text-foreground focus-visible:opacity-100 focus-visible:ring-2 focus-visible:ring-ring group-hover/header:opacity-100 data-[state=open]:bg-foreground/8 data-[state=open]:opacity-100';

/** Opens the menu of how the notes are listed, and of the clean-up of empty ones. */
export function NoteListOptionsButton({
  hasSort = false,
  className,
}: {
  /** Whether the list can be put into another order. */
  hasSort?: boolean;
  className?: string;
}) {
  const { t } = useTranslation('sidebar');
  const { sortOption, setSortOption, flattenFolderNotes, setFlattenFolderNotes } = useSidebar();
  const { openEmptyNotesCleanupDialog, EmptyNotesCleanupDialog } = useEmptyNotesCleanupDialog();

  const openMenu = async (event: MouseEvent<HTMLButtonElement>) => {
    // The click stays here, so a header around the button with a click handler of its own doesn't
    // react too.
    event.stopPropagation();
    // Measured before the first await: React clears `currentTarget` once the handler has returned.
    const { left, bottom } = event.currentTarget.getBoundingClientRect();
    // `sort` is left out altogether without `hasSort`, rather than sent as undefined.
    const choice = await api.contextMenu.showNoteOptionsMenu({
      flattenFolderNotes,
      position: { x: Math.round(left), y: Math.round(bottom) },
      ...(hasSort && { sort: { current: sortOption } }),
    });
    // Without a choice, the settings stay as they were.
    if (!choice) return;
    if (choice.kind === 'sort') setSortOption(choice.sort);
    else if (choice.kind === 'toggleFlattenFolderNotes') setFlattenFolderNotes(!flattenFolderNotes);
    else openEmptyNotesCleanupDialog();
  };

  return (
    <>
      <button
        type="button"
        aria-label={t('noteListOptions')}
        title={t('noteListOptions')}
        aria-haspopup="menu"
        className={cn(HEADER_BUTTON, className)}
        onClick={(event) =>
          void openMenu(event).catch((error) => console.error('Failed to open the list options:', error))
        }
      >
        <SlidersHorizontal className="size-3.5" aria-hidden />
      </button>
      {EmptyNotesCleanupDialog}
    </>
  );
}
