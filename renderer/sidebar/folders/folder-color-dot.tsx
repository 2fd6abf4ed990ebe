/*
 * Draws the small round mark of a folder's colour, hidden from screen readers; only null counts as
 * no colour, so a hue of 0 still gives a filled dot.
 */
import { cn } from '#renderer/kit/class-names.ts';
import { getFolderColorStyle } from '#renderer/notes/folder-color.ts';

/** An empty ring stands for a folder without colour. */
export function FolderColorDot({ hue, className }: { hue: number | null; className?: string }) {
  return (
    <span className={cn('grid size-4 shrink-0 place-items-center', className)} aria-hidden>
      {hue === null ? (
        <span className="size-3 rounded-full border-[1.5px] border-muted-foreground/50" />
      ) : (
        <span className="folder-tint-bg size-3 rounded-full" style={getFolderColorStyle(hue)} />
      )}
    </span>
  );
}
