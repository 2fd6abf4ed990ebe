/*
 * Renders a scrollable column with one button per PDF page and reports the page that was clicked.
 * The shape of the first page gives every entry a placeholder height, so the column has its full
 * length before anything is drawn. An entry stays a plain box until it comes near the visible part
 * of the column; then it mounts a canvas and draws its page into it. The column's element is
 * shared downward as the scroll root for that check, and the column also scrolls itself to keep
 * the current page in view.
 */
import type { PDFDocumentProxy, RenderTask } from 'pdfjs-dist';
import { memo, type RefObject, useEffect, useRef, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';

/**
 * Serves as both the CSS width and the canvas's own pixel width, so the drawing scale follows from
 * it.
 */
const THUMBNAIL_WIDTH = 120;
/** Height over width, until the first page tells. */
const DEFAULT_PAGE_ASPECT_RATIO = 3 / 4;
/**
 * Grows the column's view by 200px above and below, so drawing starts before an entry is scrolled
 * in.
 */
const THUMBNAIL_PRERENDER_MARGIN = '200px 0px';

interface PdfThumbnailSidebarProps {
  pdfDocument: PDFDocumentProxy | null;
  currentPage: number;
  /**
   * Handed unchanged to every entry: a new function on each render would make all memoized entries
   * render again.
   */
  onPageClick: (page: number) => void;
  /** Pages with a memo of their own. */
  memoPages: ReadonlySet<number>;
}

export const PdfThumbnailSidebar = memo(function PdfThumbnailSidebar({
  pdfDocument,
  currentPage,
  onPageClick,
  memoPages,
}: PdfThumbnailSidebarProps) {
  const column = useRef<HTMLDivElement>(null);
  // 120 * 0.75 = 90 at first; once a first page of 612 by 792 is measured, 120 * 1.294 gives 155.
  const placeholderHeight = Math.round(THUMBNAIL_WIDTH * usePageAspectRatio(pdfDocument));
  const height = useRef<number>(undefined);
  useEffect(() => {
    // A column that has just come, or whose pages got their real height, begins at the page.
    const behavior = height.current === placeholderHeight ? 'smooth' : 'instant';
    height.current = placeholderHeight;
    // Page n is child n - 1, so the column may hold nothing but the entries, in page order. With
    // 'nearest' an entry that is already in full view doesn't move.
    column.current?.children[currentPage - 1]?.scrollIntoView({ behavior, block: 'nearest' });
  }, [currentPage, placeholderHeight]);
  if (!pdfDocument || pdfDocument.numPages === 0) return null;
  return (
    <div
      ref={column}
      className="flex w-40 shrink-0 flex-col items-center gap-1 overflow-y-auto border-r py-2"
    >
      {Array.from({ length: pdfDocument.numPages }, (_, index) => index + 1).map((page) => (
        <ThumbnailItem
          key={page}
          pdfDocument={pdfDocument}
          pageNumber={page}
          isActive={page === currentPage}
          hasMemo={memoPages.has(page)}
          placeholderHeight={placeholderHeight}
          scrollRootRef={column}
          onClick={onPageClick}
        />
      ))}
    </div>
  );
});

/**
 * Measures page 1 alone and lets it stand for all pages. A page of another shape gets its own
 * height when it is drawn.
 */
function usePageAspectRatio(pdfDocument: PDFDocumentProxy | null): number {
  const [ratio, setRatio] = useState(DEFAULT_PAGE_ASPECT_RATIO);
  useEffect(() => {
    let isCurrent = true;
    const measure = async () => {
      // Without a document the size is 0 by 0, and the check below keeps the ratio as it was.
      const { width, height } = (await pdfDocument?.getPage(1))?.getViewport({ scale: 1 }) ?? {
        width: 0,
        height: 0,
      };
      if (isCurrent && width > 0) setRatio(height / width);
    };
    measure().catch((error) => {
      if (isCurrent) console.error('Failed to measure the first page:', error);
    });
    return () => {
      isCurrent = false;
    };
  }, [pdfDocument]);
  return ratio;
}

interface ThumbnailItemProps {
  pdfDocument: PDFDocumentProxy;
  pageNumber: number;
  isActive: boolean;
  hasMemo: boolean;
  placeholderHeight: number;
  scrollRootRef: RefObject<HTMLElement | null>;
  onClick: (page: number) => void;
}

const ThumbnailItem = memo(function ThumbnailItem(props: ThumbnailItemProps) {
  const { pdfDocument, pageNumber, isActive, hasMemo, placeholderHeight, scrollRootRef, onClick } = props;
  const item = useRef<HTMLButtonElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const isNear = useNearView(item, scrollRootRef);
  useEffect(() => {
    // The canvas is mounted by the same render that turns isNear true, so its ref is set by now.
    // The returned function is the effect's cleanup and stops a drawing that is no longer wanted.
    if (isNear && canvas.current) return drawThumbnail(pdfDocument, pageNumber, canvas.current);
    return undefined;
  }, [isNear, pdfDocument, pageNumber]);
  const box = 'block max-w-full rounded-sm border bg-white';
  return (
    <button
      ref={item}
      type="button"
      aria-label={String(pageNumber)}
      aria-current={isActive ? 'page' : undefined}
      onClick={() => onClick(pageNumber)}
      className="relative flex shrink-0 flex-col items-center gap-1 rounded-md p-1.5 outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
    >
      {isNear ? (
        <canvas
          ref={canvas}
          className={cn(box, isActive && 'ring-2 ring-primary')}
          style={{ width: THUMBNAIL_WIDTH }}
          width={THUMBNAIL_WIDTH}
          height={placeholderHeight}
        />
      ) : (
        <span className={box} style={{ width: THUMBNAIL_WIDTH, height: placeholderHeight }} />
      )}
      {hasMemo && <span className="absolute top-2.5 right-2.5 size-2 rounded-full bg-primary" aria-hidden />}
      <span className={cn('text-[11px] tabular-nums', isActive ? 'font-semibold' : 'text-muted-foreground')}>
        {pageNumber}
      </span>
    </button>
  );
});

/** True from the moment on in which it first comes near what can be seen. */
function useNearView(
  item: RefObject<HTMLElement | null>,
  scrollRootRef: RefObject<HTMLElement | null>,
): boolean {
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    // Once near, the cleanup has disconnected the observer and no new one is made: a drawn page
    // stays drawn when it scrolls away.
    if (isNear || !item.current) return;
    const options = { root: scrollRootRef.current, rootMargin: THUMBNAIL_PRERENDER_MARGIN };
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) setNear(true);
    }, options);
    observer.observe(item.current);
    return () => observer.disconnect();
  }, [isNear, item, scrollRootRef]);
  return isNear;
}

