/*
 * While a tool is in use, takes the toolkit's visible annotation toolbars out of the page and
 * fixes them to the right of our own toolbar. The hook waits until both elements exist and gives
 * the effect the function that undoes everything. Class and child changes, new sizes, pointer
 * entry and focus all ask for the same placing pass. The set of placed elements, shared by the
 * passes, tells which ones must get their own position back once they are hidden or removed.
 */
import { type RefObject, useEffect } from 'react';
import { getElementTransformOffset } from './element-offset.ts';

/** The toolkit's own small toolbar of a selected annotation stands beside ours, not on the page over the text. */
const EDIT_TOOLBARS = '.annotationEditorLayer .editToolbar:not(.hidden)';
const PLACED = 'orvo-pdf-floating-edit-toolbar';
const GAP = 4;
const WINDOW_MARGIN = 8;

const FIXED_STYLE = {
  position: 'fixed',
  'inset-inline-end': 'auto',
  'inset-block-start': 'auto',
  right: 'auto',
  bottom: 'auto',
  transform: 'none',
  rotate: '0deg',
  'z-index': '100001',
};
const PLACE = ['top', 'left'];

export function useEditToolbarPlacement(
  viewerRef: RefObject<HTMLElement | null>,
  toolbarRef: RefObject<HTMLElement | null>,
  isToolInUse: boolean,
): void {
  useEffect(() => {
    const [area, toolbar] = [viewerRef.current, toolbarRef.current];
    // With the cursor no annotation can be selected, and reading on needn't be watched.
    if (!isToolInUse || !area || !toolbar) return;
    return keepPlacing(area, toolbar);
  }, [viewerRef, toolbarRef, isToolInUse]);
}

function keepPlacing(area: HTMLElement, toolbar: HTMLElement): () => void {
  // Holds the elements that carry our inline styles now, so a pass or the cleanup can undo exactly
  // those.
  const placed = new Set<HTMLElement>();
  let isWaiting = false;
  let isGone = false;

  const place = () => {
    const visible = new Set(area.querySelectorAll<HTMLElement>(EDIT_TOOLBARS));
    for (const element of placed) {
      if (visible.has(element)) continue;
      putBack(element);
      placed.delete(element);
    }
    if (visible.size === 0) return;
    const box = toolbar.getBoundingClientRect();
    // Where it rests: it may still be fading in.
    const { x, y } = getElementTransformOffset(toolbar.parentElement);
    for (const element of visible) {
      const { width, height } = element.getBoundingClientRect();
      // With the toolbar's right edge at 600 and no shift, this gives 604. In a window 700 wide, a
      // box of 120 is held at 700 - 120 - 8 = 572 instead.
      const left = Math.min(box.right - x + GAP, window.innerWidth - width - WINDOW_MARGIN);
      const top = box.top - y + (box.height - height) / 2;
      // The margin is applied last, so in a window that is too narrow the box keeps its left and
      // top edges in view.
      putAt(element, Math.max(WINDOW_MARGIN, left), Math.max(WINDOW_MARGIN, top));
      placed.add(element);
    }
  };
  const ask = () => {
    if (isWaiting) return;
    isWaiting = true;
    // Many changes in one turn lead to a single pass, still before the next paint. The cleanup may
    // come first, hence the check of `isGone`.
    queueMicrotask(() => {
      isWaiting = false;
      if (!isGone) place();
    });
  };

  place();
  const mutations = new MutationObserver(ask);
  // Only `class` is watched among the attributes: the styles that a pass writes don't call for
  // another pass.
  mutations.observe(area, { subtree: true, childList: true, attributes: true, attributeFilter: ['class'] });
  const sizes = new ResizeObserver(ask);
  sizes.observe(area);
  sizes.observe(toolbar);
  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('resize', ask, { signal });
  area.addEventListener('pointerenter', ask, { signal });
  area.addEventListener('focusin', ask, { signal });
  return () => {
    isGone = true;
    mutations.disconnect();
    sizes.disconnect();
    listening.abort();
    for (const element of placed) putBack(element);
  };
}

function putAt(element: HTMLElement, left: number, top: number): void {
  // Adding a class that is there already still reports a change of the attribute, and the passes
  // would never end.
  if (!element.classList.contains(PLACED)) element.classList.add(PLACED);
  // `top` and `left` come after the logical insets, which can stand for the same sides: set
  // earlier, they would lose to `auto`.
  const style = { ...FIXED_STYLE, top: `${Math.round(top)}px`, left: `${Math.round(left)}px` };
  for (const [name, value] of Object.entries(style)) {
    const isThere =
      element.style.getPropertyValue(name) === value &&
      element.style.getPropertyPriority(name) === 'important';
    if (!isThere) element.style.setProperty(name, value, 'important');
  }
}

function putBack(element: HTMLElement): void {
  element.classList.remove(PLACED);
  for (const name of [...Object.keys(FIXED_STYLE), ...PLACE]) element.style.removeProperty(name);
}
