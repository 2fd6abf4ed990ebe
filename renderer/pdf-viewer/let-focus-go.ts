/**
 * Whoever presses something else while they write or draw on a page goes on there. The toolkit ends the annotation at that
 * moment and takes the focus back for it: the next words would be its keys, and one of them deletes it.
 */
export function letFocusGo(container: HTMLElement, finishStrokes: () => void, signal: AbortSignal): void {
  let left: HTMLElement | null = null;
  const leave = ({ target, relatedTarget }: FocusEvent) => {
    const layer = (target as Element).closest<HTMLElement>('.annotationEditorLayer');
    // The buttons of an annotation stand in its layer; and with nowhere to go, its keys are still wanted.
    if (!layer || !(relatedTarget instanceof Node) || layer.contains(relatedTarget)) return;
    finishStrokes();
    left = layer;
    // Nothing in it can take the focus, whatever asks for it.
    layer.inert = true;
  };
  // The toolkit listens to both events, which come one right after the other.
  container.addEventListener('blur', leave, { capture: true, signal });
  container.addEventListener(
    'focusout',
    () => {
      if (left) left.inert = false;
      left = null;
    },
    { signal },
  );
}