/** The answer breaks it off. */
function drawThumbnail(
  pdfDocument: PDFDocumentProxy,
  pageNumber: number,
  canvas: HTMLCanvasElement,
): () => void {
  let rendering: RenderTask | undefined;
  let isCurrent = true;
  const draw = async () => {
    const page = await pdfDocument.getPage(pageNumber);
    // Until the page has arrived there is no render task to cancel, so this flag alone stops the
    // work.
    if (!isCurrent) return;
    // A page 612 wide gets 120 / 612, about 0.196; its height of 792 then becomes 155.
    const scale = THUMBNAIL_WIDTH / page.getViewport({ scale: 1 }).width;
    const viewport = page.getViewport({ scale });
    // Setting its size clears it: one that is drawn again stays until then.
    const height = Math.round(viewport.height);
    if (canvas.height !== height) canvas.height = height;
    rendering = page.render({ canvas, viewport });
    try {
      await rendering.promise;
    } finally {
      // Runs after a cancelled or failed drawing too, so the page's drawing resources are released
      // either way.
      page.cleanup();
    }
  };
  draw().catch((error) => {
    if (isCurrent) console.error(`Failed to draw the thumbnail of page ${pageNumber}:`, error);
  });
  return () => {
    // The cancelled render rejects its promise; with the flag down, that expected error isn't
    // logged.
    isCurrent = false;
    rendering?.cancel();
  };
}
