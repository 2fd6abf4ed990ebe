/*
 * Shows the folder of a note as a small chip, either as plain text or as the trigger of a menu
 * that moves the note. Both forms draw the same face with the same classes, so that a row can
 * begin with the cheap one and swap in the menu later. A choice in the menu goes out through
 * onMove with the note's id and a folder id, or null for the top level; nothing is kept here.
 */
import { Check, ChevronDown } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { FolderColorDot } from '#renderer/sidebar/folders/folder-color-dot.tsx';
import type { FolderOption } from '#renderer/sidebar/folders/folder-options.ts';
import { ON_HOVER } from './note-row-menu.tsx';

/**
 * Added on the left for each level that a folder is nested.
 */
const INDENT_PX = 14;

/**
 * Shared by the plain chip and the menu's trigger. If their height or padding differed, the chip
 * would jump when a row changes from one to the other.
 */
const CHIP = 'flex h-7 min-w-0 shrink-0 items-center gap-1 rounded-md px-1.5 text-muted-foreground text-xs';

/** Says in which folder a note is, with room for the menu that stands behind it once the row is pointed at. */
export function FolderChip({ folder }: { folder: FolderOption | undefined }) {
  // The margin of 32 px is the 28 px button of NoteRowMenu and the 4 px gap of the row, so the
  // chip already stands where the menu's trigger will.
  return (
    <span className={cn(CHIP, 'mr-8')}>
      <FolderChipFace folder={folder} />
    </span>
  );
}

/**
 * Without a folder it shows the label for none, and the dot gets a null hue.
 */
function FolderChipFace({ folder }: { folder: FolderOption | undefined }) {
  const { t } = useTranslation('sidebar');
  return (
    <>
      <FolderColorDot hue={folder?.colorHue ?? null} className="[&>span]:size-2.5" />
      <span className="max-w-32 truncate">{folder?.name ?? t('noFolder')}</span>
      <ChevronDown className="size-3 shrink-0" aria-hidden />
    </>
  );
}

/** The same, and moves the note to another one. */
export function NoteFolderMenu({
  noteId,
  currentFolderId,
  folderOptions,
  onMove,
  pinFolderChip = false,
}: {
  noteId: string;
  /** Null outside all folders. */
  currentFolderId: string | null;
  /**
   * In the order in which the menu lists them; depth is what sets the indent. When empty, the
   * separator is left out and only the top level is offered.
   */
  folderOptions: readonly FolderOption[];
  onMove: (noteId: string, folderId: string | null) => void;
  /** Shows the folder of a note that is in one all the time, not only while its row is pointed at. */
  pinFolderChip?: boolean;
}) {
  const { t } = useTranslation('sidebar');
  // Undefined for a note outside all folders, and also when its folder isn't among the options.
  const current = folderOptions.find(({ id }) => id === currentFolderId);
  // Pinning applies only to notes in a folder: with pinFolderChip set and currentFolderId null,
  // the trigger still hides until the row is pointed at.
  const isPinned = pinFolderChip && currentFolderId !== null;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label={t('moveToFolder')}
        className={cn(
          CHIP,
          'outline-none hover:bg-foreground/8 hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring data-[state=open]:bg-foreground/8',
          !isPinned && ON_HOVER,
        )}
      >
        <FolderChipFace folder={current} />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        className="max-h-[min(20rem,var(--radix-dropdown-menu-content-available-height))] min-w-48 max-w-72"
      >
        <FolderChoice isCurrent={currentFolderId === null} onChoose={() => onMove(noteId, null)}>
          <span className="flex-1">{t('moveToRoot')}</span>
        </FolderChoice>
        {folderOptions.length > 0 && <DropdownMenuSeparator />}
        {folderOptions.map(({ id, name, colorHue, depth }) => (
          <FolderChoice
            key={id}
            isCurrent={id === currentFolderId}
            onChoose={() => onMove(noteId, id)}
            depth={depth}
          >
            <FolderColorDot hue={colorHue} />
            <span className="min-w-0 flex-1 truncate">{name}</span>
          </FolderChoice>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function FolderChoice({
  isCurrent,
  onChoose,
  depth = 0,
  children,
}: {
  isCurrent: boolean;
  onChoose: () => void;
  depth?: number;
  children: React.ReactNode;
}) {
  // The place where the note is already can't be chosen, so onMove isn't called for a move that
  // changes nothing. The padding starts at 8 px: depth 0 gives 8, depth 2 gives 8 + 2 * 14 = 36.
  return (
    <DropdownMenuItem disabled={isCurrent} onSelect={onChoose} style={{ paddingLeft: 8 + depth * INDENT_PX }}>
      {children}
      {isCurrent && <Check aria-hidden />}
    </DropdownMenuItem>
  );
}
