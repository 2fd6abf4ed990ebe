/*
 * Draws comment pins over a page and, in comment mode, a transparent button across it that turns a
 * press into a new comment's position. Positions are shares of the page, so they hold at any zoom.
 * Which comment is open is decided by the parent: pins only ask for it through `onRequestOpen`,
 * and the popover follows `openCommentId`. Text goes up with each keystroke, and a comment left
 * blank is deleted as its popover closes.
 */
import { Trash2 } from 'lucide-react';
import { type MouseEvent, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import type { SlideComment } from '#shared/notes/slide-annotations.ts';

interface PageCommentsProps {
  pageNumber: number;
  comments: readonly SlideComment[];
  commentMode: boolean;
  openCommentId: string | undefined;
  /**
   * `x` and `y` run from 0 to 1, measured from the left and the top edge of the page.
   */
  onPlace: (page: number, x: number, y: number) => void;
  onRequestOpen: (id: string | undefined) => void;
  onUpdateCommentText: (id: string, text: string) => void;
  onDeleteComment: (id: string) => void;
  onViewAllComments?: () => void;
}

/**
 * Clamped, so a press just off the edge still lands on the page: 150 of 600 gives 0.25, and -3 of
 * 600 gives 0. A length of 0 must be kept out by the caller, since 0 / 0 is NaN and passes through
 * the clamp.
 */
const share = (distance: number, length: number) => Math.min(1, Math.max(0, distance / length));

/** The comments on one page, and in comment mode the place for new ones. */
export function PageComments({ pageNumber, commentMode, onPlace, comments, ...pins }: PageCommentsProps) {
  const { t } = useTranslation('slideViewer');
  // A ref, since it only carries a fact from the pointer press to the click that follows, and
  // nothing drawn depends on it.
  const closesAnother = useRef(false);
  const place = (event: MouseEvent) => {
    // That press was for the open comment, which it has closed.
    if (closesAnother.current) {
      closesAnother.current = false;
      return;
    }
    // Pressed with a key: one below the other, in the margin.
    if (event.detail === 0) {
      // With no comments on the page `y` is 1 / 20 = 0.05, with four it is 0.25. From the
      // twentieth on it stays at 1, the bottom edge.
      onPlace(pageNumber, 0.02, share(comments.length + 1, 20));
      return;
    }
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    if (width === 0 || height === 0) return;
    onPlace(pageNumber, share(event.clientX - left, width), share(event.clientY - top, height));
  };
  return (
    <>
      {commentMode && (
        <button
          type="button"
          aria-label={`${t('commentPlaceholder')} ${t('commentListPage', { page: pageNumber })}`}
          className="pointer-events-auto absolute inset-0 cursor-crosshair outline-none ring-inset focus-visible:ring-2 focus-visible:ring-ring"
          onPointerDown={() => {
            // Noted on the press, because the popover closes on it too: by the time of the click
            // `openCommentId` may be undefined already, and the click would place an unwanted
            // comment.
            closesAnother.current = pins.openCommentId !== undefined;
          }}
          onClick={place}
        />
      )}
      {comments.map((comment) => (
        <CommentPin key={comment.id} comment={comment} {...pins} />
      ))}
    </>
  );
}

function CommentPin({
  comment: { id, x, y, text },
  openCommentId,
  onRequestOpen,
  onUpdateCommentText,
  onDeleteComment,
  onViewAllComments,
}: Omit<PageCommentsProps, 'pageNumber' | 'comments' | 'commentMode' | 'onPlace'> & {
  comment: SlideComment;
}) {
  const { t } = useTranslation('slideViewer');
  const isOpen = openCommentId === id;
  // Trimmed for the preview and the test for emptiness only; the field gets `text` as typed, or a
  // space at the end would vanish during typing.
  const words = text.trim();
  // An effect event sees the latest text, while the effect below depends on `isOpen` alone. With a
  // plain closure, a new comment would still look empty at closing and be deleted with its text.
  // Deleting a blank comment by its button can reach `onDeleteComment` twice, here and there.
  const deleteIfEmpty = useEffectEvent(() => {
    if (!words) onDeleteComment(id);
  });
  // However it was closed: by a press elsewhere, by another comment, or with the PDF.
  useEffect(() => (isOpen ? () => deleteIfEmpty() : undefined), [isOpen]);
  // The pin's lower left corner, the one left square, sits on the point: `x` 0.4 and `y` 0.25 give
  // left 40% and bottom 75%. Anchored there, it grows up and to the right when hovered, without
  // leaving its point.
  return (
    <Popover open={isOpen} onOpenChange={(open) => onRequestOpen(open ? id : undefined)}>
      <PopoverTrigger
        aria-label={t('commentPin')}
        className={cn(
          'group/pin pointer-events-auto absolute z-10 max-h-5 min-h-5 min-w-5 max-w-5 overflow-hidden rounded-[10px] rounded-bl-none bg-primary text-left text-primary-foreground shadow-md outline-none ring-1 ring-white/80 transition-[max-width,max-height] duration-200 ease-out focus-visible:ring-2 focus-visible:ring-ring',
          isOpen && 'ring-2 ring-ring',
          !isOpen && words && 'hover:z-20 hover:max-h-20 hover:max-w-56',
        )}
        style={{ left: `${x * 100}%`, bottom: `${(1 - y) * 100}%` }}
      >
        {!isOpen && words && (
          <span className="wrap-anywhere line-clamp-3 block w-max max-w-56 px-2.5 py-1.5 text-xs leading-normal opacity-0 transition-opacity duration-200 ease-out group-hover/pin:opacity-100">
            {words}
          </span>
        )}
      </PopoverTrigger>
      <PopoverContent
        side="right"
        align="start"
        // It goes at once: while it faded, it would take the next press and the letters after it.
        className="w-64 p-0 data-[state=closed]:animate-none!"
        onOpenAutoFocus={(event) => event.preventDefault()}
      >
        <CommentText text={text} onChange={(next) => onUpdateCommentText(id, next)} />
        <div className="absolute inset-x-1 bottom-1 flex items-center gap-1 rounded-md bg-popover">
          {onViewAllComments && (
            <Button variant="ghost" size="sm" className="h-7 px-2 text-xs" onClick={onViewAllComments}>
              {t('viewAllComments')}
            </Button>
          )}
          <Button
            variant="ghost"
            size="sm"
            className="ml-auto h-7 px-2 text-muted-foreground text-xs hover:text-destructive"
            onClick={() => {
              // Clears the open id along with the comment, so the parent isn't left with the id of
              // one that is gone.
              onRequestOpen(undefined);
              onDeleteComment(id);
            }}
          >
            <Trash2 className="size-3.5" aria-hidden />
            {t('commentDelete')}
          </Button>
        </div>
      </PopoverContent>
    </Popover>
  );
}

function CommentText({ text, onChange }: { text: string; onChange: (text: string) => void }) {
  const { t } = useTranslation('slideViewer');
  const field = useRef<HTMLTextAreaElement>(null);
  // The popover's own focusing is prevented, so the field takes the focus as it mounts.
  // `preventScroll` keeps the browser from moving the pages to bring it into view.
  useEffect(() => field.current?.focus({ preventScroll: true }), []);
  return (
    <textarea
      ref={field}
      value={text}
      aria-label={t('commentPin')}
      placeholder={t('commentPlaceholder')}
      onChange={({ target }) => onChange(target.value)}
      className="block min-h-36 w-full resize-none bg-transparent px-3 pt-2.5 pb-9 text-sm outline-none placeholder:text-muted-foreground"
    />
  );
}
