/**
 * A line may end beside the page, or on the toolbar over it. The page of the toolkit hears nothing of that, takes the next
 * press for the end of this one, and the next line would be lost.
 */
export function endStrokeAnywhere(container: HTMLElement, signal: AbortSignal): void {
  let drawnOn: Element | null = null;
  container.addEventListener(
    'pointerdown',
    ({ target }) => {
      drawnOn = (target as Element).matches('.annotationEditorLayer.inkEditing') ? (target as Element) : null;
    },
    { capture: true, signal },
  );
  window.addEventListener(
    'pointerup',
    ({ target }) => {
      if (drawnOn && target !== drawnOn) drawnOn.dispatchEvent(new PointerEvent('pointerup'));
      drawnOn = null;
    },
    { capture: true, signal },
  );
}
