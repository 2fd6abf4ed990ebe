/*
 * Lists the comments on a PDF's pages, with one button per row that goes to the page and another
 * that deletes the comment. It holds no state: comments and current page come in as props, and
 * clicks go out through the two callbacks. A message takes the list's place while no PDF is ready
 * or nothing has been written.
 */
import { MessageSquare, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import type { SlideComment } from '#shared/notes/slide-annotations.ts';

interface SlideCommentTabProps {
  /**
   * Rendered in the order given; nothing is sorted or grouped here.
   */
  comments: readonly SlideComment[];
  /**
   * Compared directly with a comment's `slideIndex`, so both must count pages from the same
   * number.
   */
  currentPage: number;
  /** A PDF is on screen. */
  slidesReady: boolean;
  /**
   * Gets the comment's `slideIndex` unchanged.
   */
  onNavigate: (page: number) => void;
  onDelete: (id: string) => void;
}

/** All that is written on the pages of a PDF. */
export function SlideCommentTab(props: SlideCommentTabProps) {
  const { comments, currentPage, slidesReady, onNavigate, onDelete } = props;
  const { t } = useTranslation('slideViewer');
  // Shared by both messages, so that they sit alike in the panel.
  const emptyClass =
    'grid min-h-full place-content-center justify-items-center gap-2 p-6 break-words-whole text-center text-muted-foreground text-sm';
  // Comes before the check for an empty list, which would otherwise claim that there are no
  // comments while the PDF isn't ready.
  if (!slidesReady) return <p className={cn('late', emptyClass)}>{t('commentListUnavailable')}</p>;
  if (comments.length === 0) {
    return (
      <p className={emptyClass}>
        <MessageSquare className="size-5" aria-hidden />
        <span className="max-w-64 text-balance">{t('commentListEmpty')}</span>
      </p>
    );
  }
  // The delete button is a sibling of the page button, since buttons can't be nested. It is hidden
  // by opacity alone, so the keyboard still reaches it and focus makes it visible.
  return (
    <ul className="p-1.5">
      {comments.map(({ id, slideIndex, text }) => (
        <li key={id} className="group relative">
          <button
            type="button"
            onClick={() => onNavigate(slideIndex)}
            className={cn(
              'flex w-full items-start gap-2.5 rounded-md py-2 pr-9 pl-2.5 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring',
              slideIndex === currentPage && 'bg-primary/8',
            )}
          >
            <span className="mt-px shrink-0 rounded bg-muted px-1.5 py-px text-muted-foreground text-xs tabular-nums">
              {t('commentListPage', { page: slideIndex })}
            </span>
            {text.trim() ? (
              <span className="wrap-anywhere min-w-0 whitespace-pre-wrap">{text.trim()}</span>
            ) : (
              <span className="text-muted-foreground italic">{t('commentEmptyText')}</span>
            )}
          </button>
          <button
            type="button"
            aria-label={t('commentDelete')}
            title={t('commentDelete')}
            onClick={() => onDelete(id)}
            className="absolute top-1.5 right-1.5 grid size-6 place-content-center rounded-md text-muted-foreground opacity-0 outline-none hover:text-destructive focus-visible:opacity-100 focus-visible:ring-2 focus-visible:ring-ring group-hover:opacity-100"
          >
            <Trash2 className="size-3.5" aria-hidden />
          </button>
        </li>
      ))}
    </ul>
  );
}
