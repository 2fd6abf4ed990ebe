/**
 * Shows a lifeless copy of an element in `place`, scrolled as the element is: cloned alone, each list would show its start,
 * and one that draws only what can be seen would be empty. `change` is given the copy before it shows.
 */
export function showStillCopy(
  element: HTMLElement,
  place: Element,
  change: (copy: HTMLElement) => void,
): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement;
  copy.inert = true;
  copy.ariaHidden = 'true';
  const copies = [copy, ...copy.querySelectorAll('*')];
  const scrolled = [element, ...element.querySelectorAll('*')].flatMap(({ scrollLeft, scrollTop }, index) =>
    scrollLeft || scrollTop ? [{ copied: copies[index], left: scrollLeft, top: scrollTop }] : [],
  );
  change(copy);
  place.append(copy);
  for (const { copied, left, top } of scrolled) copied?.scrollTo({ left, top, behavior: 'instant' });
  return copy;
}
