/** Scrolls the nearest scroller so that the element, or the box given for a part of it, stands in its middle. */
export function centerInScroller(element: Element, box = element.getBoundingClientRect()): void {
  const scroller = findScroller(element.parentElement);
  if (!scroller) return;
  const offset = box.top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  scroller.scrollTo({ top: offset - scroller.clientHeight / 2 + box.height / 2, behavior: 'smooth' });
}

function findScroller(start: Element | null): Element | undefined {
  for (let element = start; element; element = element.parentElement) {
    const { overflowY } = getComputedStyle(element);
    if ((overflowY === 'auto' || overflowY === 'scroll') && element.scrollHeight > element.clientHeight)
      return element;
  }
  return undefined;
}
