/*
 * Builds the menu of a note's row in two forms that share one list of entries: a dropdown behind
 * the button at the row's end, and a context menu. `NoteMenuItems` holds the list and draws it
 * with the components that `MENU_SURFACES` gives for its surface, so an entry added there shows in
 * both. `NoteRowActions` puts the list into `TreeItemAction`, `NoteContextMenuContent` into the
 * context menu's content. No state is held here: the entries call back through the props, and what
 * moves a note elsewhere comes in as children.
 */
import { Calendar, Ellipsis, PenLine, Share, Sparkles, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ContextMenuContent } from '#renderer/kit/context-menu.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '#renderer/kit/dropdown-menu.tsx';
import { MENU_SURFACES, type MenuSurface } from '#renderer/kit/menu-surface.ts';
import { useSidebar } from '#renderer/kit/sidebar.tsx';
import type { SidebarTreeController } from '../tree/tree-controller.tsx';

/** The button at the end of a row, seen while the row is pointed at. */
export function TreeItemAction({
  title,
  children,
  isReachable,
}: {
  /** Of the row. */
  title: string;
  children: ReactNode;
  /**
   * Left out counts as no, which gives the button a `tabIndex` of -1: Tab passes it by, but a
   * click still opens the menu.
   */
  isReachable?: boolean;
}) {
  const { t } = useTranslation('sidebar');
  const { isMobile } = useSidebar();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        data-sidebar="menu-action"
        // Tab reaches the button of one row only, not that of every row in between.
        tabIndex={isReachable ? 0 : -1}
        className="note-action group/action absolute top-0.5 right-1 grid size-6 place-items-center rounded-sm text-muted-foreground outline-none hover:bg-foreground/8 hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring data-[state=open]:bg-foreground/8 data-[state=open]:text-foreground"
      >
        <Ellipsis
          aria-hidden
          className="size-4 opacity-0 group-hover/note-row:opacity-100 group-focus-visible/action:opacity-100 group-data-[state=open]/action:opacity-100"
        />
        <span className="sr-only">{`${title} ${t('more')}`.trim()}</span>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        side={isMobile ? 'bottom' : 'right'}
        align={isMobile ? 'end' : 'start'}
        className="min-w-44"
      >
        {children}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

export interface NoteMenuProps
  extends Pick<SidebarTreeController, 'onStartNoteRename' | 'onShareNote' | 'onChangeDate' | 'onNoteDelete'> {
  /** Null is the device's own store; absent for notes of the account that the core has selected. */
  accountId?: string | null;
  /**
   * The row's id, which renaming and deleting take; sharing and changing the date take `noteId`
   * instead.
   */
  nodeId: string;
  noteId: string;
  noteTitle: string;
  /** Null for a personal note. */
  spaceId: string | null;
  /**
   * An empty string leaves out the entry that changes the date.
   */
  lectureDate: string;
  onGenerateTitle: () => void;
}

export function NoteMenuItems({
  surface,
  children,
  ...note
}: NoteMenuProps & {
  surface: MenuSurface;
  /** Entries that lead the note elsewhere. */
  children?: ReactNode;
}) {
  const { t } = useTranslation('sidebar');
  // `surface` has to name the kind of menu the entries are drawn in, as both wrappers below do.
  const { Item, Separator } = MENU_SURFACES[surface];
  const { accountId, nodeId, noteId, noteTitle, lectureDate, onShareNote } = note;
  // Spread into the calls below, so that an absent account adds no argument at all. With
  // `undefined` the list is empty and `onShareNote` gets two arguments; with `null` it is
  // `[null]`, and the callback gets `null` as its third.
  const account = accountId === undefined ? [] : ([accountId] as const);
  return (
    <>
      <Item onSelect={note.onGenerateTitle}>
        <Sparkles aria-hidden />
        {t('generateTitleWithAI')}
      </Item>
      <Item onSelect={() => note.onStartNoteRename(nodeId)}>
        <PenLine aria-hidden />
        {t('rename')}
      </Item>
      {onShareNote && (
        <Item onSelect={() => onShareNote(noteId, noteTitle, ...account)}>
          <Share aria-hidden />
          {t('shareNote')}
        </Item>
      )}
      {lectureDate && (
        <Item onSelect={() => note.onChangeDate(noteId, lectureDate, ...account)}>
          <Calendar aria-hidden />
          {t('changeDate')}
        </Item>
      )}
      {children}
      <Separator />
      <Item variant="destructive" onSelect={() => note.onNoteDelete(nodeId)}>
        <Trash2 aria-hidden />
        {t('delete')}
      </Item>
    </>
  );
}

type RowMenuProps = NoteMenuProps & { children?: ReactNode };

/**
 * `isReachable` is for the button alone, so it is split off before the rest goes on to the
 * entries.
 */
export function NoteRowActions({ isReachable, ...note }: RowMenuProps & { isReachable?: boolean }) {
  return (
    <TreeItemAction title={note.noteTitle} isReachable={isReachable}>
      <NoteMenuItems surface="dropdown" {...note} />
    </TreeItemAction>
  );
}

export function NoteContextMenuContent(note: RowMenuProps) {
  return (
    <ContextMenuContent className="min-w-44">
      <NoteMenuItems surface="context" {...note} />
    </ContextMenuContent>
  );
}
