/*
 * Keeps an overlay element for the pages of a loaded PDF and renders comments into them through
 * portals. Events of the viewer's bus refresh the map of overlays, and comments are grouped by
 * page to meet them. One open id is shared by the whole document, so opening a comment closes the
 * one before, even on another page. Unloading drops the overlays, closes the open comment and
 * calls `leave`.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { ensurePageOverlays } from '#renderer/pdf-viewer/page-overlay.ts';
import type { CommentLayerPlace } from '#renderer/pdf-viewer/pdf-viewer.tsx';
import type { SlideComment } from '#shared/notes/slide-annotations.ts';
import { PageComments } from './page-comments.tsx';
import { useNewComments } from './use-new-comments.ts';
import type { SlideComments } from './use-slide-comments.ts';

const NO_OVERLAYS: ReadonlyMap<number, HTMLElement> = new Map();
const NO_COMMENTS: readonly SlideComment[] = [];

/** After these the toolkit may have cleared or replaced pages, and with them what lay over them. */
const PAGE_CHANGES = ['pagesinit', 'pagerendered', 'scalechanging', 'rotationchanging'] as const;

/** Comments on the pages of a PDF, each pinned to a point. */
export function PdfCommentLayer({
  eventBusRef,
  viewerDivRef,
  isDocumentLoaded,
  commentMode,
  slideComments,
  onViewAllComments,
}: CommentLayerPlace & { slideComments: SlideComments; onViewAllComments: () => void }) {
  const { comments, placeComment, updateCommentText, deleteComment, leave } = useNewComments(slideComments);
  const [overlays, setOverlays] = useState(NO_OVERLAYS);
  const [openCommentId, setOpenCommentId] = useState<string>();

  useEffect(() => {
    const bus = eventBusRef.current;
    if (!isDocumentLoaded || !bus) return;
    const refresh = () =>
      setOverlays((known) => {
        if (!viewerDivRef.current) return known;
        const next = ensurePageOverlays(viewerDivRef.current, known);
        // The same elements for the same pages count as no change. Returning the known map then
        // lets React skip a render for events that touched no overlay.
        const isSame =
          next.size === known.size && [...next].every(([page, each]) => known.get(page) === each);
        return isSame ? known : next;
      });
    // Run once by hand, as the pages may have been set up before the listeners were added.
    refresh();
    for (const name of PAGE_CHANGES) bus.on(name, refresh);
    // `leave` is a dependency, so it has to keep its identity between renders; a new one would run
    // this clean-up and close the comment being written.
    return () => {
      for (const name of PAGE_CHANGES) bus.off(name, refresh);
      setOverlays(NO_OVERLAYS);
      setOpenCommentId(undefined);
      leave();
    };
  }, [eventBusRef, viewerDivRef, isDocumentLoaded, leave]);

  const commentsByPage = useMemo(() => Map.groupBy(comments, ({ slideIndex }) => slideIndex), [comments]);
  // `placeComment` returns the new comment's id, which opens it at once for typing.
  const place = useCallback(
    (slideIndex: number, x: number, y: number) => setOpenCommentId(placeComment({ slideIndex, x, y })),
    [placeComment],
  );
  return [...overlays].map(([page, overlay]) => {
    const own = commentsByPage.get(page) ?? NO_COMMENTS;
    // In comment mode a page without comments still needs its layer, to take the press that places
    // the first.
    if (own.length === 0 && !commentMode) return null;
    return createPortal(
      <PageComments
        pageNumber={page}
        comments={own}
        commentMode={commentMode}
        openCommentId={openCommentId}
        onPlace={place}
        onRequestOpen={setOpenCommentId}
        onUpdateCommentText={updateCommentText}
        onDeleteComment={deleteComment}
        onViewAllComments={onViewAllComments}
      />,
      overlay,
      String(page),
    );
  });
}
