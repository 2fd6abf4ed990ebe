/*
 * Draws a folder as a button that opens it and, where dragging is enabled, as a target for notes.
 * The row only registers itself and shows the highlight; the drop is not handled here.
 */
import { useDroppable } from '@dnd-kit/core';
import { ChevronRight } from 'lucide-react';
import { cn } from '#renderer/kit/class-names.ts';
import type { FolderNode } from '#renderer/notes/tree-model.ts';
import { FolderColorDot } from '#renderer/sidebar/folders/folder-color-dot.tsx';
import type { DragData } from '#renderer/sidebar/tree/drag-and-drop.tsx';

/** A folder among the notes of a page; notes can be dropped on it. */
export function FolderRow({
  node,
  onOpen,
  variant = 'list',
  enableDnd = false,
}: {
  node: FolderNode;
  onOpen: (node: FolderNode) => void;
  variant?: 'list' | 'grid';
  enableDnd?: boolean;
}) {
  // Travels with the droppable, so that a drag handler can read the target folder from
  // `over.data.current`.
  const data: DragData = { type: 'folder', node };
  // dnd-kit tells droppables apart by id, so the prefix keeps this row separate from one
  // registered under the bare folder id. Hooks can't be called conditionally, hence `disabled`
  // instead of leaving the call out.
  const { setNodeRef, isOver, active } = useDroppable({
    id: `home-folder-${node.originalId}`,
    data,
    disabled: !enableDnd,
  });
  // `isOver` is true for whatever is dragged, so the type is checked too: a folder held over the
  // row doesn't light it up.
  const takesNote = isOver && (active?.data.current as DragData | undefined)?.type === 'note';
  // The heights, 44 px in a grid and 40 px in a list, are counted on by the line heights in
  // `HomeNoteList`.
  const isGrid = variant === 'grid';
  return (
    <button
      ref={setNodeRef}
      type="button"
      onClick={() => onOpen(node)}
      className={cn(
        'flex w-full min-w-0 items-center gap-2 rounded-lg border px-3 text-left text-sm outline-none transition-colors hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring',
        isGrid ? 'h-11 bg-card' : 'h-10 border-transparent',
        takesNote && 'border-primary border-dashed bg-primary/10',
      )}
    >
      <FolderColorDot hue={node.originalData.color_hue} />
      <span className="min-w-0 flex-1 truncate font-medium">{node.name}</span>
      <span
        className={cn(
          'shrink-0 text-muted-foreground text-xs tabular-nums',
          !isGrid && 'rounded-full bg-muted px-2 py-0.5',
        )}
      >
        {node.children.length}
      </span>
      {!isGrid && <ChevronRight className="size-4 shrink-0 text-muted-foreground" aria-hidden />}
    </button>
  );
}
