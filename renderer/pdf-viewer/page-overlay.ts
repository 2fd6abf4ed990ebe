export const COMMENT_LAYER_CLASS = 'orvo-comment-layer';

/** The element for comments over a page; nothing where the viewer has no such page. */
export function ensurePageOverlay(viewerElement: HTMLElement, pageNumber: number): HTMLElement | null {
  const page = viewerElement.querySelector(`.page[data-page-number="${pageNumber}"]`);
  if (!page) return null;
  const existing = page.querySelector<HTMLElement>(`:scope > .${COMMENT_LAYER_CLASS}`);
  if (existing) return existing;
  const overlay = document.createElement('div');
  overlay.className = COMMENT_LAYER_CLASS;
  // Over the toolkit's own layers, which still get all that isn't for a comment.
  Object.assign(overlay.style, { position: 'absolute', inset: '0', zIndex: '5', pointerEvents: 'none' });
  page.append(overlay);
  return overlay;
}

/** The overlays of all pages that the viewer holds. Those known already move along where the toolkit cleared a page. */
export function ensurePageOverlays(
  viewerElement: HTMLElement,
  known: ReadonlyMap<number, HTMLElement>,
): Map<number, HTMLElement> {
  const overlays = new Map<number, HTMLElement>();
  for (const page of viewerElement.querySelectorAll<HTMLElement>('.page[data-page-number]')) {
    const pageNumber = Number(page.dataset.pageNumber);
    if (!Number.isFinite(pageNumber)) continue;
    const before = known.get(pageNumber);
    // What is being written there keeps its caret.
    if (before && before.parentElement !== page) page.append(before);
    const overlay = before ?? ensurePageOverlay(viewerElement, pageNumber);
    if (overlay) overlays.set(pageNumber, overlay);
  }
  return overlays;
}
