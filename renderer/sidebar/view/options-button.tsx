/*
 * Offers a dropdown for the note list: a flatten switch, the clean-up of empty notes and the sort
 * order. The switch and the sort order are read from and written to the sidebar provider, so a
 * choice reaches whatever else reads them there. The clean-up item only opens a dialog that its
 * own hook supplies. The exported button style depends on an ancestor with the class
 * `group/header`; without one, pointing at the header doesn't reveal the button.
 */
import { SlidersHorizontal } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { type ContextMenuLabel, contextMenuLabel } from '#resources/texts/context-menus.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { cn } from '../../kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { useEmptyNotesCleanupDialog } from '../empty-notes-cleanup.tsx';
import { useSidebar } from '../sidebar-provider.tsx';
import type { SidebarSortOption } from '../view-options.ts';

/** Seen while the header is pointed at, or the keyboard is on it. */
export const HEADER_BUTTON =
  'grid size-6 shrink-0 place-items-center rounded-sm opacity-0 outline-none hover:bg-foreground/8 hover:text-foreground focus-visible:opacity-100 focus-visible:ring-2 focus-visible:ring-ring group-hover/header:opacity-100 data-[state=open]:bg-foreground/8 data-[state=open]:opacity-100';

/** How the notes are listed, and the clean-up of empty ones. */
export function SidebarOptionsButton({ className }: { className?: string }) {
  const { t, i18n } = useTranslation('sidebar');
  // The values of the radio items have to match the members of `SidebarSortOption`: the menu hands
  // back a plain string, and the cast further down checks nothing.
  const { sortOption, setSortOption, flattenFolderNotes, setFlattenFolderNotes } = useSidebar();
  const { openEmptyNotesCleanupDialog, EmptyNotesCleanupDialog } = useEmptyNotesCleanupDialog();
  // The item texts come from the context menu table and not from `t`, so the language has to be
  // passed by hand on each call.
  const label = (key: ContextMenuLabel) => contextMenuLabel(key, i18n.language as SupportedUiLanguage);
  // The dialog stands beside the menu, not within its content: choosing an item closes the menu
  // and unmounts that content, which would take the dialog with it.
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger
          aria-label={t('noteListOptions')}
          title={t('noteListOptions')}
          className={cn(HEADER_BUTTON, className)}
        >
          <SlidersHorizontal className="size-3.5" aria-hidden />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="min-w-52">
          <DropdownMenuCheckboxItem checked={flattenFolderNotes} onCheckedChange={setFlattenFolderNotes}>
            {label('flattenFolderNotes')}
          </DropdownMenuCheckboxItem>
          <DropdownMenuItem inset onSelect={openEmptyNotesCleanupDialog}>
            {label('cleanupEmptyNotes')}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuSub>
            <DropdownMenuSubTrigger inset>{label('sort')}</DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <DropdownMenuRadioGroup
                value={sortOption}
                onValueChange={(option) => setSortOption(option as SidebarSortOption)}
              >
                <DropdownMenuRadioItem value="alphabetical">
                  {label('sortAlphabetical')}
                </DropdownMenuRadioItem>
                <DropdownMenuRadioItem value="date">{label('sortByDate')}</DropdownMenuRadioItem>
              </DropdownMenuRadioGroup>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
        </DropdownMenuContent>
      </DropdownMenu>
      {EmptyNotesCleanupDialog}
    </>
  );
}
