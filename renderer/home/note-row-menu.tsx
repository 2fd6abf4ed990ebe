/*
 * Draws the button with the three dots at the end of a note's row and fills its menu with the
 * sidebar's own note items, adding those that move content. It holds no state: each choice goes to
 * the actions of the list or back to the row. ON_HOVER, which the folder menu uses as well, works
 * only inside an element with the class group/row, as NoteRow has.
 */
import { Ellipsis } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { ContentMoveMenuItems } from '#renderer/accounts/content-moves.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '#renderer/kit/dropdown-menu.tsx';
import type { NoteNode } from '#renderer/notes/tree-model.ts';
import { NoteMenuItems } from '#renderer/sidebar/rows/row-menus.tsx';
import type { HomeNoteRowActions } from './home-note-row-actions.ts';

/** Seen while the row is pointed at, has the keyboard, or has its menu open. */
export const ON_HOVER =
  'opacity-0 transition-opacity focus-visible:opacity-100 group-hover/row:opacity-100 data-[state=open]:opacity-100';

/**
 * Generating a title and deleting are bound to this note's id here, while sharing and changing the
 * date are passed on as they came.
 */
export function NoteRowMenu({
  node,
  noteId,
  noteTitle,
  lectureDate,
  actions,
  onStartRename,
}: {
  node: NoteNode;
  noteId: string;
  noteTitle: string;
  lectureDate: string;
  actions: HomeNoteRowActions;
  /**
   * Renaming happens in the row, where a field takes the place of the title, so the menu only asks
   * for it.
   */
  onStartRename: () => void;
}) {
  const { t } = useTranslation('sidebar');
  // Taken from the same field by which NoteRow picks the folders on offer.
  const spaceId = node.originalData.channel_id;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={`${noteTitle} ${t('more')}`}
          className={cn('size-7 text-muted-foreground', ON_HOVER)}
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="min-w-44">
        <NoteMenuItems
          surface="dropdown"
          nodeId={node.id}
          noteId={noteId}
          noteTitle={noteTitle}
          spaceId={spaceId}
          lectureDate={lectureDate}
          onGenerateTitle={() => actions.onGenerateTitle(noteId)}
          onStartNoteRename={onStartRename}
          onShareNote={actions.onShareNote}
          onChangeDate={actions.onChangeDate}
          onNoteDelete={() => actions.onDeleteNote(noteId)}
        >
          <ContentMoveMenuItems surface="dropdown" node={node} />
        </NoteMenuItems>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
